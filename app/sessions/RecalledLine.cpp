#include "app/sessions/RecalledLine.h"

#include "platform/Text.h"

#include <algorithm>
#include <ranges>

namespace tidewell {

namespace {

/// What bash has found for Ctrl+R, as in "(reverse-i-search)`su': sudo ls".
std::optional<std::string> searched(std::string_view line) {
    const std::size_t sign = line.find("i-search)`");
    if (!line.starts_with('(') || sign == line.npos) return std::nullopt;
    constexpr std::string_view end = "': ";
    const std::size_t found = line.find(end, sign);
    if (found == line.npos) return std::nullopt;
    return std::string(line.substr(found + end.size()));
}

} // namespace

void RecalledLine::begins(const SessionScreen& screen) {
    // Right behind another Return, the line before may still stand there, or nothing yet.
    const std::string_view before = screen.beforeCursor();
    const bool isSame = !prompt_.empty() && before.starts_with(prompt_);
    if (!isSame && !platform::trimmed(before).empty()) prompt_ = before;
}

RecalledLine::Text RecalledLine::read(const SessionScreen& screen) const {
    if (auto command = searched(screen.line)) return {*std::move(command)};
    // The prompt of a command of several lines stands further up.
    std::string text = screen.line;
    auto command = behindPrompt(text);
    for (const std::string& row : screen.above | std::views::reverse) {
        if (command) break;
        text = row + "\n" + text;
        command = behindPrompt(text);
    }
    if (command) return {.text = *std::move(command), .isAboveCursor = text != screen.line};
    if (!screen.prompt().empty()) return {std::string(screen.wholeCommand())};
    return {.text = screen.line, .start = screen.isAlternate ? LineStart::command : LineStart::unknownPrompt};
}

bool RecalledLine::leftElsewhere(const SessionScreen& screen) const {
    const auto leads = [&](std::string_view row) {
        const auto command = behindPrompt(row);
        return command && leadsElsewhere(*command);
    };
    return leads(screen.line) || std::ranges::any_of(screen.above, leads);
}

std::optional<std::string> RecalledLine::behindPrompt(std::string_view text) const {
    if (prompt_.empty() || !text.starts_with(prompt_)) return std::nullopt;
    return std::string(text.substr(prompt_.size()));
}

} // namespace tidewell
