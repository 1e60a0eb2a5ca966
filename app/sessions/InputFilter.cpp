#include "app/sessions/InputFilter.h"

#include "platform/Characters.h"
#include "platform/Text.h"

#include <utility>

namespace tidewell {

namespace {

// Characters that the guard looks at with each key. Before Return it takes its time, and looks at all.
constexpr std::size_t longestWhileTyping = 4096, longest = std::string_view::npos;
constexpr std::size_t shortestForModel = 3;
constexpr auto modelDelay = std::chrono::milliseconds(700);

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
    unfinished_.clear();
    lineBuffer_.begin();
    recalled_ = {};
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
    const auto found = danger(screen, longest);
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
    if (sent.beginsLine) recalled_.begins(screen);
    lineBuffer_.type(input, [&] { submit(sent, screen); });
    if (input.contains('\x03')) unfinished_.clear(); // Ctrl+C
    sent.opensEditor = std::exchange(afterControlX_, input == "\x18") && input == "\x05";
    sent.endsLine = !sent.lines.empty() && endsInLineBreak(input);
    helpers_.sent(sent, screen);

    if (!sent.endsLine) return followTyping(screen);
    sentScreen_ = screen;
    modelTask_.cancel();
    publish({});
}

void InputFilter::submit(SentInput& sent, const SessionScreen& screen) {
    const auto& typed = lineBuffer_.text();
    std::string whole = std::exchange(unfinished_, {}) + typed.value_or("");
    sent.lines.push_back(typed && !lineBuffer_.mayHaveRest() ? std::optional(whole) : std::nullopt);
    if (whole.ends_with('\\')) unfinished_ = whole.substr(0, whole.size() - 1);

    if (screen.isAlternate || mayBeSecret(screen)) return;
    // The shell may have recalled it, or still have to show it.
    const bool awaitsEcho = !sent.beginsLine && screen.isAtPrompt();
    sent.startsCommand |= awaitsEcho || !screen.commandBeforeCursor().empty() || screen.searchedCommand();
    if (typed && !screen.asksForSecret() && screen.showsAtPrompt(*typed)) helpers_.completer.remember(*typed);
}

/// What speaks of a password itself is a command, and so is what the screen shows.
bool InputFilter::mayBeSecret(const SessionScreen& screen) const {
    const auto& typed = lineBuffer_.text();
    return typed && screen.asksForSecret() && !speaksOfSecret(*typed) &&
           !platform::trimmed(screen.beforeCursor()).ends_with(platform::trimmed(*typed));
}

/// The worst of what the next Return may run.
std::optional<InputFilter::Danger> InputFilter::danger(const SessionScreen& screen,
                                                       std::size_t longestCommand) const {
    std::optional<Danger> worst;
    std::string_view last;
    const auto judge = [&](std::string_view command) {
        command = platform::trimmed(command);
        if (command.size() > longestCommand) command = platform::firstCharacters(command, longestCommand);
        if (command.empty() || command == std::exchange(last, command)) return;
        auto warning = CommandGuard::check(command);
        if (const auto verdict = helpers_.guard.cachedModelWarning(command); verdict && !warning)
            warning = verdict->warning;
        if (warning && (!worst || worst->warning.level < warning->level))
            worst = Danger{.command = std::string(command), .warning = *warning};
    };

    const auto& line = lineBuffer_.text();
    const std::string typed = line && !mayBeSecret(screen) ? unfinished_ + *line : "";
    judge(typed);
    if (screen == sentScreen_) return worst;
    judge(screen.shownOf(typed));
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
    if (const auto found = isGuarded ? danger(screen, longestWhileTyping) : std::nullopt) {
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
