#include "app/sessions/InputFilter.h"

#include "platform/Characters.h"
#include "platform/Text.h"

#include <algorithm>
#include <iterator>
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

/// The next line goes on with this one.
bool isContinued(std::string_view line) {
    const std::size_t backslashes = line.size() - (line.find_last_not_of('\\') + 1);
    return backslashes % 2 == 1;
}

/// The lines of one command, as the shell reads them.
std::string joined(std::string_view command) {
    std::string text;
    while (!command.empty()) {
        const std::size_t end = command.find_first_of("\r\n");
        const std::string_view line = command.substr(0, end);
        text += line;
        if (end == command.npos) break;
        if (isContinued(line))
            text.pop_back();
        else
            text += '\n';
        command.remove_prefix(end + 1);
    }
    return text;
}

} // namespace

InputFilter::InputFilter(Helpers helpers)
    : helpers_(std::move(helpers)), modelTask_(helpers_.mainQueue, [this] { askModel(); }) {}

std::optional<std::string> InputFilter::filterInput(const TypedInput& input) {
    const SessionScreen screen = helpers_.screen();
    // Keys that a full-screen program took stand in no line.
    if (std::exchange(wasAlternate_, screen.isAlternate) && !screen.isAlternate) {
        lineBuffer_.begin();
        unfinished_.clear();
    }

    // Right behind Ctrl+C stands a prompt, which may tell how the line has ended. But the shell may be slow.
    const auto givenUp = std::exchange(givenUp_, std::nullopt);
    awaitsPrompt_ = givenUp == screen.beforeCursor();
    if (givenUp && !awaitsPrompt_) recalled_.begins(screen);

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
    auto found = danger(screen, longest);
    if (!found && awaitsCompletion(screen)) {
        SessionScreen completed = screen; // what the shell proposes is the best guess
        completed.lastStyle.reset();
        found = danger(completed, longest);
    }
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
    if (sent.beginsLine && input != "\r") beginLine(screen);
    sent.isBelowOutput = screen.firstRow == sentAt_;
    if (input == "\x03" && !isPicking(screen)) givenUp_ = screen.beforeCursor(); // Ctrl+C
    bool endsAny = false;
    lineBuffer_.type(input, [&] {
        wasJudged_ = input == "\r" && isGuarding(screen) && (unfinished_.empty() || wasJudged_);
        submit(sent, screen);
        endsAny = true;
    });
    if (input.contains('\x03')) unfinished_.clear();
    if (input.contains('\x0c')) sentAt_.reset(); // Ctrl+L clears the screen, and the line moves up there
    if (endsAny && !unfinished_.empty())
        sent.lines.push_back(knowsUnfinished_ ? std::optional(unfinished_) : std::nullopt);
    sent.opensEditor = std::exchange(afterControlX_, input == "\x18") && input == "\x05";
    sent.endsLine = endsAny && endsInLineBreak(input);
    sent.recalled = recalled_;
    helpers_.sent(sent, screen);

    if (!sent.endsLine) return followTyping(screen);
    sentScreen_ = screen;
    modelTask_.cancel();
    publish({});
}

void InputFilter::beginLine(const SessionScreen& screen) {
    const bool isAtPrompt = recalled_.beginsWithPrompt(screen.line);
    const bool wasCleared = isAtPrompt && screen.firstRow == sentAt_ && screen != sentScreen_;
    if (wasCleared) sentAt_.reset();
    // Where the shell has put a command of several lines, no prompt stands before the last one.
    const bool endsCommand = !isAtPrompt && screen.firstRow != sentAt_ && !recalled_.readings(screen).empty();
    if (!endsCommand && !awaitsPrompt_) recalled_.begins(screen);
    hadMoreBelow_ = !screen.below.empty();
}

