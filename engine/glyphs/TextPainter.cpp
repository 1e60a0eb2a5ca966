/*
 * Paints a row's box, block and powerline shapes and then its letters, each at the column that the
 * line gives it. `prepare` has to come first, as it sets up the slots and drops cached pictures
 * when fonts or cell change. `drawLetters` sends each visible segment down a narrow or a wide
 * path; both look for a cached picture and otherwise shape the text through `placeGlyphs`, which
 * fits the glyphs to their cells. Glyphs in colour aren't painted on the way but collected, and
 * the static `draw` paints them when the caller asks for it.
 */
#include "engine/glyphs/TextPainter.h"

#include <algorithm>
#include <utility>

namespace cobaltine {

namespace {

using platform::GlyphPicture;
using platform::Ink;
using platform::nearestPixel;
using platform::PixelTarget;

/// 0 when the text is more than one scalar.
char32_t singleScalar(std::u16string_view text) {
    // A single unit is returned as it is. A pair gives ten bits from each half: D83D DE00 becomes
    // (0x3D << 10 | 0x200) + 0x10000 = 0x1F600.
    if (text.size() == 1) return text[0];
    const bool isPair = text.size() == 2 && (text[0] & 0xFC00) == 0xD800;
    return isPair ? (char32_t(text[0] & 0x3FF) << 10 | (text[1] & 0x3FF)) + 0x10000 : 0;
}

/// Where the cell ends that the text begins with.
std::size_t cellEnd(std::span<const std::int32_t> columns, std::size_t begin, std::size_t end) {
    // `columns` has an entry for each UTF-16 unit, and units of one cell repeat its column: for 4
    // 4 5, the cell that begins at 0 ends at 2.
    std::size_t next = begin + 1;
    while (next < end && columns[next] == columns[begin]) ++next;
    return next;
}

} // namespace

void TextPainter::prepare(const SnapshotRenderContext& context) {
    shapes_.prepare(context);
    const CellPixels cell(context);
    // The caches below hold pictures rasterised for these fonts at this scale, so they last as
    // long as both stay the same. The shapes are prepared before this return, whatever its
    // outcome.
    if (slots_ && cell == cell_ && context.fonts == fonts_) return;
    cell_ = cell;
    fonts_ = context.fonts;
    slots_.emplace(fonts_, context.cellDimension, cell_.scale);
    letters_.clear();
    wideCharacters_.clear();
    wideBytes_ = 0;
}

int TextPainter::drawLetters(const LineSegments& line, const PictureRow& row, PixelTarget& painter,
                             ColorGlyphs& colorGlyphs, const std::optional<Ink>& ink) {
    // Counts anew for each call, so the result tells the caller how many glyphs of this row
    // couldn't be rasterised.
    missingGlyphs_ = 0;
    const platform::PixelRect clip = painter.clip();
    painter.setClip(row.ink.intersected(clip));
    // Shapes come first, so that letters reaching into a neighbouring cell lie above them.
    drawShapes(line, row, painter, ink);
    const int baseline = baselineOf(row);
    for (const ViewLineSegment& segment : line.segments) {
        // Goes by the segment's own colour, so hidden text stays hidden even when `ink` replaces
        // the colours.
        if (!segment.look.text.isVisible()) continue;
        const Pen pen{segment,
                      row,
                      baseline,
                      painter,
                      ink.value_or(segment.look.text),
                      segment.policy ? &line.policies[*segment.policy] : nullptr,
                      colorGlyphs};
        if (segment.columnWidth > 1)
            drawWide(line, pen);
        else
            drawNarrow(line, pen);
    }
    painter.setClip(clip);
    return missingGlyphs_;
}

int TextPainter::baselineOf(const PictureRow& row) const {
    const double above = slots_->baselineOffset() * cell_.scale * row.stretch.y;
    // Rounded once for the whole row, so all its letters stand on the same pixel line: a row of 20
    // pixels whose baseline is 5 above its lower edge gives `row.top` + 15.
    return row.top + cell_.height * row.stretch.y - int(nearestPixel(above));
}

void TextPainter::drawShapes(const LineSegments& line, const PictureRow& row, PixelTarget& painter,
                             const std::optional<Ink>& ink) {
    const auto drawAll = [&](const auto& items) {
        platform::Color color;
        Ink used = ink.value_or(Ink(color));
        for (const auto& item : items) {
            // The ink is made anew only where the colour changes from one item to the next. A
            // given `ink` overrides the items' colours.
            if (!ink && item.foregroundColor != color) used = Ink(color = item.foregroundColor);
            const int x = row.left + int(item.column) * cell_.width * row.stretch.x;
            painter.draw(shapes_.of(item.codePoint, int(item.columnWidth), row.stretch), x, row.top, used);
        }
    };
    drawAll(line.boxDrawings);
    drawAll(line.blockElements);
    drawAll(line.powerlineGlyphs);
}

/// Letters that look the same everywhere come from a table. What stands between them is shaped together.
void TextPainter::drawNarrow(const LineSegments& line, const Pen& pen) {
    const ViewLineSegment& segment = pen.segment;
    LetterTable& table = lettersOf(segment.look.font, pen.row.stretch);
    const int cellWidth = cell_.width * pen.row.stretch.x;
    const std::span<const std::int32_t> columns(line.columns);
    const auto letterAt = [&](std::size_t index) -> const GlyphPicture* {
        // A unit that shares its column with the next one, such as a letter with a mark, has to be
        // shaped with it. The test for the segment's end comes first, so that `columns` isn't read
        // beyond it.
        const bool isWholeCell = index + 1 == segment.end || columns[index + 1] != columns[index];
        return isWholeCell && table.isUsable ? letter(table, line.text[index]) : nullptr;
    };
    for (std::size_t index = segment.begin; index < segment.end;) {
        if (const GlyphPicture* const picture = letterAt(index)) {
            pen.painter.draw(*picture, pen.row.left + columns[index] * cellWidth, pen.baseline, pen.ink);
            ++index;
            continue;
        }
        const std::size_t begin = index;
        // The first cell is known to need shaping; further cells join it until one has a picture
        // in the table. Shaping them in one piece is what lets ligatures form across cells.
        do index = cellEnd(columns, index, segment.end);
        while (index < segment.end && !letterAt(index));
        const std::size_t length = index - begin;
        // `endColumn` tells how far the last glyph reaches, as there is no later unit in the piece
        // to read it from.
        const Piece piece{.text = std::u16string_view(line.text).substr(begin, length),
                          .columns = columns.subspan(begin, length),
                          .endColumn = index < segment.end ? columns[index] : segment.endColumn};
        placeGlyphs(piece, pen,
                    [&](const PlacedPicture& glyph, std::int64_t column) { draw(glyph, column, pen); });
    }
}

void TextPainter::drawWide(const LineSegments& line, const Pen& pen) {
    const std::span<const std::int32_t> columns(line.columns);
    for (std::size_t index = pen.segment.begin; index < pen.segment.end;) {
        const std::size_t begin = index;
        // Wide characters are taken cell by cell, so each one can be looked up on its own.
        index = cellEnd(columns, index, pen.segment.end);
        const std::int32_t column = columns[begin];
        const Piece piece{.text = std::u16string_view(line.text).substr(begin, index - begin),
                          .columns = columns.subspan(begin, index - begin),
                          .endColumn = column + pen.segment.columnWidth};
        if (const WideCharacter* const character = wideCharacter(piece, pen)) {
            // A character for which shaping gave no glyphs is cached too, with an empty first
            // picture.
            if (character->first.picture) draw(character->first, column, pen);
            for (const PlacedPicture& glyph : character->others) draw(glyph, column, pen);
        } else {
            placeGlyphs(piece, pen,
                        [&](const PlacedPicture& glyph, std::int64_t) { draw(glyph, column, pen); });
        }
    }
}

void TextPainter::draw(const PlacedPicture& glyph, std::int64_t column, const Pen& pen) const {
    const int x = pen.row.left + int(column) * cell_.width * pen.row.stretch.x + glyph.x;
    const int y = pen.baseline + glyph.y;
    // A colour glyph takes the present clip along, because `drawLetters` has put back the caller's
    // clip by the time it is painted.
    if (glyph.picture->format == GlyphPicture::Format::color)
        pen.colorGlyphs.push_back({glyph.picture, x, y, pen.painter.clip()});
    else
        pen.painter.draw(*glyph.picture, x, y, pen.ink);
}

void TextPainter::draw(const ColorGlyphs& glyphs, PixelTarget& painter) {
    const platform::PixelRect clip = painter.clip();
    for (const ColorGlyph& glyph : glyphs) {
        // The clip from the time of collecting still holds, narrowed by what the painter allows
        // now.
        painter.setClip(glyph.clip.intersected(clip));
        painter.draw(*glyph.picture, glyph.x, glyph.y, {});
    }
    painter.setClip(clip);
}

/// The first glyph of a cell starts at the cell's left edge; the others, which are its marks and signs, keep
/// their distance from it. All are fitted into the cell together.
template <typename Place>
void TextPainter::placeGlyphs(const Piece& piece, const Pen& pen, Place place) {
    const double scaleX = cell_.scale * pen.row.stretch.x;
    const double scaleY = cell_.scale * pen.row.stretch.y;
    const auto shaped = platform::shape(piece.text, pen.segment.look.font);
    // No real column matches -1, so the first glyph begins a cell. Column, start and fit live on
    // from run to run: a mark drawn by a second font in the same cell keeps the place and size of
    // the cell's first glyphs.
    std::int32_t column = -1;
    double start = 0;
    GlyphSlotFit fit;
    for (const platform::ShapedRun& run : shaped->runs) {
        const std::span glyphs(run.glyphs);
        const bool isOwnFont = containsFont(fonts_, run.font);
        const auto columnOf = [&](std::size_t glyph) { return piece.columns[glyphs[glyph].offset]; };
        const std::int64_t runEnd = run.end < piece.columns.size() ? piece.columns[run.end] : piece.endColumn;
        for (std::size_t i = 0; i < glyphs.size(); ++i) {
            if (columnOf(i) != column) {
                column = columnOf(i);
                start = glyphs[i].position.x;
                std::size_t next = i + 1;
                while (next < glyphs.size() && columnOf(next) == column) ++next;
                // The distance to the next glyph's column tells how many cells this one fills. A
                // single glyph for columns 3, 4 and 5 with `endColumn` 6 gives 6 - 3 = 3, a
                // ligature.
                const std::int64_t nextColumn = next < glyphs.size() ? columnOf(next) : runEnd;
                fit = fitOf({run.font, isOwnFont, glyphs.subspan(i, next - i), nextColumn - column}, pen);
            }
            const auto& [glyph, offset, position, advance] = glyphs[i];
            // The fit goes into the rasterising itself, so the glyph is drawn at its final size
            // instead of having its pixels scaled.
            Picture picture =
                rasterise(run.font, glyph, {.x = scaleX * fit.scaleX, .y = scaleY * fit.scaleY});
            if (!picture) {
                ++missingGlyphs_;
                continue;
            }
            // Worked out in points and rounded once in pixels: with dx 0.5, a position 2 after the
            // start and a fit of 0.5, x is 1.5, which is 3 pixels at a scale of 2. The sign of y
            // turns because pixels count downwards.
            const double x = fit.dx + (position.x - start) * fit.scaleX;
            const double y = fit.dy + position.y * fit.scaleY;
            place(PlacedPicture{std::move(picture), int(nearestPixel(x * scaleX)),
                                -int(nearestPixel(y * scaleY))},
                  column);
        }
    }
}

GlyphSlotFit TextPainter::fitOf(const CellGlyphs& cell, const Pen& pen) const {
    const auto& [font, isOwnFont, glyphs, columns] = cell;
    const int width = pen.segment.columnWidth;
    // A policy decides before everything else, and by the cell's first glyph alone.
    if (pen.policy) return slots_->policyGlyphFit(font, glyphs[0].glyph, width, *pen.policy);
    if (width == 1) {
        if (columns != 1) return {}; // a ligature fills the cells of its letters
        double advance = 0;
        for (const platform::ShapedGlyph& glyph : glyphs) advance += glyph.advance;
        if (!isOwnFont) return slots_->fallbackGlyphFit(advance);
        if (slots_->isOwnLetter(advance)) return {};
    }
    GlyphExtent extent = GlyphExtent::of(font, glyphs[0].glyph);
    // Glyphs without an advance, such as marks, don't widen the extent, so they can't make their
    // base letter shrink.
    for (const platform::ShapedGlyph& glyph : glyphs.subspan(1))
        if (glyph.advance > 0)
            extent.append(GlyphExtent::of(font, glyph.glyph), glyph.position.x - glyphs[0].position.x);
    return width > 1 ? slots_->wideGlyphFit(extent, width) : slots_->ownSignFit(extent);
}

TextPainter::LetterTable& TextPainter::lettersOf(const platform::Font& font, Stretch stretch) {
    for (const auto& table : letters_)
        if (table->font == font && table->stretch == stretch) return *table;
    // Each table has its own allocation, so references to it outlast the growth of `letters_`;
    // only `prepare` ends them.
    letters_.push_back(std::make_unique<LetterTable>(LetterTable{.font = font, .stretch = stretch}));
    LetterTable& table = *letters_.back();
    // The table is only for the view's own fonts whose letters don't depend on their neighbours;
    // for others the segment is shaped as a whole.
    table.isUsable = containsFont(fonts_, font) && platform::drawsLettersApart(font);
    table.isPlain = table.isUsable && platform::hasAllOfAscii(font);
    return table;
}

const GlyphPicture* TextPainter::plainLetter(const platform::Font& font, char16_t character) {
    // Looks in the table for unstretched text. The pointer is good until `prepare` drops the
    // tables.
    LetterTable& table = lettersOf(font, {});
    return table.isPlain ? letter(table, character) : nullptr;
}

/// None for what has to be shaped.
const GlyphPicture* TextPainter::letter(LetterTable& table, char16_t character) const {
    // Has to stand before the lookup, as the character is the index into `pictures`.
    if (character >= platform::plainLettersEnd) return nullptr;
    Picture& picture = table.pictures[character];
    if (picture) return picture.get();
    if (!platform::isPlainLetter(character)) return nullptr;
    const auto glyph = table.font.glyph(character);
    if (!glyph) return nullptr;
    // When this fails the entry stays empty: the letter goes on to shaping, which counts it as
    // missing, and is tried again next time.
    picture = rasterise(table.font, *glyph,
                        {.x = cell_.scale * table.stretch.x, .y = cell_.scale * table.stretch.y});
    return picture.get();
}

/// None for what has to be shaped each time.
const TextPainter::WideCharacter* TextPainter::wideCharacter(const Piece& piece, const Pen& pen) {
    const char32_t character = singleScalar(piece.text);
    // A policy changes the fit, and the key doesn't contain it, so such characters aren't cached.
    if (character == 0 || pen.policy) return nullptr;
    const Stretch stretch = pen.row.stretch;
    // The scalar needs 21 bits and stays below the font's id even when shifted by 2: 0x10FFFF << 2
    // is 0x43FFFC.
    const std::uint64_t key = std::uint64_t{pen.segment.look.font.id()} << 32 |
                              std::uint64_t{character} << 2 | std::uint64_t(stretch.x - 1 + stretch.y - 1);
    if (const auto known = wideCharacters_.find(key); known != wideCharacters_.end()) return &known->second;

    constexpr std::size_t limit = 32 << 20;
    // Beyond 32 MiB everything goes at once. This happens before the new entry is made, and ends
    // pointers from earlier calls, so a caller has to be done with one before asking for the next.
    if (wideBytes_ > limit) {
        wideCharacters_.clear();
        wideBytes_ = 0;
    }
    const int missingBefore = missingGlyphs_;
    WideCharacter& drawn = wideCharacters_[key];
    placeGlyphs(piece, pen, [&](const PlacedPicture& glyph, std::int64_t) {
        wideBytes_ += glyph.picture->pixels.size();
        if (drawn.first.picture)
            drawn.others.push_back(glyph);
        else
            drawn.first = glyph;
    });
    // An incomplete character isn't kept, or it would stay incomplete on later paintings. The
    // caller shapes it again.
    if (missingGlyphs_ > missingBefore) {
        missingGlyphs_ = missingBefore; // counted when it is shaped again
        wideCharacters_.erase(key);
        return nullptr;
    }
    // A flat share for the entry itself, so that characters with few or no pixels also count
    // towards the limit.
    wideBytes_ += 256;
    return &drawn;
}

} // namespace cobaltine
