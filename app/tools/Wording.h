#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

namespace tidewell {

/// The forms that a Russian noun takes after numbers.
struct NounForms {
    std::string_view one;  ///< 1, 21, 101 …
    std::string_view few;  ///< 2 to 4, 22 …
    std::string_view many; ///< 0, 5 to 20, 25 …
};

namespace noun {

inline constexpr NounForms server{"сервер", "сервера", "серверов"};
inline constexpr NounForms key{"ключ", "ключа", "ключей"};
inline constexpr NounForms update{"обновление", "обновления", "обновлений"};
inline constexpr NounForms line{"строка", "строки", "строк"};

} // namespace noun

/// "3 обновления": the number with the noun in its right form.
std::string counted(std::int64_t number, const NounForms& noun);

/// "«web», «db» и ещё 7 серверов": the names, or the first of them where they are too many for a question.
std::string listed(const std::vector<std::string>& names, const NounForms& noun);

/// How many lines of a command run.
std::int64_t linesOf(std::string_view command);

/// "uptime … ещё 3 строки": the first line of a command, and how many run after it.
std::string inOneLine(std::string_view command);

} // namespace tidewell
