#pragma once

#include "platform/text/Font.h"

#include <cstdint>

namespace cobaltine {

/// The faces that a frame is drawn with.
struct FrameFontSet {
    platform::Font normal = platform::Font::monospaced(13);
    platform::Font bold = normal.bold();
    platform::Font italic = normal.italic();
    platform::Font boldItalic = normal.boldItalic();
    /// Changes with the fonts that any face asks for what it lacks; 0 when none does.
    std::uint64_t cascadeSignature = 0;

    /// In the order normal, bold, italic, bold italic.
    const platform::Font& face(bool isBold, bool isItalic) const {
        return isBold ? (isItalic ? boldItalic : bold) : (isItalic ? italic : normal);
    }

    bool operator==(const FrameFontSet&) const = default;
};

} // namespace cobaltine
