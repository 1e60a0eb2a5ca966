#include "app/sessions/SudoCalls.h"

#include "app/sessions/CommandLine.h"
#include "platform/Text.h"

#include <algorithm>
#include <cctype>
#include <utility>
#include <vector>

namespace tidewell {

namespace {

/// What tells one server from another in a prompt like "me@web:~$ ", "[10:15] web ~ ❯ " or "web% ". Behind
/// the folder only branches and the like follow.
struct Names {
    std::vector<std::string> names{};
    bool mayBeFolder = false; ///< as in "➜  etc "

    explicit Names(std::string_view prompt) {
        const auto isLetter = [](unsigned char c) { return std::isalpha(c) != 0; };
        const auto isPart = [](unsigned char c) {
            return std::isalnum(c) || c == '.' || c == '_' || c == '-';
        };
        const std::size_t folder = prompt.find_first_of("~/");
        mayBeFolder = folder == prompt.npos;
        prompt = prompt.substr(0, folder);
        while (!prompt.empty()) {
            if (prompt.front() == '(') prompt.remove_prefix(std::min(prompt.find(')'), prompt.size()));
            const std::string_view word(prompt.begin(), std::ranges::find_if_not(prompt, isPart));
            prompt.remove_prefix(word.size());
            const bool isUser = !word.empty() && prompt.starts_with('@');
            mayBeFolder &= !isUser;
            if (!isUser && std::ranges::any_of(word, isLetter)) names.emplace_back(word);
            if (!prompt.empty()) prompt.remove_prefix(1);
        }
    }
};

/// Whether a shell waits behind it, and no question.
bool isOfShell(std::string_view prompt) {
    prompt = platform::trimmed(prompt);
    const bool isChoice = prompt.ends_with(']') && !prompt.contains('@'); // "[y/N]"
    return !prompt.empty() && !prompt.ends_with(':') && !prompt.ends_with('?') && !isChoice;
}

/// A shell's line stands behind a prompt, one of a text at the edge, like one that was typed ahead. Its last
/// letters may be still to come.
bool isInEditor(std::string_view line, const SessionScreen& screen) {
    std::string_view row = screen.beforeCursor().substr(screen.row);
    row.remove_prefix(std::min(row.find_first_not_of(" 0123456789"), row.size())); // the line's number
    const bool isForShell = row.starts_with(":!");                                 // as in ":!ssh there"
    return screen.isAlternate && !isForShell && platform::trimmed(line).starts_with(platform::trimmed(row));
}

bool isBlank(std::string_view line) {
    return platform::trimmed(line).empty();
}

} // namespace

void SudoCalls::sent(const SessionScreen& screen, const SentInput& input) {
    look(screen); // the user may be faster than the next look at the screen
    if (input.beginsLine) {
        goesOn_ = recalled_.wantsMore(screen);
        if (!goesOn_) command_ = "";
        isAhead_ = isBlank(screen.beforeCursor());
        recalled_.begins(screen);
        isFound_ = std::exchange(hasFound_, false);
        if (sentScreen_ != screen) sentScreen_.reset(); // the shell has shown what it ran
    }
    line_.reset();
    if (input.opensEditor) {
        unseen_ = {.line = std::string(platform::trimmed(screen.line)), .screen = screen};
        hasFound_ = true;
    }
    if (input.lines.empty()) return;

    if (unseen_ && unseen_->screen.isAlternate == screen.isAlternate) {
        const bool isOnlyPutThere =
            screen.isBelowTheSame(unseen_->screen) || screen.above.back().ends_with(unseen_->line);
        hasLeft_ |= !isOnlyPutThere;
        unseen_.reset();
    }
    for (std::optional<std::string> begun = command_; const auto& typed : input.lines) {
        command_ = begun && typed ? std::optional(*begun + *typed) : std::nullopt;
        noteSent(command_, screen);
        begun = "";
    }
    if (command_) *command_ += '\n';
    sentScreen_ = screen;
    if (input.endsLine) return;
    line_.reset(); // sudo takes what was typed on for its answer
    command_ = "";
}

/// One reading that leads elsewhere is enough.
void SudoCalls::noteSent(const std::optional<std::string>& typed, const SessionScreen& screen) {
    SessionScreen shown = screen;
    if (typed && !typed->empty()) shown.line.resize(screen.cursor); // behind it, the shell may propose more
    std::vector<std::string> lines = recalled_.readings(shown);
    if (typed) {
        lines.push_back(*typed);
        if (!screen.isAlternate) lines.emplace_back(screen.shownOf(*typed));
    } else if (recalled_.isLost(screen)) {
        const bool isPromptHere = home_ && !Names(screen.prompt()).names.empty() && isHome(screen.prompt());
        const bool mayBeginAnywhere = !isPromptHere && !screen.isAlternate; // a text in an editor doesn't
        hasLeft_ |= mayBeginAnywhere && leadsElsewhere(screen.line, LineStart::unknownPrompt);
        lines.emplace_back(screen.wholeCommand());
    }

    if (!goesOn_) noteWhere(lines, screen);
    const bool isKnown = typed && !isFound_;
    line_.reset();
    for (const std::string& line : lines) {
        hasLeft_ |= !isInEditor(line, screen) && leadsElsewhere(line);
        if (callsSudo(line) && (!isKnown || typed->contains(line))) line_ = line;
    }
    hasFound_ = !typed || typed->contains('!');
    if (typed && leadsOutOfSight(*typed)) unseen_ = {.line = *typed, .screen = screen};
}

/// An alias or a pane of tmux may have led away.
void SudoCalls::noteWhere(const std::vector<std::string>& lines, const SessionScreen& screen) {
    const std::string_view prompt = recalled_.prompt(screen);
    const bool isCommand = !std::ranges::all_of(lines, isBlank); // a greeting may wait for a mere Return
    if (!home_ && isCommand && recalled_.beginsWithPrompt(screen.line) && isOfShell(prompt))
        home_ = Names(prompt).names;
    // Nobody has seen the prompt of what was typed ahead, unless it is an old one or has a sign like "$".
    const bool isUnseen = isAhead_ && !recalled_.beginsWithPrompt(screen.line) && screen.prompt().empty();
    isHere_ = !home_ || (isHome(prompt) && (!isUnseen || home_->empty()));
    if (isHere_ && std::ranges::any_of(lines, startsShell)) home_.reset(); // it has a prompt of its own
}

bool SudoCalls::isHome(std::string_view prompt) const {
    const Names present(prompt);
    if (present.names.empty()) return true;
    if (home_->empty()) return present.mayBeFolder;
    return std::ranges::all_of(*home_, [&](const std::string& name) {
        return std::ranges::find(present.names, name) != present.names.end();
    });
}

void SudoCalls::look(const SessionScreen& screen) {
    const auto leads = [](std::string_view line) { return leadsElsewhere(line); };
    if (sentScreen_ && !screen.isBelowTheSame(*sentScreen_))
        hasLeft_ |= std::ranges::any_of(recalled_.sentReadings(screen), leads);
    if (!unseen_ || screen == unseen_->screen) return;
    if (const auto line = RecalledLine::completed(unseen_->line, screen)) {
        hasLeft_ |= leads(*line);
        if (unseen_->line.starts_with("!sudo")) line_ = *line;
        unseen_.reset();
    }
}

} // namespace tidewell
