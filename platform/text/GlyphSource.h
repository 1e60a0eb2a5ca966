#pragma once

#include "platform/text/FontFace.h"
#include "platform/text/GlyphPicture.h"

#include <ft2build.h>
#include FT_FREETYPE_H
#include <mutex>
#include <optional>

namespace platform {

/// Draws the glyphs of one face, a thread at a time.
class GlyphSource {
  public:
    /// Opened on first use and kept.
    static GlyphSource& of(const FontFace& face);

    /// At this many pixels per em, by axis.
    std::optional<GlyphPicture> draw(GlyphId glyph, GlyphScale pixelsPerEm);

  private:
    explicit GlyphSource(const FontFace& face);
    std::optional<GlyphPicture> drawOutline(GlyphId glyph, GlyphScale pixelsPerEm);
    std::optional<GlyphPicture> drawColorBitmap(GlyphId glyph, GlyphScale pixelsPerEm);

    std::mutex mutex_;
    FT_Face face_ = nullptr;
};

} // namespace platform
