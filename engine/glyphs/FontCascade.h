#pragma once

#include "engine/frames/FrameFontSet.h"

#include <span>

namespace cobaltine {

/// Turns a view's font and its list of fallback fonts into the faces that every frame draws with.
namespace FontCascade {

FrameFontSet resolve(const platform::Font& font, std::span<const platform::Font> fallbackFonts);

} // namespace FontCascade

} // namespace cobaltine
