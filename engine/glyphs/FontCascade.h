#pragma once

#include "platform/text/Font.h"

#include <cstdint>
#include <span>
#include <vector>

namespace cobaltine {

/// Turns a view's font and its list of fallback fonts into the faces that every frame draws with.
namespace FontCascade {

struct ResolvedFaces {
    platform::Font baseNormal; ///< the view's font and its styles, as the platform gives them
    platform::Font baseBold;
    platform::Font baseItalic;
    platform::Font baseBoldItalic;

    platform::Font normal; ///< what to draw with: these ask the fallback fonts first
    platform::Font bold;
    platform::Font italic;
    platform::Font boldItalic;

    /// The distinct styles without any cascade, by which shaped text tells the view's own font; empty when
    /// there are no fallback fonts.
    std::vector<platform::Font> unCascadedPrimaryFaces;

    /// Changes with the cascade of any face; 0 when none has one.
    std::uint64_t cascadeSignature = 0;
};

ResolvedFaces resolve(const platform::Font& font, std::span<const platform::Font> fallbackFonts);

} // namespace FontCascade

} // namespace cobaltine
