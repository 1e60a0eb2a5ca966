#pragma once

#include "engine/glyphs/GlyphSlotFit.h"
#include "engine/glyphs/PictureRow.h"
#include "engine/glyphs/ShapePictures.h"
#include "engine/glyphs/SnapshotTextBuilder.h"
#include "platform/canvas/PixelTarget.h"
#include "platform/text/PlainLetters.h"
#include "platform/text/ShapedText.h"

#include <array>
#include <memory>
#include <optional>
#include <span>
#include <string_view>
#include <unordered_map>
#include <vector>

namespace cobaltine {

/// A coloured glyph, and where its row may draw.
struct ColorGlyph {
    std::shared_ptr<const platform::GlyphPicture> picture;
    int x = 0; ///< of its origin
    int y = 0;
    platform::PixelRect clip;
};
using ColorGlyphs = std::vector<ColorGlyph>;

/// Draws the characters of rows: letters, and what takes their place as a shape.
class TextPainter {
  public:
    /// Has to be called before rows of another frame are drawn.
    void prepare(const SnapshotRenderContext& context);

    /// All in one colour when there is an `ink`, as under a caret. Coloured glyphs are only collected, since
    /// they lie over the letters of all rows. Returns how many glyphs could not be drawn now.
    int drawLetters(const LineSegments& line, const PictureRow& row, platform::PixelTarget& painter,
                    ColorGlyphs& colorGlyphs, const std::optional<platform::Ink>& ink = {});
    static void draw(const ColorGlyphs& glyphs, platform::PixelTarget& painter);

    /// What is drawn for a printable character of ASCII in a cell of usual size. None in a font that lacks
    /// one of them, or draws them otherwise beside each other.
    const platform::GlyphPicture* plainLetter(const platform::Font& font, char16_t character);
    int baselineOf(const PictureRow& row) const;

  private:
    using Picture = std::shared_ptr<const platform::GlyphPicture>;

    /// A glyph whose origin lies so many pixels right of its cell's left edge and below the baseline.
    struct PlacedPicture {
        Picture picture;
        int x = 0;
        int y = 0;
    };
    /// The letters of a font that look the same whatever stands beside them, by character.
    struct LetterTable {
        platform::Font font;
        Stretch stretch;
        bool isUsable = false;
        bool isPlain = false; ///< and has all of ASCII
        std::array<Picture, platform::plainLettersEnd> pictures = {};
    };
    /// Nearly all are one glyph.
    struct WideCharacter {
        PlacedPicture first;
        std::vector<PlacedPicture> others;
    };
    /// What all glyphs of a segment share.
    struct Pen {
        const ViewLineSegment& segment;
        const PictureRow& row;
        int baseline;
        platform::PixelTarget& painter;
        platform::Ink ink;
        const TerminalGlyphPlacementPolicy* policy; ///< of a host's own glyphs
        ColorGlyphs& colorGlyphs;
    };
    /// A part of a segment that is shaped at once.
    struct Piece {
        std::u16string_view text;
        std::span<const std::int32_t> columns; ///< for each UTF-16 unit
        std::int64_t endColumn;
    };

    void drawShapes(const LineSegments& line, const PictureRow& row, platform::PixelTarget& painter,
                    const std::optional<platform::Ink>& ink);
    void drawNarrow(const LineSegments& line, const Pen& pen);
    void drawWide(const LineSegments& line, const Pen& pen);
    void draw(const PlacedPicture& glyph, std::int64_t column, const Pen& pen) const;

    /// Calls `place(glyph, column)` for every glyph of the piece.
    template <typename Place>
    void placeGlyphs(const Piece& piece, const Pen& pen, Place place);
    struct CellGlyphs {
        const platform::Font& font;
        bool isOwnFont;
        std::span<const platform::ShapedGlyph> glyphs;
        std::int64_t columns; ///< up to what follows
    };
    GlyphSlotFit fitOf(const CellGlyphs& cell, const Pen& pen) const;

    LetterTable& lettersOf(const platform::Font& font, Stretch stretch);
    const platform::GlyphPicture* letter(LetterTable& table, char16_t character) const;
    const WideCharacter* wideCharacter(const Piece& piece, const Pen& pen);

    int missingGlyphs_ = 0; ///< of the letters that are being drawn
    CellPixels cell_;
    FrameFontSet fonts_;
    std::optional<GlyphSlots> slots_;
    ShapePictures shapes_;
    std::vector<std::unique_ptr<LetterTable>> letters_;
    /// Chinese characters and the like don't touch each other.
    std::unordered_map<std::uint64_t, WideCharacter> wideCharacters_;
    std::size_t wideBytes_ = 0;
};

} // namespace cobaltine
