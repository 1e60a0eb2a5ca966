#pragma once

#include "platform/Geometry.h"

#include <cstdint>
#include <optional>
#include <string>

namespace cobaltine {

/// How a sample looks on the two kinds of surfaces. They show the same picture, or something is broken.
struct GpuSurfaceComparison {
    std::int64_t differingPixels = 0;
    std::int64_t totalPixels = 0;
    std::int64_t nonUniformPixels =
        0; ///< that differ from the first one: nothing was drawn when there are none
    std::optional<std::string> unavailableReason = {}; ///< present when there was nothing to compare

    bool matches() const { return !unavailableReason && differingPixels == 0 && nonUniformPixels > 0; }
};

/// The size is in points.
GpuSurfaceComparison compareGpuSurfaces(platform::Size size);

} // namespace cobaltine
