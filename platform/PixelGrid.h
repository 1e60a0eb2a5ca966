#pragma once

#include <cmath>

namespace platform {

/// The one way to whole device pixels. Computed positions miss a pixel's edge by a hair (12.000000000000002),
/// which would break lines and let blocks spill, so they are first taken to 1/1024 pixel. Halves go away from
/// zero, on every drawing road alike.
inline double nearestPixel(double position) {
    return std::round(std::round(position * 1024) / 1024);
}
inline double pixelBelow(double position) {
    return std::floor(std::round(position * 1024) / 1024);
}
inline double pixelAbove(double position) {
    return std::ceil(std::round(position * 1024) / 1024);
}

} // namespace platform
