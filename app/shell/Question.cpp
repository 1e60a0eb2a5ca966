#include "app/shell/Question.h"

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
    addCancel();
    setMain(verb, Button::Kind::danger);
}

void Question::accept() {
    const auto action = std::move(action_);
    close();
    if (action) action();
}

} // namespace tidewell
