#pragma once

#include <QMouseEvent>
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
    /// Windows may hear of one several times.
    struct Press {
        Qt::MouseButton button = Qt::NoButton;
        QPoint place;
        quint64 time = 0;
        bool isSecond = false;
        bool isOver = false; ///< released since: what comes is another one, also at the same time
    };

    void note(const QMouseEvent& press);

    Press last_;
    QPointer<QWidget> clicked_; ///< by the last press that was no second one
};

} // namespace tidewell
