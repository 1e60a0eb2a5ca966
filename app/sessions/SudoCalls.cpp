#include "app/sessions/SudoCalls.h"

#include "app/sessions/CommandLine.h"
#include "platform/Text.h"

#include <algorithm>
#include <cctype>
#include <utility>
#include <vector>

namespace tidewell {

namespace {

/// What stands for the server in a prompt like "user@server:~$ "; empty where nothing does.
std::string_view serverIn(std::string_view prompt) {
    const auto isPart = [](unsigned char c) {
        return c >= 0x80 || std::isalnum(c) || c == '.' || c == '_' || c == '-';
    };
    const std::size_t at = prompt.find('@');
    if (at == prompt.npos) return {};
    prompt.remove_prefix(at + 1);
    return {prompt.begin(), std::ranges::find_if_not(prompt, isPart)};
}

/// A shell's line stands behind a prompt, one of a text at the edge, like one that was typed ahead. Its last
/// letters may be still to come.
bool isInEditor(std::string_view line, const SessionScreen& screen) {
    std::string_view row = screen.beforeCursor().substr(screen.row);
    row.remove_prefix(std::min(row.find_first_not_of(" 0123456789"), row.size())); // the line's number
    return screen.isAlternate && platform::trimmed(line).starts_with(platform::trimmed(row));
}

/// Not the Return that a greeting waits for.
bool isCommand(const std::optional<std::string>& line) {
    return !line || !platform::trimmed(*line).empty();
}

} // namespace

void SudoCalls::sent(const SessionScreen& screen, const SentInput& input) {
    look(screen); // the user may be faster than the next look at the screen
    if (input.beginsLine) {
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
    for (const auto& typed : input.lines) noteSent(typed, screen);
    sentScreen_ = screen;
    const std::string_view server = serverIn(screen.prompt());
    if (!server_ && std::ranges::any_of(input.lines, isCommand) && recalled_.isAtShell(screen))
        server_ = server;
    const bool isElsewhere = !server.empty() && server != server_; // an alias or a pane of tmux led there
    if (!input.endsLine || hasLeft_ || isElsewhere) line_.reset();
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
        const bool isPromptHere = server_ && !server_->empty() && serverIn(screen.prompt()) == server_;
        const bool mayBeginAnywhere = !isPromptHere && !screen.isAlternate; // a text in an editor doesn't
        hasLeft_ |= mayBeginAnywhere && leadsElsewhere(screen.line, LineStart::unknownPrompt);
        lines.emplace_back(screen.wholeCommand());
    }

    const bool isKnown = typed && !isFound_;
    line_.reset();
    for (const std::string& line : lines) {
        hasLeft_ |= !isInEditor(line, screen) && leadsElsewhere(line);
        if (callsSudo(line) && (!isKnown || typed->contains(line))) line_ = line;
    }
    hasFound_ = !typed || typed->contains('!');
    if (typed && leadsOutOfSight(*typed)) unseen_ = {.line = *typed, .screen = screen};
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
