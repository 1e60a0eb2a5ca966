#include "app/sessions/InputFilter.h"

#include "platform/Characters.h"
#include "platform/Text.h"

#include <utility>

namespace tidewell {

namespace {

constexpr std::size_t longestCommand = 4096; // characters that the guard looks at
constexpr std::size_t shortestForModel = 3;
constexpr auto modelDelay = std::chrono::milliseconds(700);

std::string_view beginning(std::string_view command) {
    command = platform::trimmed(command);
    return command.size() <= longestCommand ? command : platform::firstCharacters(command, longestCommand);
}

bool endsInLineBreak(std::string_view input) {
    return input.ends_with('\r') || input.ends_with('\n');
}

} // namespace

InputFilter::InputFilter(Helpers helpers)
    : helpers_(std::move(helpers)), modelTask_(helpers_.mainQueue, [this] { askModel(); }) {}

std::optional<std::string> InputFilter::filterInput(const TypedInput& input) {
    const SessionScreen screen = helpers_.screen();
    // Keys that a full-screen program took stand in no line.
    if (std::exchange(wasAlternate_, screen.isAlternate) && !screen.isAlternate) lineBuffer_.begin();

    if (holdsBack(input, screen)) return "";
    if (auto rest = acceptSuggestion(input.bytes)) {
        helpers_.sent({}, screen);
        followTyping(screen);
        return rest;
    }
    trackTypedInput(input.bytes, screen);
    return std::nullopt;
}

void InputFilter::outputArrived(const SessionScreen& screen) {
    sentScreen_.reset();
    const bool hasNothingToShow = lineBuffer_.text() == "" && !hints_.suggestion && !hints_.warning;
    if (hasNothingToShow) return;
    updateWarning(screen);
    updateSuggestion(screen);
}

void InputFilter::connectionEnded() {
    lineBuffer_.begin();
    sentScreen_.reset();
    modelTask_.cancel();
    publish({});
}

bool InputFilter::holdsBack(const TypedInput& input, const SessionScreen& screen) {
    if (!isGuarding(screen)) return false;
    CommandHints hints = hints_;
    if (input.bytes != "\r") {
        const bool cancels = hints.confirmPending && input.bytes == "\x1b";
        hints.confirmPending.reset();
        if (cancels) hints.warning.reset();
        publish(std::move(hints));
        return cancels;
    }

    const bool isSameReturn = input.isRepeat && hints.confirmPending; // which is still held down
    if (isSameReturn) return true;
    const auto found = danger(screen);
    const bool needsAnswer = found && found->command != hints.confirmPending;
    hints.confirmPending = needsAnswer ? std::optional(found->command) : std::nullopt;
    hints.warning = needsAnswer ? std::optional(found->warning) : std::nullopt;
    publish(std::move(hints));
    if (needsAnswer) helpers_.soundAlarm();
    return needsAnswer;
}

/// The right arrow types what is missing.
std::optional<std::string> InputFilter::acceptSuggestion(std::string_view input) {
    const bool isRightArrow = input == "\x1b[C" || input == "\x1bOC";
    const auto& typed = lineBuffer_.text();
    if (!isRightArrow || !hints_.suggestion || !typed || !hints_.suggestion->starts_with(*typed))
        return std::nullopt;
    std::string rest = hints_.suggestion->substr(typed->size());
    lineBuffer_.replace(*hints_.suggestion);
    return rest;
}

void InputFilter::trackTypedInput(std::string_view input, const SessionScreen& screen) {
    SentInput sent{.beginsLine = lineBuffer_.text() == ""};
    lineBuffer_.type(input, [&] {
        if (commandSubmitted(screen)) sent.startsCommand = true;
        sent.lines.push_back(lineBuffer_.mayHaveRest() ? std::nullopt : lineBuffer_.text());
    });
    sent.opensEditor = std::exchange(afterControlX_, input == "\x18") && input == "\x05";
    sent.endsLine = !sent.lines.empty() && endsInLineBreak(input);
    helpers_.sent(sent, screen);

    if (!sent.endsLine) return followTyping(screen);
    sentScreen_ = screen;
    modelTask_.cancel();
    publish({});
}

/// Tells whether it is a command for all to see.
bool InputFilter::commandSubmitted(const SessionScreen& screen) {
    const auto& typed = lineBuffer_.text();
    // Secrets are typed without an echo.
    const bool isShown = typed && !screen.asksForSecret() && screen.showsAtPrompt(*typed);
    if (isShown) helpers_.completer.remember(*typed);
    return isShown;
}

/// The worst of what the next Return may run.
std::optional<InputFilter::Danger> InputFilter::danger(const SessionScreen& screen) const {
    std::optional<Danger> worst;
    std::string_view last;
    const auto judge = [&](std::string_view command) {
        command = beginning(command);
        if (command.empty() || command == std::exchange(last, command)) return;
        auto warning = CommandGuard::check(command);
        if (const auto verdict = helpers_.guard.cachedModelWarning(command); verdict && !warning)
            warning = verdict->warning;
        if (warning && (!worst || worst->warning.level < warning->level))
            worst = Danger{.command = std::string(command), .warning = *warning};
    };

    const auto& line = lineBuffer_.text();
    const std::string_view typed =
        line && !screen.asksForSecret() ? std::string_view(*line) : std::string_view();
    judge(typed);
    if (screen == sentScreen_) return worst;
    const std::string_view shown = screen.commandBeforeCursor();
    const bool isEchoBehind = typed.size() > shown.size() && platform::trimmed(typed).starts_with(shown);
    if (!isEchoBehind) judge(shown);
    if (!line || lineBuffer_.mayHaveRest()) judge(screen.wholeCommand());
    return worst;
}

/// The command as it stands on the screen, whole; none when some of it may be secret.
std::optional<std::string> InputFilter::shownCommand(const SessionScreen& screen) const {
    const auto& typed = lineBuffer_.text();
    if (typed && !screen.showsAtPrompt(*typed)) return std::nullopt;
    const std::string_view command = typed ? platform::trimmed(*typed) : screen.commandBeforeCursor();
    if (platform::characterCount(platform::firstCharacters(command, shortestForModel)) < shortestForModel)
        return std::nullopt;
    return std::string(command);
}

/// The echo of a key is still to come. Until then a suggestion stays while it goes on from what is typed.
void InputFilter::followTyping(const SessionScreen& screen) {
    updateWarning(screen);
    CommandHints hints = hints_;
    const auto& typed = lineBuffer_.text();
    const bool goesOn = hints.suggestion && typed && !typed->empty() &&
                        typed->size() < hints.suggestion->size() && hints.suggestion->starts_with(*typed);
    if (goesOn)
        hints.typedPart = *typed;
    else
        hints.suggestion.reset();
    publish(std::move(hints));
}

void InputFilter::updateSuggestion(const SessionScreen& screen) {
    CommandHints hints = hints_;
    hints.suggestion.reset();
    const auto& typed = lineBuffer_.text();
    // Behind the cursor stands the shell's own proposal, and the right arrow belongs to that.
    const bool hasPlace = typed && !screen.isAlternate && platform::trimmed(screen.behindCursor()).empty();
    if (hasPlace && screen.showsAtPrompt(*typed) && helpers_.suggestionsEnabled())
        hints.suggestion = helpers_.completer.completion(*typed);
    if (hints.suggestion) hints.typedPart = *typed;
    publish(std::move(hints));
}

void InputFilter::updateWarning(const SessionScreen& screen) {
    modelTask_.cancel();
    CommandHints hints = hints_;
    const bool isGuarded = isGuarding(screen);
    if (const auto found = isGuarded ? danger(screen) : std::nullopt) {
        hints.warning = found->warning;
        return publish(std::move(hints));
    }
    if (hints.confirmPending) return;

    const auto command = isGuarded ? shownCommand(screen) : std::nullopt;
    const bool isQuestionForModel = command && !helpers_.guard.cachedModelWarning(*command);
    // The model's last word stays until it has judged the new line.
    if (!isQuestionForModel || (hints.warning && !hints.warning->byModel)) hints.warning.reset();
    publish(std::move(hints));
    if (isQuestionForModel && helpers_.guard.canAskModel()) {
        commandForModel_ = *command;
        modelTask_.arm(platform::Clock::now() + modelDelay);
    }
}

void InputFilter::askModel() {
    const auto isStillThere = [this, command = commandForModel_] {
        return !hints_.confirmPending && shownCommand(helpers_.screen()) == command;
    };
    if (!isStillThere()) return;
    const std::string command = commandForModel_;
    helpers_.guard.askModel(
        command, [this, self = std::weak_ptr(self_), isStillThere](std::optional<CommandWarning> warning) {
            if (self.expired() || !isStillThere()) return;
            CommandHints hints = hints_;
            hints.warning = std::move(warning);
            publish(std::move(hints));
        });
}

void InputFilter::publish(CommandHints hints) {
    if (hints == hints_) return;
    hints_ = std::move(hints);
    helpers_.hintsChanged();
}

} // namespace tidewell
