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
    void focusInEvent(QFocusEvent* event) override {
        if (beginning_) beginning_->setFocus(event->reason());
    }

  private:
    QPointer<QWidget> beginning_;
};

} // namespace tidewell
