#include "app/sessions/RecalledLine.h"

#include "app/sessions/CommandLine.h"
#include "platform/Characters.h"
#include "platform/Text.h"

#include <algorithm>
#include <ranges>

namespace tidewell {

namespace {

constexpr std::size_t mostPrompts = 3;

/// As in "╭─ ", where another corner begins another row of the prompt.
bool endsInFrame(std::string_view text) {
    return text.ends_with("\xe2\x94") || text.ends_with("\xe2\x95");
}

/// Clocks and counters go on in a prompt, and one sign tells the mode of vi's keys.
bool fits(std::string_view text, std::string_view prompt) {
    const auto isDigit = [](char character) { return character >= '0' && character <= '9'; };
    if (text.size() < prompt.size()) return false;
    int others = 0;
    for (std::size_t i = 0; i < prompt.size(); ++i) {
        if (text[i] == prompt[i] || (isDigit(text[i]) && isDigit(prompt[i]))) continue;
        if (endsInFrame(text.substr(0, i))) return false;
        ++others;
    }
    return others == 0 || (others == 1 && prompt.size() > 3);
}

} // namespace

void RecalledLine::begins(const SessionScreen& screen) {
    if (wantsMore(screen)) return;
    const std::string_view before = screen.beforeCursor();
    // Right behind another Return, nothing may stand there yet; in an editor, the number of its line.
    if (before.find_first_not_of(" 0123456789") == before.npos) return;
    // Lines that were typed ahead must not take the place of the prompt before them.
    if (const std::string known(promptOf(before)); !known.empty()) remember(known);
    remember(before);
}

void RecalledLine::remember(std::string_view prompt) {
    std::erase(prompts_, prompt);
    prompts_.emplace_back(prompt);
    if (prompts_.size() > mostPrompts) prompts_.erase(prompts_.begin());
}

bool RecalledLine::beginsWithPrompt(std::string_view row) const {
    return std::ranges::any_of(prompts_, [&](const std::string& prompt) { return fits(row, prompt); });
}

std::string_view RecalledLine::prompt(const SessionScreen& screen) const {
    if (const auto known = promptOf(screen.line); !known.empty()) return known;
    return screen.prompt().empty() ? screen.beforeCursor() : screen.prompt();
}

/// The shortest one that fits: in a longer one, the shell had put a line there before its first key.
std::string_view RecalledLine::promptOf(std::string_view line) const {
    std::string_view shortest;
    for (const std::string_view prompt : prompts_)
        if (line.starts_with(prompt) && (shortest.empty() || prompt.size() < shortest.size()))
            shortest = prompt;
    return shortest;
}

bool RecalledLine::wantsMore(const SessionScreen& screen) const {
    const std::string_view before = screen.beforeCursor();
    if (before.empty() || !withoutSign(before).empty() || beginsWithPrompt(before)) return false;
    for (const std::string_view line : screen.above | std::views::reverse) {
        if (beginsWithPrompt(line)) return true;
        if (withoutSign(line).size() == line.size()) return false;
    }
    return false;
}

std::string_view RecalledLine::withoutSign(std::string_view row) {
    // Such as "> ", and "for heredoc> " in zsh. Fish only indents.
    const std::size_t end = row.find_first_not_of("abcdefghijklmnopqrstuvwxyz ");
    if (end != row.npos && row.substr(end).starts_with("> ")) return row.substr(end + 2);
    return row.substr(std::min(row.find_first_not_of(' '), row.size()));
}

SessionScreen RecalledLine::withoutPrompt(const SessionScreen& screen) const {
    const std::string_view prompt = promptOf(screen.line);
    return {.line = screen.line.substr(isMerePrompt(prompt) ? prompt.size() : 0)};
}

std::vector<std::string> RecalledLine::readings(const SessionScreen& screen) const {
    if (const auto command = screen.searchedCommand()) return {std::string(*command)};
    std::vector<std::string> found = behindPrompts(screen.line);
    if (!found.empty() || screen.isAlternate) return found; // in an editor, only text stands further up
    std::vector<std::string_view> rows(screen.above.begin(), screen.above.end());
    rows.emplace_back(screen.line);
    return behindLastPrompt(rows);
}

std::vector<std::string_view> RecalledLine::onTopOfOutput(const SessionScreen& screen) const {
    const std::string_view row = screen.line;
    const bool isSearch = screen.searchedCommand() || row.starts_with("search: "); // of bash, of fish
    if (isSearch || beginsWithPrompt(row)) return {};
    std::vector<std::string_view> found;
    for (const std::string_view prompt : prompts_)
        if (prompts_.back().ends_with(prompt))
            found.push_back(
                row.substr(platform::firstCharacters(row, platform::characterCount(prompt)).size()));
    return found;
}

std::vector<std::string> RecalledLine::sentReadings(const SessionScreen& screen) const {
    return behindLastPrompt(screen.aboveRow());
}

std::optional<std::string> RecalledLine::completed(std::string_view line, const SessionScreen& screen) {
    const auto above = screen.aboveRow();
    const auto sent = std::ranges::find_if(above, [&](std::string_view row) { return row.ends_with(line); });
    const bool hasMore = sent != above.end() && sent + 1 != above.end();
    return hasMore ? std::optional(std::string(sent[1])) : std::nullopt;
}

std::vector<std::string> RecalledLine::behindPrompts(std::string_view text) const {
    std::vector<std::string> commands;
    for (const std::string& prompt : prompts_)
        if (fits(text, prompt)) commands.emplace_back(text.substr(prompt.size()));
    return commands;
}

/// A command may have several lines, of which only the first one has a prompt.
std::vector<std::string> RecalledLine::behindLastPrompt(std::span<const std::string_view> rows) const {
    for (std::size_t first = rows.size(); first-- > 0;) {
        std::vector<std::string> found = behindPrompts(rows[first]);
        if (found.empty()) continue;
        std::string rest;
        for (const std::string_view row : rows.subspan(first + 1)) rest.append("\n").append(withoutSign(row));
        for (std::string& command : found) command += rest;
        return found;
    }
    return {};
}

} // namespace tidewell
