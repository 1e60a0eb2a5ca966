#pragma once

#include "app/shell/Panel.h"
#include "app/shell/TimeToSee.h"

namespace tidewell {

/// Asks once before something that can't be undone. The button says what it does.
///
/// Whoever types on when it comes up doesn't agree: no key does anything before the question has been seen,
/// and the keyboard stands on "Отмена". Where little is lost it does so only after the first letter.
class Question final : public Panel {
  public:
    enum class Keyboard { onCancel, onVerb };
    Question(const QString& title, const QString& text, const QString& verb, std::function<void()> action,
             Keyboard keyboard = Keyboard::onCancel);

    void accept() override;
    QWidget* firstInput() const override { return first_; }

  protected:
    void paintEvent(QPaintEvent* event) override;
    void showEvent(QShowEvent*) override { timeToSee_.restart(); } // it may come back from behind the lock
    bool eventFilter(QObject* watched, QEvent* event) override;

  private:
    Button* cancel_ = nullptr;
    Button* first_ = nullptr;
    TimeToSee timeToSee_;
    std::function<void()> action_;
};

} // namespace tidewell
