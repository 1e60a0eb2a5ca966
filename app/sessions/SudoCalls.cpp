#include "app/sessions/SudoCalls.h"

#include "app/sessions/CommandLine.h"
#include "platform/Text.h"

#include <algorithm>
#include <iterator>
#include <ranges>
#include <utility>
#include <vector>

namespace tidewell {

namespace {

bool isBlank(std::string_view line) {
    return platform::trimmed(line).empty();
}

/// A shell's line stands behind a prompt, one of a text at the edge, like one that was typed ahead. Its last
/// letters may be still to come.
bool isInEditor(std::string_view line, const SessionScreen& screen) {
    std::string_view row = screen.beforeCursor().substr(screen.row);
    row.remove_prefix(std::min(row.find_first_not_of(" 0123456789"), row.size())); // the line's number
    const bool isForShell = row.starts_with(":!");                                 // as in ":!ssh there"
    return screen.isAlternate && !isForShell && platform::trimmed(line).starts_with(platform::trimmed(row));
}

} // namespace

void SudoCalls::sent(const SessionScreen& screen, const SentInput& input) {
    look(screen); // the user may be faster than the next look at the screen
    recalled_ = input.recalled;
    if (input.beginsLine) begin(screen);
    line_.reset();
    if (input.opensEditor) {
        unseen_ = {.line = std::string(platform::trimmed(screen.line)), .screen = screen};
        hasFound_ = true;
    }
    if (input.lines.empty()) return;

    const bool isOneLine = input.lines.size() == 1;
    isWhereItWas_ &= isOneLine && input.lines.front(); // typed here, and in no other window of tmux
    missUnseen(screen);
    noteShown(input, screen);
    for (const auto& next : input.lines | std::views::drop(1)) { // of which the screen shows nothing
        command_ = next;
        noteSent(next, {next.value_or("")}, screen);
    }
    // Typed ahead, it may run wherever the line before has led, unless there was none yet.
    const bool isPlaceKnown = prompt_ || awaitsHome();
    hasStayed_ = isPlaceKnown && isOneLine && !input.isBelowOutput && command_ && staysHere(*command_);
    sentScreen_ = screen;
    if (command_) *command_ += '\n';
    if (input.endsLine) return;
    line_.reset(); // sudo takes what was typed on for its answer
    command_ = "";
}

void SudoCalls::begin(const SessionScreen& screen) {
    const bool isAhead = screen == sentScreen_ || isBlank(screen.beforeCursor().substr(screen.row));
    if (!recalled_.wantsMore(screen)) {
        const bool hasSent = sentScreen_ && !sentScreen_->isAlternate && command_ != "\n";
        const bool hasMissedHome = hasSent && awaitsHome() && !prompt_;
        command_ = "";
        prompt_.reset();
        if (!isAhead)
            prompt_ = promptAt(std::string(recalled_.prompt(screen)).append(screen.behindCursor()),
                               screen.above.back());
        isWhereItWas_ = std::exchange(hasStayed_, false) && !screen.isAlternate; // no other window of tmux
        // Nobody saw where the last one was sent, so the first prompt to be seen may be another server's.
        hasLeft_ |= hasMissedHome && !(isWhereItWas_ && prompt_ && prompt_->namesServer());
    }
    if (screen != sentScreen_) sentScreen_.reset(); // the shell has shown what it ran
}

/// The line has run, unless the shell has only put it there for the next Return.
void SudoCalls::missUnseen(const SessionScreen& screen) {
    if (!unseen_ || unseen_->screen.isAlternate != screen.isAlternate) return;
    const bool isOnlyPutThere =
        screen.isBelowTheSame(unseen_->screen) || screen.above.back().ends_with(unseen_->line);
    hasLeft_ |= !isOnlyPutThere;
    unseen_.reset();
}

/// The line at the cursor is sent.
void SudoCalls::noteShown(const SentInput& input, const SessionScreen& screen) {
    const std::optional<std::string>& typed = input.lines.front();
    SessionScreen shown = screen;
    const bool isAnswer = input.isBelowOutput && command_ == ""; // to a program, like a pager
    if (isAnswer) shown.above.clear();
    command_ = command_ && typed ? std::optional(*command_ + *typed) : std::nullopt;
    hasLeft_ |= !screen.isAlternate && mayHoldWayOut(screen);

    const std::vector<std::string> lines = readings(std::move(shown));
    // The first key may have come before the prompt, or have switched to another window of tmux.
    const bool isPromptLate = screen.isAlternate ? home_.has_value() : !prompt_;
    const std::vector<std::string_view> rows{screen.above.back(), screen.line};
    if (auto prompt = promptOf(lines.back(), rows); prompt && isPromptLate) prompt_ = std::move(prompt);
    noteSent(command_, lines, screen);
    findPrompt(rows, screen);
    if (isAnswer) command_ = command_.value_or(""); // no shell will show more of it
}

/// Where the shell had a hand in the line, the command need not stand behind the prompt of its first key.
bool SudoCalls::mayHoldWayOut(const SessionScreen& screen) const {
    if (command_ == "" && hasFound_) { // fish runs it with a second Return
        const bool isEmpty =
            isMerePrompt(screen.beforeCursor()) && isBlank(screen.behindCursor().substr(0, 1));
        return !isEmpty &&
               leadsElsewhere(recalled_.withoutPrompt(screen).wholeCommand(), LineStart::grownPrompt);
    }
    if (command_) return false;
    const auto leads = [](std::string_view line) { return leadsElsewhere(line); };
    if (std::ranges::any_of(recalled_.onTopOfOutput(screen), leads)) return true;

    // Below keys that came too early, zsh fills a row with blanks behind a "%", and its prompt follows.
    SessionScreen row{.line = screen.line};
    if (row.line[row.prompt().size()] == ' ') row.line = std::string(row.wholeCommand());
    if (prompt_ || !row.prompt().empty()) return false;
    if (leadsElsewhere(recalled_.withoutPrompt(screen).line, LineStart::unknownPrompt)) return true;
    // An arrow that came before bash's prompt stands in its line, which then shows "^[[Assh there".
    constexpr std::size_t longestWayOut = 100;
    for (std::size_t at = screen.line.find("^["); at < screen.line.size(); ++at)
        if (leads(std::string_view(screen.line).substr(at, longestWayOut))) return true;
    return false;
}

/// What stands around the line, in the nearest row that shows it: some prompts go on at the right edge.
std::optional<ShellPrompt> SudoCalls::promptOf(std::string_view line,
                                               const std::vector<std::string_view>& rows) const {
    line = platform::trimmed(line.substr(0, line.find('\n')));
    line = line.substr(0, line.find("   ")); // a recalled one was read with what stands at the right edge
    const std::string shown = " " + std::string(line) + " ";
    for (std::size_t i = rows.size(); i-- > 0 && !isBlank(shown);) {
        std::string row = " " + std::string(rows[i]) + " ";
        const std::size_t at = row.find(shown);
        if (at == row.npos) continue;
        row.erase(at, shown.size() - 1);
        if (isBlank(RecalledLine::withoutSign(row))) return std::nullopt; // as in "for> done"
        return promptAt(row, i > 0 ? rows[i - 1] : std::string_view());
    }
    return std::nullopt;
}

/// No prompt begins in the row of a command. But where that has started a shell, it tells on which server.
ShellPrompt SudoCalls::promptAt(std::string_view row, std::string_view above) const {
    const std::vector<std::string> commands = recalled_.behindPrompts(above);
    const bool mayHaveLeft = !commands.empty() && std::ranges::none_of(commands, startsShell);
    return ShellPrompt(row, mayHaveLeft ? std::string_view() : above);
}

/// All that the line at the cursor may be.
std::vector<std::string> SudoCalls::readings(SessionScreen screen) const {
    std::vector<std::string> lines;
    if (!command_) // behind a new prompt, or in another window of tmux
        lines.emplace_back(recalled_.withoutPrompt(screen).wholeCommand());
    else if (!command_->empty())
        screen.line.resize(screen.cursor); // behind it, the shell may propose more
    std::ranges::move(recalled_.readings(screen), std::back_inserter(lines));
    if (!command_) return lines;
    lines.push_back(*command_);
    lines.emplace_back(screen.shownOf(*command_));
    return lines;
}

/// One reading that leads elsewhere is enough.
void SudoCalls::noteSent(const std::optional<std::string>& typed, const std::vector<std::string>& lines,
                         const SessionScreen& screen) {
    noteWhere(lines, screen.isAlternate);
    const bool isKnown = typed && !hasFound_;
    const LineStart start = typed ? LineStart::command : LineStart::grownPrompt;
    line_.reset();
    hasShownPrompt_ = false;
    for (const std::string& line : lines) {
        hasLeft_ |= !isInEditor(line, screen) && leadsElsewhere(line, start);
        if (callsSudo(line) && (!isKnown || typed->contains(line))) line_ = line;
    }
    hasFound_ = !typed || typed->contains('!');
    if (typed && leadsOutOfSight(*typed)) unseen_ = {.line = *typed, .screen = screen};
}

/// An alias or a window of tmux may have led away, which only the prompt tells.
void SudoCalls::noteWhere(const std::vector<std::string>& lines, bool isAlternate) {
    if (!prompt_) return;                              // the line was typed ahead
    if (std::ranges::all_of(lines, isBlank)) return;   // a greeting may wait for a mere Return
    if (awaitsHome() && !prompt_->isOfShell()) return; // and a menu for a choice
    // A login may begin in a tmux, which still stands where the one before has left it.
    if (!home_ || (!login_ && !isAlternate)) home_ = prompt_;
    if (!login_) login_ = home_;
    if (login_->serverOf(*prompt_) == ShellPrompt::Server::same) home_ = login_; // a shell inside has ended
    const auto server = home_->serverOf(*prompt_);
    const bool hasNotMoved = isWhereItWas_ && prompt_->isMereSign(); // as in a "sh" on the host
    if (server == ShellPrompt::Server::same)
        isHere_ = true;
    else if (server == ShellPrompt::Server::another && !hasNotMoved)
        isHere_ = false;
    if (isHere_ && std::ranges::any_of(lines, startsShell)) home_.reset(); // that has a prompt of its own
}

/// Of the line that calls sudo. A slow connection may show it only after the Return.
void SudoCalls::findPrompt(const std::vector<std::string_view>& rows, const SessionScreen& screen) {
    if (!line_ || hasShownPrompt_ || screen.searchedCommand()) return;
    auto prompt = promptOf(*line_, rows);
    if (!prompt) return;
    hasShownPrompt_ = true;
    if (prompt_ && prompt->mayBeLeftOf(*prompt_) && !screen.isAlternate) return;
    prompt_ = std::move(prompt);
    noteWhere({*line_}, screen.isAlternate);
}

void SudoCalls::look(const SessionScreen& screen) {
    const auto leads = [](std::string_view line) { return leadsElsewhere(line); };
    if (sentScreen_ && !screen.isBelowTheSame(*sentScreen_))
        for (const std::string& sent : recalled_.sentReadings(screen))
            hasLeft_ |= leads(wasShown(sent) ? sent.substr(0, sent.find('\n')) : sent);
    std::vector<std::string_view> rows = screen.aboveRow();
    rows.push_back(std::string_view(screen.line).substr(screen.row)); // the shell may still wait there
    findPrompt(rows, screen);
    if (!unseen_) return;
    if (const auto line = RecalledLine::completed(unseen_->line, screen)) {
        hasLeft_ |= leads(*line);
        if (unseen_->line.starts_with("!sudo") && callsSudo(*line)) line_ = *line;
        unseen_.reset();
    }
}

/// So all that follows its first line was judged, or is output.
bool SudoCalls::wasShown(std::string_view sent) const {
    return command_ || std::ranges::any_of(recalled_.readings(*sentScreen_), [&](const std::string& shown) {
               return !isBlank(shown) && sent.starts_with(platform::trimmed(shown));
           });
}

bool SudoCalls::awaitsEcho(const SessionScreen& screen) const {
    return sentScreen_ && !command_ &&
           screen.firstRow - sentScreen_->firstRow < SessionScreen::longestCommand;
}

} // namespace tidewell
