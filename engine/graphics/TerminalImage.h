#pragma once

#include "platform/canvas/Bitmap.h"

#include <cstdint>
#include <memory>

namespace cobaltine {

/// A picture, or one band of it, that stands on a line. Lines keep it, copy it and drop it; its pixels are
/// shared by everybody who shows it.
struct TerminalImage {
    std::shared_ptr<const platform::Bitmap> bitmap;
    int pixelWidth = 0; ///< the size at which it is shown
    int pixelHeight = 0;
    std::int64_t col = 0; ///< where its left edge stands

    bool operator==(const TerminalImage&) const = default;
};

} // namespace cobaltine
