#pragma once

#include "engine/frames/FrameFontSet.h"

#include <vector>

namespace cobaltine {

/// The faces for a view whose owner chose this font, and others for what it lacks.
FrameFontSet viewFonts(const platform::Font& primary, const std::vector<platform::Font>& fallback);

} // namespace cobaltine
