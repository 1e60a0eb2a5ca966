#include "app/shell/Question.h"

#include <QKeyEvent>

namespace tidewell {

Question::Question(const QString& title, const QString& text, const QString& verb,
                   std::function<void()> action, Keyboard keyboard)
    : Panel(title, 440), action_(std::move(action)) {
    setEdge(&ThemeColors::danger);
    wrapTitle(); // names differ at their ends
    auto* words = new Label(text, TextSize::body, &ThemeColors::text2);
    words->setWordWrap(true);
    setAccessibleDescription(text);
    content().addWidget(words);
    content().addSpacing(20);
    cancel_ = &addCancel();
    Button* main = &setMain(verb, Button::Kind::danger);
    first_ = keyboard == Keyboard::onVerb ? main : cancel_;
    for (Button* button : {cancel_, main}) button->installEventFilter(this);
}

void Question::accept() {
    const auto action = std::move(action_);
    close();
    if (action) action();
}

void Question::paintEvent(QPaintEvent* event) {
    timeToSee_.painted();
    Panel::paintEvent(event);
}

bool Question::eventFilter(QObject* watched, QEvent* event) {
    if (event->type() != QEvent::KeyPress) return Panel::eventFilter(watched, event);
    const auto& key = static_cast<const QKeyEvent&>(*event);
    const bool isText = !key.text().trimmed().isEmpty() && key.text().front().isPrint();
    if (isText && !key.isAutoRepeat()) cancel_->setFocus(); // a blank or a Return may follow
    return !timeToSee_.isOver() || Panel::eventFilter(watched, event);
}

} // namespace tidewell
