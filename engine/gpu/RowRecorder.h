#pragma once

#include "engine/glyphs/FramePainter.h"
#include "engine/gpu/GlyphAtlas.h"
#include "engine/gpu/GpuRecords.h"
#include "engine/gpu/PlainText.h"
#include "platform/canvas/PixelTarget.h"

#include <array>
#include <cstdint>

namespace cobaltine {

/// The layers of records that a frame is drawn in, from below. Images lie between and above them.
enum class RecordLayer : std::uint8_t { backgrounds, letters, colorGlyphs, waves, lines };
constexpr std::size_t recordLayerCount = 5;

/// What one row draws, counted from its upper edge.
struct RowRecords {
    std::array<RecordList, recordLayerCount> layers;
    bool hasHole = false; ///< a glyph could not be drawn, or found no room in its atlas

    RecordList& operator[](RecordLayer layer) { return layers[std::size_t(layer)]; }
    const RecordList& operator[](RecordLayer layer) const { return layers[std::size_t(layer)]; }
};

struct GlyphAtlases {
    GlyphAtlas& letters;
    GlyphAtlas& colorGlyphs;
};

/// Lets the painter draw a row, and writes down what it draws.
class RowRecorder final : public platform::PixelTarget {
  public:
    RowRecorder(GlyphAtlases atlases, PlainText& plainText, platform::GpuFrame& frame);

    RowRecords record(FramePainter& painter, FramePainter::Row& row);

    void fill(const platform::PixelRect& rect, const platform::Ink& ink) override;
    void draw(const platform::GlyphPicture& picture, int x, int y, const platform::Ink& ink) override;

  private:
    void recordLetters(FramePainter& painter, FramePainter::Row& row);
    const GpuColor& colorOf(const platform::Ink& ink);

    GlyphAtlases atlases_;
    PlainText& plainText_;
    platform::GpuFrame& frame_;
    RowRecords records_;
    int top_ = 0;                                 ///< of the row
    RecordLayer pictures_ = RecordLayer::letters; ///< where they go now
    RecordLayer fills_ = RecordLayer::backgrounds;
    platform::Ink ink_; ///< most records have the color of the one before
    GpuColor color_{};
};

} // namespace cobaltine
