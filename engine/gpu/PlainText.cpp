/*
 * Turns a row of printable ASCII into atlas records by table lookup. The font of each visible
 * segment picks a table, and a character that is not in it yet is looked up through the painter
 * and the atlas, then remembered. Records gather in a private list and reach the caller's layer
 * only when the whole row has succeeded, so the painter can draw a refused row from the start.
 */
#include "engine/gpu/PlainText.h"

#include <algorithm>

namespace cobaltine {

namespace {

constexpr char16_t firstLetter = u' ';
constexpr char16_t lastLetter = u'~';
constexpr std::size_t mostFaces = 32;

/// Cells of usual size with one printable character of ASCII each, and nothing that is drawn as a shape.
bool isPlain(const FramePainter::Row& row) {
    const LineSegments& line = row.line;
    const auto isOneEach = [](const ViewLineSegment& segment) {
        // Five units from column 3 to column 8 pass. A wide character or several units in one cell
        // do not, since `record` steps one cell for each unit.
        return segment.columnWidth == 1 &&
               segment.endColumn - segment.column == std::int32_t(segment.end - segment.begin);
    };
    return row.place.stretch == Stretch() && line.policies.empty() && line.boxDrawings.empty() &&
           line.blockElements.empty() && line.powerlineGlyphs.empty() && line.kittyPlaceholders.empty() &&
           std::ranges::all_of(line.text,
                               [](char16_t unit) { return unit >= firstLetter && unit <= lastLetter; }) &&
           std::ranges::all_of(line.segments, isOneEach);
}

} // namespace

bool PlainText::record(const FramePainter::Row& row, TextPainter& painter, platform::GpuFrame& frame,
                       RecordList& letters) {
    if (!isPlain(row)) return false;
    records_.clear();
    std::int64_t blanks = 0;
    std::int64_t drawn = 0;
    for (const ViewLineSegment& segment : row.line.segments) {
        if (!segment.look.text.isVisible()) continue;
        Face& face = faceOf(segment.look.font);
        const GpuColor color = gpuColor(segment.look.text);
        float x = float(row.place.left + segment.column * cellWidth_);
        for (std::size_t index = segment.begin; index < segment.end; ++index, x += float(cellWidth_)) {
            const char16_t character = row.line.text[index];
            // A letter that `find` refuses stays empty here, so the next row with it asks again.
            std::optional<Letter>& letter = face.letters[std::size_t(character - firstLetter)];
            const bool isKnown = letter.has_value();
            if (!isKnown) letter = find(face.font, character, row.place, painter, frame);
            if (!letter) return false;
            const bool isBlank = letter->size[0] == 0;
            // Letters found just now are left out: `find` has already told the atlas of a new
            // blank.
            if (isKnown) ++(isBlank ? blanks : drawn);
            if (isBlank) continue;
            records_.push_back({.position = {x + letter->offset[0], letter->offset[1]},
                                .size = letter->size,
                                .texOrigin = letter->texOrigin,
                                .texSize = letter->size,
                                .color = color});
        }
    }
    letters.add(std::span<const TextCell>(records_));
    atlas_.countKnown(drawn, blanks);
    return true;
}

/// What the atlas held before it started over is somewhere else now.
PlainText::Face& PlainText::faceOf(const platform::Font& font) {
    const auto known = std::ranges::find(faces_, font, &Face::font);
    if (known != faces_.end() && known->atlasAge == atlas_.age()) return *known;
    // A new age makes the texture origins of the whole table void, so it starts empty again.
    if (known != faces_.end()) return *known = Face{.font = font, .atlasAge = atlas_.age()};
    // The 33rd font empties the list. That ends earlier references, but `record` uses one for a
    // single segment only.
    if (faces_.size() == mostFaces) faces_.clear();
    return faces_.emplace_back(Face{.font = font, .atlasAge = atlas_.age()});
}

/// None for what the painter has to draw: also letters so high or deep that their row cuts them.
std::optional<PlainText::Letter> PlainText::find(const platform::Font& font, char16_t character,
                                                 const PictureRow& row, TextPainter& painter,
                                                 platform::GpuFrame& frame) {
    const platform::GlyphPicture* const picture = painter.plainLetter(font, character);
    if (!picture || picture->format != platform::GlyphPicture::Format::coverage) return std::nullopt;
    if (picture->width == 0) {
        atlas_.countBlank(picture->identity);
        return Letter{};
    }
    // With the baseline at 20 and a picture top of 12 the ink starts at 8. At a height of 15 it
    // ends at 23, so a row whose ink ends at 22 would cut it. Where it fits, a row top of 5 gives
    // the offset 3.
    const int top = painter.baselineOf(row) - picture->top;
    if (top < row.ink.y || top + picture->height > row.ink.maxY()) return std::nullopt;
    return atlas_.find(*picture, frame).transform([&](const AtlasRegion& region) {
        return Letter{.offset = {float(picture->left), float(top - row.top)},
                      .size = {float(picture->width), float(picture->height)},
                      .texOrigin = {float(region.x), float(region.y)}};
    });
}

} // namespace cobaltine
