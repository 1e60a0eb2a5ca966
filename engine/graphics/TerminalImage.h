#pragma once

#include "engine/graphics/TerminalRasterImage.h"

#include <cstdint>
#include <memory>
#include <optional>

namespace cobaltine {

/// A picture that stands on a line, or a band of one. Its place and size are told in cells, so that it fits
/// them at every font size and scale. Lines hold bands as high as the line at most.
struct TerminalImage {
    std::shared_ptr<TerminalRasterImage> image;
    std::int64_t col = 0;
    double left = 0;    ///< from that column's edge, in columns
    double top = 0;     ///< from the line's upper edge, in rows
    double cols = 0;    ///< that the picture covers
    double rows = 0;    ///< that this band covers
    double sourceY = 0; ///< the first row of pixels in it
    double sourceHeight = 0;

    /// What of it stands on a line further down, if anything does.
    std::optional<TerminalImage> bandOn(std::int64_t line) const;
    /// Whether nothing of the other one is left to see.
    bool covers(const TerminalImage& other) const;

    bool operator==(const TerminalImage&) const = default;
};

} // namespace cobaltine
