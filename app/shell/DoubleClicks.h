#pragma once

#include "platform/Time.h"

#include <QKeyEvent>
#include <QMouseEvent>
#include <QObject>
#include <QPointer>
#include <QWidget>

namespace tidewell {

/// Keeps the second click of a double click from what the first one has uncovered, as long as it lives. Qt
/// sends it to whatever lies there by then, and buttons take it for a press. A second Return, or one that is
/// held, is kept from what the first one has given the keyboard to.
class DoubleClicks final : public QObject {
  public:
    DoubleClicks();

  protected:
    bool eventFilter(QObject* receiver, QEvent* event) override;

  private:
    /// Windows may hear of one several times.
    struct Press {
        Qt::MouseButton button = Qt::NoButton;
        QPoint place;
        quint64 time = 0;
        bool isSecond = false;
        bool isOver = false; ///< released since: what comes is another one, also at the same time
    };

    void note(const QMouseEvent& press);
    bool isStray(const QKeyEvent& press);

    Press last_;
    QPointer<QWidget> clicked_; ///< by the last press that was no second one

    bool wasReturn_ = false;     ///< what the person pressed last
    QPointer<QWidget> answered_; ///< had the keyboard then
    platform::Instant movedAt_;  ///< the keyboard; who works by ear may have no picture of it
};

} // namespace tidewell
