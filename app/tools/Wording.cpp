#include "app/tools/Wording.h"

#include "platform/Text.h"

#include <algorithm>
#include <cstdlib>

namespace tidewell {

namespace {

constexpr std::size_t mostNames = 8;

} // namespace

std::string counted(std::int64_t number, const NounForms& noun) {
    const std::int64_t last = std::abs(number % 10);
    const bool isTeen = std::abs(number / 10 % 10) == 1;
    std::string_view form = noun.many;
    if (!isTeen && last == 1) form = noun.one;
    if (!isTeen && last >= 2 && last <= 4) form = noun.few;
    return std::to_string(number) + " " + std::string(form);
}

std::string listed(const std::vector<std::string>& names, const NounForms& noun) {
    const bool isTooLong = names.size() > mostNames + 1; // a rest of one is as long as its name
    const std::size_t shown = isTooLong ? mostNames : names.size();
    std::string list;
    for (std::size_t i = 0; i < shown; ++i) list += (i ? ", «" : "«") + names[i] + "»";
    if (!isTooLong) return list;
    return list + " и ещё " + counted(static_cast<std::int64_t>(names.size() - shown), noun);
}

std::int64_t linesOf(std::string_view command) {
    const std::string_view text = platform::trimmed(command, " \t\r\n");
    return text.empty() ? 0 : std::ranges::count(text, '\n') + 1;
}

std::string inOneLine(std::string_view command) {
    const std::string_view text = platform::trimmed(command, " \t\r\n");
    const std::string first(text.substr(0, text.find('\n')));
    const std::int64_t lines = linesOf(text);
    return lines < 2 ? first : first + " … ещё " + counted(lines - 1, noun::line);
}

} // namespace tidewell
