#pragma once

#include <QObject>

namespace tidewell {

/// Takes the pointer off what lies below a menu that opens, as long as it lives. Where a press opens one, Qt
/// misses that, and a card or a button would stay lit once the menu has closed.
class MenuOpenings final : public QObject {
  public:
    MenuOpenings();

  protected:
    bool eventFilter(QObject* receiver, QEvent* event) override;
};

} // namespace tidewell
