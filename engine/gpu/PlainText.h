#pragma once

#include "engine/glyphs/FramePainter.h"
#include "engine/gpu/GlyphAtlas.h"
#include "engine/gpu/GpuRecords.h"
#include "platform/text/Font.h"

#include <array>
#include <cstdint>
#include <optional>
#include <vector>

namespace cobaltine {

/// The letters of rows that hold nothing but printable ASCII, as most do, in fonts that draw each character
/// the same wherever it stands.
///
/// Their records come from a table. That takes a small part of the time in which the painter finds them, and
/// gives the same.
class PlainText {
  public:
    explicit PlainText(GlyphAtlas& atlas) : atlas_(atlas) {}

    /// Has to be called when cells have a new size.
    void prepare(const CellPixels& cell) { cellWidth_ = cell.width; }
    /// False for a row that only the painter can draw; then there is no record of it.
    bool record(const FramePainter::Row& row, TextPainter& painter, platform::GpuFrame& frame,
                RecordList& letters);

  private:
    /// Where a character's ink lies, from its cell's upper left corner and in the atlas. A blank has no size.
    struct Letter {
        std::array<float, 2> offset{};
        std::array<float, 2> size{};
        std::array<float, 2> texOrigin{};
    };
    struct Face {
        platform::Font font;
        std::uint64_t atlasAge;
        std::array<std::optional<Letter>, 95> letters = {};
    };

    Face& faceOf(const platform::Font& font);
    std::optional<Letter> find(const platform::Font& font, char16_t character, const PictureRow& row,
                               TextPainter& painter, platform::GpuFrame& frame);

    GlyphAtlas& atlas_;
    int cellWidth_ = 1;
    std::vector<Face> faces_;
    std::vector<TextCell> records_; ///< keeps its memory
};

} // namespace cobaltine
