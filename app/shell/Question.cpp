#include "app/shell/Question.h"

#include <QEvent>

namespace tidewell {

Question::Question(const QString& title, const QString& text, const QString& verb,
                   std::function<void()> action)
    : Panel(title, 440), action_(std::move(action)) {
    setEdge(&ThemeColors::danger);
    wrapTitle(); // names differ at their ends
    auto* words = new Label(text, TextSize::body, &ThemeColors::text2);
    words->setWordWrap(true);
    setAccessibleDescription(text);
    content().addWidget(words);
    content().addSpacing(20);
    cancel_ = &addCancel();
    for (Button* button : {cancel_, &setMain(verb, Button::Kind::danger)}) button->installEventFilter(this);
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
    const bool isMeantForOthers = event->type() == QEvent::KeyPress && !timeToSee_.isOver();
    return isMeantForOthers || Panel::eventFilter(watched, event);
}

} // namespace tidewell
