#pragma once

#include "engine/reports/SemanticMark.h"

#include <cstdint>

namespace cobaltine {

/// The columns that a cell covers: one, two with the cell after it, or none because it belongs to another.
enum class WidthState : std::uint8_t { narrow, wide, spacerTail, spacerHead };

constexpr int columns(WidthState state) {
    if (state == WidthState::wide) return 2;
    return state == WidthState::narrow ? 1 : 0;
}

/// A cell as lines store it: its text, and behind a number its attribute.
///
///     bits  0-1   kind               42-43  width state
///           2-25  value              44     protected from selective erase
///          26-41  attribute id       45-60  payload code
///                                    61-63  semantic content
///
/// The numbers mean something only together with the `CellArena` that gave them out. 0 is the empty cell.
struct PackedCell {
    enum class Kind : std::uint8_t {
        scalar,       ///< the value is a Unicode scalar, 0 for no character
        cluster,      ///< the value is the number of a cluster of several scalars
        paletteBlank, ///< no character, and nothing but a background from the palette
        colorBlank,   ///< no character, and nothing but a direct background colour
    };

    /// Everything but text and width: what the cells of one print call share.
    struct Decoration {
        std::uint16_t attribute = 0;
        std::uint16_t payload = 0;
        SemanticContent content = SemanticContent::none;
        bool isProtected = false;
    };

    static constexpr int valueShift = 2;
    static constexpr int attributeShift = 26;
    static constexpr int widthShift = 42;
    static constexpr int protectedShift = 44;
    static constexpr int payloadShift = 45;
    static constexpr int contentShift = 61;
    static constexpr std::uint32_t maxValue = (1U << 24) - 1;
    static constexpr std::uint64_t textMask = (std::uint64_t{1} << attributeShift) - 1; ///< kind and value
    static constexpr std::uint64_t widthMask = std::uint64_t{3} << widthShift;

    std::uint64_t raw = 0;

    static constexpr PackedCell decorated(const Decoration& with) {
        return {std::uint64_t{with.attribute} << attributeShift |
                std::uint64_t{with.isProtected} << protectedShift |
                std::uint64_t{with.payload} << payloadShift |
                static_cast<std::uint64_t>(with.content) << contentShift};
    }

    /// The same decoration around another text.
    constexpr PackedCell withText(Kind kind, std::uint32_t value, WidthState width) const {
        return {(raw & ~(textMask | widthMask)) | static_cast<std::uint64_t>(kind) |
                std::uint64_t{value} << valueShift | static_cast<std::uint64_t>(width) << widthShift};
    }
    constexpr PackedCell withoutText() const { return {raw & ~(textMask | widthMask)}; }

    /// The first half of a wide character, made of a narrow one.
    constexpr PackedCell asWide() const {
        return {raw | static_cast<std::uint64_t>(WidthState::wide) << widthShift};
    }
    /// The second half of this wide cell.
    constexpr PackedCell spacerTail() const { return withText(Kind::scalar, 0, WidthState::spacerTail); }

    constexpr Kind kind() const { return static_cast<Kind>(raw & 3); }
    constexpr std::uint32_t value() const { return static_cast<std::uint32_t>(raw >> valueShift) & maxValue; }
    constexpr std::uint16_t attribute() const { return static_cast<std::uint16_t>(raw >> attributeShift); }
    constexpr WidthState widthState() const { return static_cast<WidthState>(raw >> widthShift & 3); }
    constexpr bool isProtected() const { return (raw >> protectedShift & 1) != 0; }
    constexpr std::uint16_t payload() const { return static_cast<std::uint16_t>(raw >> payloadShift); }
    constexpr SemanticContent content() const {
        const std::uint64_t code = raw >> contentShift;
        return code == 7 ? SemanticContent::none : static_cast<SemanticContent>(code);
    }

    constexpr bool isWide() const { return widthState() == WidthState::wide; }
    constexpr bool isSpacerTail() const { return widthState() == WidthState::spacerTail; }
    /// Blanks of any colour hold none. Clusters are never empty.
    constexpr bool hasCharacter() const {
        return kind() == Kind::cluster || (kind() == Kind::scalar && value() != 0);
    }
    constexpr int columns() const { return cobaltine::columns(widthState()); }

    constexpr bool operator==(const PackedCell&) const = default;
};

} // namespace cobaltine
