#pragma once

#include "engine/model/Attribute.h"
#include "engine/model/RegionalIndicatorWidth.h"

#include <optional>
#include <string>
#include <vector>

namespace cobaltine {

/// What the user is typing with an input method, as long as it isn't settled.
struct ComposedText {
    /// Characters that look alike.
    struct Piece {
        std::u32string text;
        UnderlineStyle underline = UnderlineStyle::none;
        std::optional<Attribute::Color> underlineColor = {};
        std::optional<Attribute::Color> background = {};
        std::optional<Attribute::Color> foreground = {}; ///< counts only on a background of its own

        bool operator==(const Piece&) const = default;
    };
    std::vector<Piece> pieces;
    RegionalIndicatorWidth regionalIndicatorWidth = RegionalIndicatorWidth::wide;

    bool isEmpty() const { return pieces.empty(); }
    bool operator==(const ComposedText&) const = default;
};

} // namespace cobaltine
