#pragma once

#include "platform/Geometry.h"
#include "platform/text/Font.h"

namespace cobaltine {

/// The size of a terminal's cell in points: whole device pixels at this scale, at least one point.
platform::Size cellSize(const platform::Font& font, double lineSpacing, double scale);

} // namespace cobaltine