void InputFilter::submit(SentInput& sent, const SessionScreen& screen) {
    const auto& typed = lineBuffer_.text();
    const auto sentBefore = sentAt_;
    if (!screen.isAlternate && !isPicking(screen)) sentAt_ = screen.firstRow;
    const std::string shown = commandsOn(screen).back();
    // A Return alone sends no command. In a pager it turns the page, and takes the pager's own prompt away.
    if (isWhole() && platform::trimmed(*typed + shown).empty()) sentAt_ = sentBefore;
    knowsUnfinished_ = isWhole() && (unfinished_.empty() || knowsUnfinished_);
    if (!unfinished_.empty()) unfinished_.pop_back(); // the backslash
    unfinished_ += isWhole() ? *typed : shown;
    if (!isContinued(unfinished_) || mayBeSecret(screen)) {
        sent.lines.push_back(knowsUnfinished_ ? std::optional(std::move(unfinished_)) : std::nullopt);
        unfinished_.clear();
    }

    if (screen.isAlternate || mayBeSecret(screen)) return;
    // The shell may have recalled it, or still have to show it.
    const bool awaitsEcho = !sent.beginsLine && screen.isAtPrompt();
    sent.startsCommand |= awaitsEcho || !screen.commandBeforeCursor().empty() || screen.searchedCommand();
    const bool isAll = isWhole() || (typed && platform::trimmed(shown) == platform::trimmed(*typed));
    if (isAll && !screen.asksForSecret() && screen.showsAtPrompt(*typed)) helpers_.completer.remember(*typed);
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
    // The user has answered for the lines above, up to their last word, which may go on. But an arrow may
    // have led back into them, and an empty line may come from a Return that is still held down.
    const bool goesOn =
        wasJudged_ && !unfinished_.empty() && lineBuffer_.text() != "" && !lineBuffer_.mayStandInside();
    const std::size_t judged = goesOn ? joined(platform::trimmed(unfinished_)).rfind(' ') + 1 : 0;
    std::optional<Danger> worst;
    std::string last;
    for (const std::string& found : commands(screen)) {
        std::string_view text = platform::trimmed(found);
        if (text.size() > longestCommand) text = platform::firstCharacters(text, longestCommand);
        const std::string command = joined(text);
        if (command.empty() || command == std::exchange(last, command)) continue;
        auto warning = CommandGuard::check(command, judged);
        if (const auto verdict = helpers_.guard.cachedModelWarning(command); verdict && !warning)
            warning = verdict->warning;
        if (warning && (!worst || worst->warning.level < warning->level))
            worst = Danger{.command = command, .warning = *warning};
    }
    return worst && isPicking(screen) ? std::nullopt : worst;
}

std::vector<std::string> InputFilter::commands(const SessionScreen& screen) const {
    const auto& line = lineBuffer_.text();
    const std::string typed = line && !mayBeSecret(screen) ? *line : "";
    std::vector<std::string> found{typed};
    if (screen != sentScreen_) {
        found.emplace_back(screen.shownOf(typed));
        for (std::string& shown : commandsOn(screen)) {
            if (lineBuffer_.knownBegin().starts_with(platform::trimmed(shown)))
                shown = lineBuffer_.knownBegin();
            const bool isEchoBehind = platform::trimmed(typed).starts_with(platform::trimmed(shown));
            if (!isEchoBehind) found.push_back(std::move(shown));
        }
    }
    if (!unfinished_.empty())
        for (std::string& command : found) command.insert(0, unfinished_, 0, unfinished_.size() - 1);
    return found;
}

/// By the screen, which also shows what the shell has recalled, completed or put there. Behind all that it
/// may propose more, which is no part of the line until a key takes it.
std::vector<std::string> InputFilter::commandsOn(const SessionScreen& screen) const {
    if (isTyped()) return readings(screen.upTo(screen.cursor));
    if (!screen.lastStyle) return readings(screen);
    std::vector<std::string> commands = readings(screen.upTo(*screen.lastStyle));
    const bool isProposal = lineBuffer_.text() != "" && !lineBuffer_.mayStandInside();
    if (!isProposal) std::ranges::move(readings(screen), std::back_inserter(commands));
    return commands;
}

/// The shell has still to answer Tab: it has neither changed what was typed before nor listed anything.
bool InputFilter::awaitsCompletion(const SessionScreen& screen) const {
    const std::string& typed = lineBuffer_.knownBegin();
    return !typed.empty() && lineBuffer_.mayList() && screen.below.empty() &&
           std::ranges::any_of(readings(screen.upTo(screen.cursor)),
                               [&](const std::string& shown) { return typed.starts_with(shown); });
}

std::vector<std::string> InputFilter::readings(SessionScreen screen) const {
    const bool isNew = screen.firstRow != sentAt_; // or a program asks something below its other output
    if (!isNew) screen.above.clear();
    std::vector<std::string> commands = recalled_.readings(screen);
    if (commands.empty())
        commands.emplace_back(isWhole() ? screen.commandBeforeCursor() : screen.wholeCommand());
    if ((isNew || screen.searchedCommand()) && !lineBuffer_.mayList() && !hadMoreBelow_)
        for (std::string& command : commands) command += screen.below;
    return commands;
}

/// The user's keys went to a list, and Return only takes something from it.
bool InputFilter::isPicking(const SessionScreen& screen) const {
    const bool isAtPrompt = recalled_.beginsWithPrompt(screen.line);
    return !lineBuffer_.text() &&
           helpers_.showsPickList(isAtPrompt ? CursorPlace::atPrompt : CursorPlace::elsewhere);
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

/// The echo of a key is still to come. Until then a suggestion stays while it goes on from what is typed. A
/// warning may stay, too, but none comes: the screen may show what the key has just erased.
void InputFilter::followTyping(const SessionScreen& screen) {
    modelTask_.cancel();
    if (hints_.warning) updateWarning(screen);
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
