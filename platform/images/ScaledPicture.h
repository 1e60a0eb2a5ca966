#pragma once

#include "platform/canvas/Bitmap.h"
#include "platform/images/Picture.h"

namespace platform {

/// The picture for painting, with at most so many pixels in each direction. Each of them is the mean of those
/// that it stands for.
Bitmap bitmapOf(const Picture& picture, std::int64_t mostColumns, std::int64_t mostRows);

} // namespace platform
