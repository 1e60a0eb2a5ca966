#pragma once

#include <QObject>
#include <QPointer>
#include <QWidget>

namespace tidewell {

/// Keeps the second click of a double click from what the first one has uncovered, as long as it lives. Qt
/// sends it to whatever lies there by then, and buttons take it for a press.
class DoubleClicks final : public QObject {
  public:
    DoubleClicks();

  protected:
    bool eventFilter(QObject* receiver, QEvent* event) override;

  private:
    QPointer<QWidget> under_;   ///< the pointer at the last press, which may only have closed a menu
    QPointer<QWidget> clicked_; ///< the same at the last one that was no second click
};

} // namespace tidewell
