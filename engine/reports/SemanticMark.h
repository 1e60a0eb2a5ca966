#pragma once

#include <cstdint>
#include <optional>

namespace cobaltine {

/// The kinds of prompt that a shell tells apart.
enum class SemanticPromptKind : std::uint8_t { initial, right, continuation, secondary };

/// What a cell belongs to, as the shell told; the values are those stored in cells.
enum class SemanticContent : std::uint8_t {
    none,
    initialPrompt,
    rightPrompt,
    continuationPrompt,
    secondaryPrompt,
    input,
    output,
};

constexpr SemanticContent promptContent(SemanticPromptKind kind) {
    return static_cast<SemanticContent>(static_cast<int>(kind) + 1);
}

/// None for what is no prompt.
constexpr std::optional<SemanticPromptKind> promptKind(SemanticContent content) {
    if (content < SemanticContent::initialPrompt || content > SemanticContent::secondaryPrompt) return {};
    return static_cast<SemanticPromptKind>(static_cast<int>(content) - 1);
}

/// Where a prompt begins on a line.
struct SemanticMark {
    SemanticPromptKind kind = SemanticPromptKind::initial;
    std::int64_t column = 0;
    std::uint64_t group = 0; ///< the prompt that was being written

    /// Whether a prompt can start here, rather than go on.
    bool isStart() const {
        return kind == SemanticPromptKind::initial || kind == SemanticPromptKind::secondary;
    }
    bool operator==(const SemanticMark&) const = default;
};

} // namespace cobaltine
