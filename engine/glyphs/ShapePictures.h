#pragma once

#include "engine/glyphs/PictureRow.h"
#include "engine/glyphs/SnapshotTextBuilder.h"
#include "platform/text/GlyphPicture.h"

#include <array>
#include <memory>

namespace cobaltine {

/// Box lines, blocks and separators as pictures like those of glyphs. Each is drawn once, and so looks the
/// same in every cell. A picture's origin is the upper left corner of its cell.
class ShapePictures {
  public:
    /// Forgets the pictures when they would look different now.
    void prepare(const SnapshotRenderContext& context);

    const platform::GlyphPicture& of(char32_t codePoint, int columnWidth, Stretch stretch);

  private:
    std::shared_ptr<const platform::GlyphPicture> drawn(char32_t codePoint, int columnWidth,
                                                        Stretch stretch) const;

    static constexpr std::size_t boxesAndBlocks = 0xA0; ///< from U+2500 on
    static constexpr std::size_t separators = 0x28;     ///< from U+E0B0 on
    static constexpr std::size_t sizes = 6;             ///< one or two columns, three ways to stretch

    CellPixels cell_;
    CustomGlyphMetrics metrics_;
    std::array<std::shared_ptr<const platform::GlyphPicture>, (boxesAndBlocks + separators) * sizes>
        pictures_;
};

} // namespace cobaltine
