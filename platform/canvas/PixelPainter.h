/*
 * Declares the pixel target that draws straight into a bitmap in memory, starting with the whole
 * bitmap as its clip.
 */
#pragma once

#include "platform/canvas/Bitmap.h"
#include "platform/canvas/PixelTarget.h"

namespace platform {

/// Draws on a bitmap.
class PixelPainter final : public PixelTarget {
  public:
    explicit PixelPainter(Bitmap& bitmap)
        : PixelTarget({0, 0, bitmap.width(), bitmap.height()}), bitmap_(bitmap) {}

    void fill(const PixelRect& rect, const Ink& ink) override;
    void draw(const GlyphPicture& picture, int x, int y, const Ink& ink) override;
    void draw(const Bitmap& image, int x, int y, std::uint8_t opacity = 255);

  private:
    // Not owned: it has to outlive the painter.
    Bitmap& bitmap_;
};

} // namespace platform
