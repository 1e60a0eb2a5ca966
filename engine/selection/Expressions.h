#pragma once

#include <cstddef>
#include <optional>
#include <string_view>

namespace cobaltine {

/// Letters and numbers of any script, and what joins them to one name.
bool isWordCharacter(char32_t character);

/// Characters from `start` up to, but without, `end`.
struct TextRange {
    std::size_t start = 0;
    std::size_t end = 0;

    bool contains(std::size_t index) const { return start <= index && index < end; }
    bool operator==(const TextRange&) const = default;
};

/// What a double click on a character means besides words: a URL, a path with its line and column, or a
/// quoted text with its quotes.
std::optional<TextRange> findExpression(std::u32string_view text, std::size_t index);

} // namespace cobaltine
