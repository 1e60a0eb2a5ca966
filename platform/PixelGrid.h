#pragma once

#include <cmath>

namespace platform {

/// Takes out the hair by which a computed position misses a pixel's edge (12.000000000000002), to 1/1024
/// pixel.
inline double steadied(double position) {
    return std::round(position * 1024) / 1024;
}

/// The one way to whole device pixels, on every drawing road alike: otherwise lines break and blocks spill at
/// fractional scales. Halves go away from zero.
inline double nearestPixel(double position) {
    return std::round(steadied(position));
}
inline double pixelBelow(double position) {
    return std::floor(steadied(position));
}
inline double pixelAbove(double position) {
    return std::ceil(steadied(position));
}

} // namespace platform
