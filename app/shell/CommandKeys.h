#pragma once

#include <QObject>

namespace tidewell {

/// Finds the commands of the program by their keys where Qt doesn't: under a layout without Latin letters,
/// and for brackets that need AltGr. Works as long as it lives.
class CommandKeys final : public QObject {
  public:
    CommandKeys();

  protected:
    bool eventFilter(QObject* receiver, QEvent* event) override;
};

} // namespace tidewell
