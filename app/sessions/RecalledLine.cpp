#include "app/sessions/RecalledLine.h"

#include "platform/Text.h"

#include <algorithm>
#include <ranges>

namespace tidewell {

namespace {

constexpr std::size_t mostPrompts = 3;

/// Clocks and counters go on in a prompt, and one sign tells the mode of vi's keys.
bool fits(std::string_view text, std::string_view prompt) {
    const auto isDigit = [](char character) { return character >= '0' && character <= '9'; };
    if (text.size() < prompt.size()) return false;
    int others = 0;
    for (std::size_t i = 0; i < prompt.size(); ++i)
        if (text[i] != prompt[i] && !(isDigit(text[i]) && isDigit(prompt[i]))) ++others;
    return others == 0 || (others == 1 && prompt.size() > 3);
}

} // namespace

void RecalledLine::begins(const SessionScreen& screen) {
    const std::string_view before = screen.beforeCursor();
    // Right behind another Return, nothing may stand there yet; in an editor, the number of its line.
    if (before.find_first_not_of(" 0123456789") == before.npos) return;
    std::erase(prompts_, before);
    prompts_.emplace_back(before);
    if (prompts_.size() > mostPrompts) prompts_.erase(prompts_.begin());
}

bool RecalledLine::beginsWithPrompt(std::string_view row) const {
    return std::ranges::any_of(prompts_, [&](const std::string& prompt) { return fits(row, prompt); });
}

std::string_view RecalledLine::prompt(const SessionScreen& screen) const {
    const bool isKnown = !prompts_.empty() && screen.line.starts_with(prompts_.back());
    return isKnown ? std::string_view(prompts_.back()) : screen.prompt();
}

std::vector<std::string> RecalledLine::readings(const SessionScreen& screen) const {
    if (const auto command = screen.searchedCommand()) return {std::string(*command)};
    std::vector<std::string> found = behindPrompts(screen.line);
    if (!found.empty() || screen.isAlternate) return found; // in an editor, only text stands further up
    // The prompt of a command of several lines.
    std::string rest = "\n" + screen.line;
    for (const std::string& line : screen.above | std::views::reverse) {
        found = behindPrompts(line);
        for (std::string& command : found) command += rest;
        if (!found.empty()) break;
        rest.insert(0, "\n" + line);
    }
    return found;
}

bool RecalledLine::isLost(const SessionScreen& screen) const {
    const bool isSearch = screen.searchedCommand() || screen.line.starts_with("search: "); // in bash or fish
    return !isSearch && behindPrompts(screen.line).empty();
}

std::vector<std::string> RecalledLine::sentReadings(const SessionScreen& screen) const {
    for (const std::string& row : screen.above | std::views::reverse)
        if (auto found = behindPrompts(row); !found.empty()) return found;
    return {};
}

std::optional<std::string> RecalledLine::completed(std::string_view line, const SessionScreen& screen) {
    const auto isSent = [&](std::string_view row) { return row.ends_with(line); };
    const auto sent = std::ranges::find_if(screen.above, isSent);
    const bool hasMore = sent != screen.above.end() && sent + 1 != screen.above.end();
    return hasMore ? std::optional(sent[1]) : std::nullopt;
}

bool RecalledLine::isAtShell(const SessionScreen& screen) const {
    if (prompts_.empty() || !screen.line.starts_with(prompts_.back())) return false;
    return !std::string_view(":?]").contains(platform::trimmed(prompts_.back()).back());
}

std::vector<std::string> RecalledLine::behindPrompts(std::string_view text) const {
    std::vector<std::string> commands;
    for (const std::string& prompt : prompts_)
        if (fits(text, prompt)) commands.emplace_back(text.substr(prompt.size()));
    return commands;
}

} // namespace tidewell
