#pragma once

#include "platform/PixelRect.h"
#include "platform/canvas/PixelBlend.h"

namespace platform {

struct GlyphPicture;

/// What can be drawn on in whole device pixels, counted from its upper left corner, and only within its clip.
class PixelTarget {
  public:
    virtual ~PixelTarget() = default;

    /// Never more than the whole.
    void setClip(const PixelRect& clip) { clip_ = clip.intersected(whole_); }
    const PixelRect& clip() const { return clip_; }

    virtual void fill(const PixelRect& rect, const Ink& ink) = 0;
    /// The glyph's origin lies at the left edge of pixel column `x`, its baseline on the upper edge of row
    /// `y`. A coloured glyph keeps its colours.
    virtual void draw(const GlyphPicture& picture, int x, int y, const Ink& ink) = 0;

  protected:
    explicit PixelTarget(const PixelRect& whole) : whole_(whole), clip_(whole) {}

  private:
    PixelRect whole_;
    PixelRect clip_;
};

} // namespace platform
