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
        if (sentScreen_ != screen) { // the shell has shown what it ran
            sentScreen_.reset();
            isRecalled_ = false;
        }
        hasSeenPrompt_ |= !isAhead_ && !sentScreen_;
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
    isRecalled_ |= !command_;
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
    // The shell's first one may have come while the line was typed.
    const bool isLate = !hasSeenPrompt_ && command_ && !command_->starts_with(prompt);
    const bool isAtPrompt = isLate || recalled_.beginsWithPrompt(screen.line);
    if (!home_ && isCommand && isAtPrompt && isOfShell(prompt)) home_ = Names(prompt).names;
    // Nobody has seen the prompt of what was typed ahead, unless it is an old one or has a sign like "$".
    const bool isUnseen = isAhead_ && !recalled_.beginsWithPrompt(screen.line) && screen.prompt().empty();
    isHere_ = !isHomeUnseen_ && (!home_ || (isHome(prompt) && (!isUnseen || home_->empty())));
    // The next one may be sent elsewhere. Full-screen, a menu or an editor may have taken this one.
    isHomeUnseen_ |= !home_ && !hasSeenPrompt_ && (isCommand || !command_) && !screen.isAlternate;
    if (isHere_ && std::ranges::any_of(lines, startsShell)) { // it has a prompt of its own
        home_.reset();
        hasSeenPrompt_ = false;
    }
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
        for (const std::string& sent : recalled_.sentReadings(screen))
            hasLeft_ |= leads(wasShown(sent) ? sent.substr(0, sent.find('\n')) : sent);
    if (!unseen_ || screen == unseen_->screen) return;
    if (const auto line = RecalledLine::completed(unseen_->line, screen)) {
        hasLeft_ |= leads(*line);
        if (unseen_->line.starts_with("!sudo") && callsSudo(*line)) line_ = *line;
        unseen_.reset();
    }
}

/// So all that follows its first line was judged, or is output.
bool SudoCalls::wasShown(std::string_view sent) const {
    return !isRecalled_ ||
           std::ranges::any_of(recalled_.readings(*sentScreen_), [&](const std::string& shown) {
               return !isBlank(shown) && sent.starts_with(platform::trimmed(shown));
           });
}

bool SudoCalls::awaitsEcho(const SessionScreen& screen) const {
    return sentScreen_ && isRecalled_ &&
           screen.firstRow - sentScreen_->firstRow < SessionScreen::longestCommand;
}

} // namespace tidewell
