#pragma once

#include "engine/model/Attribute.h"
#include "engine/model/PackedCell.h"
#include "engine/model/TinyAtom.h"

#include <any>
#include <cstdint>
#include <string>
#include <string_view>

namespace cobaltine {

/// One cell with everything spelled out, for code that reads or writes cells one by one. A new one is empty.
struct CharData {
    char32_t code = 0; ///< the character, or the first scalar of its cluster; 0 for none
    std::u32string graphemeScalarValues = {}; ///< all scalars of a cluster, nothing for a single one
    WidthState widthState = WidthState::narrow;
    SemanticContent semanticContent = SemanticContent::none;
    bool isProtected = false; ///< from selective erase
    TinyAtom payload = {};
    Attribute attribute = {};

    /// A character of one or two columns, or with 0 the second half of a wide one.
    static CharData character(char32_t code, int width, const Attribute& attribute = {});

    /// Another character in the same cell.
    void setValue(char32_t newCode, int width);
    void setValue(std::u32string_view scalars, int width);

    int width() const { return columns(widthState); }
    bool isSimpleRune() const { return graphemeScalarValues.empty(); }
    bool hasPayload() const { return payload.code != 0; }
    std::any getPayload() const { return payload.target(); }

    /// In UTF-8. An empty cell gives U+0000, an impossible scalar a space.
    std::string getText() const;
    std::string debugDescription() const;

    bool operator==(const CharData&) const = default;
};

} // namespace cobaltine
