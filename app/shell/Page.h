#pragma once

#include <QFocusEvent>
#include <QPointer>
#include <QWidget>

namespace tidewell {

/// A page hands the keyboard on to where one begins on it. A focus proxy would do the same, but Tab jumps to
/// that, past everything above.
class Page : public QWidget {
  public:
    void setBeginning(QWidget* beginning) { beginning_ = beginning; }

  protected:
    /// Shows a part of the page, on which one begins now, in the place of another. The keyboard moves along.
    void exchange(QWidget& gone, QWidget& shown, QWidget& beginning) {
        shown.show();
        setBeginning(&beginning);
        if (gone.isAncestorOf(window()->focusWidget())) setFocus(Qt::OtherFocusReason);
        gone.hide();
    }

    void focusInEvent(QFocusEvent* event) override {
        if (beginning_) beginning_->setFocus(event->reason());
    }

  private:
    QPointer<QWidget> beginning_;
};

} // namespace tidewell
