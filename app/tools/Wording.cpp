#include "app/tools/Wording.h"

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

std::string inOneLine(std::string_view command) {
    constexpr std::string_view blanks = " \t\r\n";
    const std::size_t start = command.find_first_not_of(blanks);
    if (start == command.npos) return {};
    command = command.substr(start, command.find_last_not_of(blanks) + 1 - start);
    const std::string first(command.substr(0, command.find('\n')));
    const auto more = std::ranges::count(command, '\n');
    return more == 0 ? first : first + " … ещё " + counted(more, noun::line);
}

} // namespace tidewell
