#pragma once

#include "platform/PixelRect.h"
#include "platform/canvas/Bitmap.h"
#include "platform/canvas/PixelBlend.h"

namespace platform {

struct GlyphPicture;

/// Draws on whole device pixels, counted from the bitmap's upper left corner, and only within its clip.
class PixelPainter {
  public:
    explicit PixelPainter(Bitmap& bitmap) : bitmap_(bitmap), clip_{0, 0, bitmap.width(), bitmap.height()} {}

    /// Never more than the bitmap.
    void setClip(const PixelRect& clip) {
        clip_ = clip.intersected({0, 0, bitmap_.width(), bitmap_.height()});
    }
    const PixelRect& clip() const { return clip_; }

    void fill(const PixelRect& rect, const Ink& ink);
    /// The glyph's origin lies at the left edge of pixel column `x`, its baseline on the upper edge of row
    /// `y`. A coloured glyph keeps its colours.
    void draw(const GlyphPicture& picture, int x, int y, const Ink& ink);
    void draw(const Bitmap& image, int x, int y, std::uint8_t opacity = 255);

  private:
    Bitmap& bitmap_;
    PixelRect clip_;
};

} // namespace platform
