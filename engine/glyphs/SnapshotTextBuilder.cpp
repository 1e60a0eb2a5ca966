/*
 * Walks a row in display order and turns it into UTF-16 text, segments that share one look, and
 * lists of shapes and image pieces. For every cell it works out a Look, starts a segment where
 * that look or the width changes, adds text or a shape, and then moves the end of the segment
 * forward. Rows without selection, matches, hovering, a host's glyphs or a bidi layout take a
 * shortcut that copies runs of similar cells at once. The builder outlives the rows and holds on
 * to the host's font, while the state of a row lives in a LineBuilder made for one call.
 */
#include "engine/glyphs/SnapshotTextBuilder.h"

#include "engine/glyphs/CellAttributes.h"
#include "engine/graphics/KittyPlaceholders.h"
#include "engine/model/UnicodeUtil.h"
#include "platform/Text.h"

#include <algorithm>
#include <span>

namespace cobaltine {

namespace {

enum class Overlay : std::uint8_t { none, selected, found };

/// All that decides how a cell is drawn, but for its characters.
struct Look {
    // Raw bits of the cell, so that two cells can be compared without looking up their attributes
    // in the arena.
    std::uint64_t style = 0; ///< the cell's attribute, or the background of a blank that has nothing else
    Overlay overlay = Overlay::none;
    bool isLinkHighlighted = false;
    bool takesShapeColor = false;

    // Cells that compare equal may share a segment, so whatever changes a cell's colours or font
    // within a row has to show up in one of these fields.
    bool operator==(const Look&) const = default;
};

constexpr std::uint64_t kindMask = 3;
constexpr std::uint64_t attributeMask = std::uint64_t{0xFFFF} << PackedCell::attributeShift;
constexpr std::uint64_t payloadMask = std::uint64_t{0xFFFF} << PackedCell::payloadShift;

/// Has no rule of its own: most text is made of such characters, and of blanks.
bool isOrdinary(std::uint32_t character) {
    // Everything let through fits into one UTF-16 unit, and shapes, emoji and image placeholders
    // stay out. addAlike depends on both, because it copies values without any further check.
    return character == 0 || (character >= 0x20 && character < 0x203C) ||
           (character >= 0x3400 && character < 0xD800);
}

bool isShape(char32_t character) {
    return (character >= 0x2500 && character <= 0x259F) || PowerlineRenderer::classify(character);
}

/// Letters that would join their neighbours if they were shaped together.
bool joins(char32_t character) {
    constexpr ColumnRange scripts[] = {
        {0x600, 0x700}, {0x750, 0x780}, {0x870, 0x900}, {0xFB50, 0xFE00}, {0xFE70, 0xFEFD}};
    // The first comparison spares Latin text the search. The ends of the ranges are exclusive.
    return character >= 0x600 && std::ranges::any_of(scripts, [&](const ColumnRange& script) {
               return script.contains(std::int64_t{character});
           });
}

bool isVariationSelector(char32_t character) {
    return (character >= 0xFE00 && character <= 0xFE0F) || (character >= 0x180B && character <= 0x180D) ||
           character == 0x180F || (character >= 0xE0100 && character <= 0xE01EF);
}

/// The character for which a host may have a glyph of its own.
std::optional<char32_t> significantCodePoint(std::u32string_view text) {
    // A character with a variation selector behind it still counts as that character, while longer
    // clusters such as joined emoji get none.
    if (text.size() == 1 || (text.size() == 2 && isVariationSelector(text[1]))) return text[0];
    return std::nullopt;
}

/// Most text lies below the first of these emoji, or is Chinese or Korean.
bool isTextDefaultEmoji(char32_t character) {
    if (character < 0x203C || (character >= 0x3400 && character < 0x1F000)) return false;
    std::string text;
    platform::appendScalar(text, character);
    return UnicodeUtil::isTextDefaultEmoji(text);
}

void appendUtf16(std::u16string& text, char32_t character) {
    if (character < 0x10000) {
        text += static_cast<char16_t>(character);
    } else {
        // 0xD7C0 is 0xD800 less 0x40, which takes off the 0x10000 that surrogates leave out.
        // U+1F600 gives 0xD7C0 + 0x7D = 0xD83D and 0xDC00 + 0x200 = 0xDE00.
        text += static_cast<char16_t>(0xD7C0 + (character >> 10));
        text += static_cast<char16_t>(0xDC00 + (character & 0x3FF));
    }
}

} // namespace

/// Goes through one row, cell by cell, in the order in which they are shown.
class LineBuilder {
  public:
    LineBuilder(SnapshotTextBuilder& builder, const TerminalSnapshot::Row& row, std::int64_t absoluteRow,
                const SnapshotRenderContext& context, LineSegments& line)
        : builder_(builder),
          row_(row),
          cells_(row.line.cells()),
          arena_(*row.line.arena()),
          absoluteRow_(absoluteRow),
          context_(context),
          line_(line),
          selected_(context.selection.columns(absoluteRow).value_or(ColumnRange{})),
          matches_(matchesOf(context, absoluteRow)),
          drawn_(cellAttributes({}, false, context)),
          placeholders_(absoluteRow) {}

    // Columns are of two kinds here: the logical one finds the cell, its links and its selection,
    // while visualColumn_ says where it is shown. They differ in a row with a bidi layout.
    void build() {
        if (row_.bidiLayout) {
            for (const BidiCell& cell : row_.bidiLayout->visualCells)
                addCell(cellAt(cell.logicalCol), cell.logicalCol, cell.display);
            return;
        }
        // What is ruled out here can change from one cell to the next without a trace in the
        // cell's bits, and addAlike compares nothing else.
        const bool isPlainRow = selected_.start >= selected_.end && matches_.empty() && !isRowHovered() &&
                                !context_.glyphFallbackProvider;
        for (std::int64_t column = 0; column < context_.cols;) {
            column += addCell(cellAt(column), column, {});
            // A hidden cell must become a space, which addAlike wouldn't do, and a look that takes
            // the shape colour doesn't fit the ordinary characters that may follow.
            if (isPlainRow && !isHidden_ && !look_.takesShapeColor) column += addAlike(column);
        }
    }

  private:
    static std::span<const ColumnRange> matchesOf(const SnapshotRenderContext& context, std::int64_t row) {
        // The list begins at searchMatchFirstRow: if that is 100, row 102 finds its matches at
        // index 2. Rows outside the list have none.
        const std::int64_t index = row - context.searchMatchFirstRow;
        if (!context.searchMatchFillColor || index < 0 || index >= std::ssize(context.searchMatchRows))
            return {};
        return context.searchMatchRows[static_cast<std::size_t>(index)];
    }

    /// The last cell answers for columns beyond the end.
    PackedCell cellAt(std::int64_t column) const {
        if (cells_.empty()) return {};
        return cells_[std::min(static_cast<std::size_t>(std::max<std::int64_t>(column, 0)),
                               cells_.size() - 1)];
    }

    /// Returns how many columns the cell covers.
    int addCell(PackedCell cell, std::int64_t column, std::u32string_view display) {
        // The view of a single character points at a local variable, so text must not be kept
        // beyond this call. It holds at least one character, which is why text[0] can be read
        // freely.
        const int width = cell.isWide() ? 2 : 1;
        const char32_t single = display.empty() ? singleScalar(cell) : 0;
        const std::u32string_view text =
            single != 0 ? std::u32string_view(&single, 1) : textOf(cell, display);
        const Look look = lookOf(cell, {column, column + width}, text[0]);
        // The first cell needs a segment even if its look equals the default one.
        const bool isNew = line_.segments.empty() || look != look_;
        if (isNew) take(look, cell);

        const bool isDrawn = context_.customBlockGlyphs && !isHidden_ && isShape(text[0]);
        const auto policy = isDrawn || isHidden_ ? std::nullopt : hostPolicy(text);
        // Text that must not be shaped with its neighbours gets a segment to itself. wasAlone_
        // carries this over to the next cell, which would otherwise join that segment.
        const bool isAlone = policy || (row_.bidiLayout && (text.size() > 1 || joins(text[0])));
        if (isNew || isAlone || wasAlone_ || line_.segments.back().columnWidth != width)
            beginSegment(width, policy);
        wasAlone_ = isAlone;

        // The order counts: a hidden cell must add neither a shape nor an image piece, and a block
        // character without rectangles goes on to be shown as text.
        if (isHidden_ || (isDrawn && addShape(text[0], width)) || addPlaceholder(cell, text)) {
            append(U" ");
        } else {
            append(text);
            // U+FE0E asks for the plain text form of a character that also exists as a colourful
            // emoji. It belongs to the same cell, so append gives it the same column.
            if (text.size() == 1 && !policy && isTextDefaultEmoji(text[0])) append(U"\uFE0E");
        }
        last_ = cell;
        endCell(width);
        return width;
    }

    /// Takes the cells that differ from the last one in nothing but an ordinary character, as most do.
    /// Returns how many columns they cover.
    std::int64_t addAlike(std::int64_t column) {
        // Kind, attribute, payload and width must all agree. Together with the conditions in build
        // this means the same look, so the open segment can simply grow.
        constexpr std::uint64_t sameMask = kindMask | attributeMask | payloadMask | PackedCell::widthMask;
        if (last_.kind() != PackedCell::Kind::scalar) return 0;
        // Columns beyond the stored cells are left to addCell, which repeats the last cell for
        // them.
        const std::int64_t end = std::min(context_.cols, std::ssize(cells_));
        const int width = last_.isWide() ? 2 : 1;
        const auto isAlike = [&](PackedCell cell) {
            return ((cell.raw ^ last_.raw) & sameMask) == 0 && isOrdinary(cell.value());
        };
        // Counting comes first so that text and columns grow once for the whole run.
        std::size_t count = 0;
        for (std::int64_t at = column; at < end && isAlike(cells_[static_cast<std::size_t>(at)]); at += width)
            ++count;
        if (count == 0) return 0;

        const std::size_t begin = line_.text.size();
        line_.text.resize(begin + count);
        line_.columns.resize(begin + count);
        for (std::size_t i = 0; i < count; ++i) {
            const PackedCell cell =
                cells_[static_cast<std::size_t>(column) + i * static_cast<std::size_t>(width)];
            line_.text[begin + i] = cell.value() == 0 ? u' ' : static_cast<char16_t>(cell.value());
            // A run of wide cells advances by two: starting at 10, its characters get the columns
            // 10, 12 and 14.
            line_.columns[begin + i] = visualColumn_ + static_cast<std::int32_t>(i) * width;
        }
        const std::int32_t covered = static_cast<std::int32_t>(count) * width;
        endCell(covered);
        return covered;
    }

    // Has to come after the cell's text was appended, since the segment's end is read from the
    // length of the text.
    void endCell(std::int32_t width) {
        visualColumn_ += width;
        line_.segments.back().endColumn = visualColumn_;
        line_.segments.back().end = static_cast<std::uint32_t>(line_.text.size());
    }

    // What a cell says

    /// 0 for a cluster.
    static char32_t singleScalar(PackedCell cell) {
        // 0 sends the caller to textOf. A blank becomes a space, and a value that is no valid
        // scalar becomes U+FFFD, so 0 is left to mean a cluster alone.
        if (cell.kind() == PackedCell::Kind::cluster) return 0;
        if (!cell.hasCharacter()) return U' ';
        return isUnicodeScalar(cell.value()) ? cell.value() : U'\uFFFD';
    }

    std::u32string_view textOf(PackedCell cell, std::u32string_view display) const {
        // The text shown in place of the cell's own goes first, as with a bidi layout. The result
        // is a view into the arena or the layout, cut after 16 scalars.
        const std::u32string_view text = display.empty() ? arena_.clusterScalars(cell) : display;
        return text.empty() ? std::u32string_view(U" ") : text.substr(0, SnapshotTextBuilder::drawnScalars);
    }

    Look lookOf(PackedCell cell, ColumnRange covered, char32_t character) {
        // In cells of other kinds the text bits hold a background instead of a character, so these
        // are what tells two such blanks apart.
        const bool hasAttribute =
            cell.kind() == PackedCell::Kind::scalar || cell.kind() == PackedCell::Kind::cluster;
        return {.style = cell.raw & (hasAttribute ? attributeMask : PackedCell::textMask),
                .overlay = overlayOf(covered),
                .isLinkHighlighted = isLinkHighlighted(cell, covered),
                .takesShapeColor =
                    !context_.customBlockGlyphs && context_.minimumContrastRatio > 1 && isShape(character)};
    }

    // The first two modes go by the link stored in the cell. The hover modes look at the
    // highlighted ranges alone, whether or not the cell has a payload.
    bool isLinkHighlighted(PackedCell cell, ColumnRange covered) const {
        const SnapshotStyle& style = context_.style;
        const bool isLink = cell.payload() != 0 && style.enableOsc8Hyperlinks;
        switch (style.linkHighlightMode) {
        case LinkHighlightMode::always: return isLink;
        case LinkHighlightMode::alwaysWithModifier: return isLink && style.commandActive;
        case LinkHighlightMode::hover: return isHovered(covered);
        case LinkHighlightMode::hoverWithModifier: return style.commandActive && isHovered(covered);
        }
        return false;
    }

    bool isHovered(ColumnRange covered) const {
        const auto& ranges = context_.style.linkHighlightRange;
        return ranges && std::ranges::any_of(*ranges, [&](const LinkMatch::RowRange& range) {
                   return range.row == absoluteRow_ && overlap(range.range, covered);
               });
    }
    bool isRowHovered() const { return isHovered({0, context_.cols}); }

    static bool overlap(const ColumnRange& range, const ColumnRange& covered) {
        // Ends are exclusive: a range from 3 to 5 touches column 4 but not column 5. An empty
        // range touches nothing, which makes the default selection harmless.
        return range.start < range.end && range.start < covered.end && range.end > covered.start;
    }

    Overlay overlayOf(ColumnRange covered) {
        // A selection wins over a match. match_ may fall behind meanwhile, and the loops below
        // catch up at the next cell that isn't selected.
        if (overlap(selected_, covered)) return Overlay::selected;
        if (matches_.empty()) return Overlay::none;
        // Right-to-left text leads backwards through the matches.
        while (match_ > 0 && covered.start < matches_[match_ - 1].end) --match_;
        while (match_ < matches_.size() && matches_[match_].end <= covered.start) ++match_;
        // The matches have to be in ascending order. With 2 to 4 and 8 to 10, column 5 moves
        // match_ on to the second, which starts too late, so the cell isn't found.
        return match_ < matches_.size() && matches_[match_].start < covered.end ? Overlay::found
                                                                                : Overlay::none;
    }

    /// None when the view's font has the character, or the host has nothing for it.
    std::optional<TerminalGlyphPlacementPolicy> hostPolicy(std::u32string_view text) {
        // Reads the font in drawn_, so take must have run for this cell's look. The test for a
        // provider comes first because hostFont calls it without asking again.
        if (!context_.glyphFallbackProvider) return std::nullopt;
        const auto character = significantCodePoint(text);
        if (!character) return std::nullopt;
        const auto policy = context_.glyphFallbackProvider->placementPolicy(*character);
        if (!policy || drawn_.font.glyph(*character) || !builder_.hostFont(context_)) return std::nullopt;
        return policy;
    }

    // How it is drawn

    void take(const Look& look, PackedCell cell) {
        look_ = look;
        const Attribute attribute = arena_.attribute(cell);
        const CharacterStyles style = attribute.style;
        // The blink phase comes from the context and is the same for the whole row, so it needs no
        // place in Look.
        isHidden_ = style.contains(CharacterStyle::invisible) ||
                    (style.contains(CharacterStyle::blink) && !context_.style.textBlinkVisible);
        drawn_ = cellAttributes(attribute, look.isLinkHighlighted, context_);
        // Comes before the overlays, whose text colours replace this one too.
        if (look.takesShapeColor) drawn_.foregroundColor = drawn_.shapeColor;
        if (look.overlay == Overlay::selected) {
            drawn_.selectionBackgroundColor = context_.selectionFillColor;
            recolor(context_.selectedTextForegroundColor);
        } else if (look.overlay == Overlay::found) {
            drawn_.selectionBackgroundColor = context_.searchMatchFillColor;
            if (context_.searchMatchForegroundColor) recolor(*context_.searchMatchForegroundColor);
        }
    }

    void recolor(const platform::Color& color) {
        drawn_.foregroundColor = color;
        drawn_.shapeColor = color;
        drawn_.underlineColor = color;
        // Assigned only where there is a line already, because a colour alone would strike the
        // text through.
        if (drawn_.strikethroughColor) drawn_.strikethroughColor = color;
    }

    // The end stays at zero until endCell sets it. take must have filled drawn_ before.
    void beginSegment(int width, const std::optional<TerminalGlyphPlacementPolicy>& policy) {
        using platform::Ink;
        const auto begin = static_cast<std::uint32_t>(line_.text.size());
        ViewLineSegment& segment = line_.segments.emplace_back(ViewLineSegment{
            .look = {.font = drawn_.font}, .column = visualColumn_, .columnWidth = width, .begin = begin});
        SegmentLook& look = segment.look;
        // Settled before hidden text returns below: such a cell loses its letters and lines but
        // keeps its background or selection.
        if (drawn_.selectionBackgroundColor || drawn_.hasExplicitBackground) {
            using enum platform::Blend;
            // With translucent cell backgrounds the colour replaces what lies beneath, so that the
            // two don't add up to something more opaque.
            look.background = Ink(drawn_.selectionBackgroundColor.value_or(drawn_.backgroundColor),
                                  context_.translucentCellBackgroundAlpha ? replace : over);
        }
        if (isHidden_) return;
        look.text = Ink(drawn_.foregroundColor);
        look.underlineStyle = drawn_.underlineStyle;
        if (drawn_.underlineStyle != UnderlineStyle::none) look.underline = Ink(drawn_.underlineColor);
        if (drawn_.strikethroughColor) look.strikethrough = Ink(*drawn_.strikethroughColor);
        if (policy) {
            // hostPolicy gives a policy only if the host has a font, so there is a value to read.
            look.font = *builder_.hostFont(context_);
            segment.policy = static_cast<std::uint32_t>(line_.policies.size());
            line_.policies.push_back(*policy);
        }
    }

    /// False for a character that has no shape.
    bool addShape(char32_t character, int width) {
        // Uses the colour from before the contrast step, unless a selection or a match has set its
        // own.
        const platform::Color& color = drawn_.shapeColor;
        if (character < 0x2580) {
            line_.boxDrawings.push_back({visualColumn_, width, character, color});
        } else if (character < 0xE000) {
            const auto rects = blockElementRects(character);
            // False lets the caller write the character as text, so nothing may be added to the
            // lists before this point.
            if (rects.empty()) return false;
            line_.blockElements.push_back({visualColumn_, width, character, rects, color});
        } else {
            line_.powerlineGlyphs.push_back({visualColumn_, width, character, color});
        }
        return true;
    }

    bool addPlaceholder(PackedCell cell, std::u32string_view text) {
        if (text[0] != KittyPlaceholderReader::placeholder) return false;
        // One reader serves the whole row and is given the cells in the order in which they are
        // shown.
        const auto found = placeholders_.read(visualColumn_, text, arena_.attribute(cell));
        if (found) line_.kittyPlaceholders.push_back(*found);
        return found.has_value();
    }

    void append(std::u32string_view text) {
        for (const char32_t scalar : text)
            appendUtf16(line_.text, isUnicodeScalar(scalar) ? scalar : U'\uFFFD');
        // Fills in the units just added and leaves earlier ones alone: an emoji of two units at
        // column 4 adds 4 twice. visualColumn_ must therefore not have moved on yet.
        line_.columns.resize(line_.text.size(), visualColumn_);
    }

    SnapshotTextBuilder& builder_;
    const TerminalSnapshot::Row& row_;
    std::span<const PackedCell> cells_;
    const CellArena& arena_;
    std::int64_t absoluteRow_;
    const SnapshotRenderContext& context_;
    LineSegments& line_;
    ColumnRange selected_;
    std::span<const ColumnRange> matches_;
    std::size_t match_ = 0; ///< the first one that doesn't end before the cell

    // Of the last cell
    PackedCell last_;
    Look look_;
    SnapshotTextAttributes drawn_;
    bool isHidden_ = false;
    bool wasAlone_ = false;
    KittyPlaceholderReader placeholders_;
    std::int32_t visualColumn_ = 0; ///< where the next cell is shown
};

// Segments point into text and policies by index, so all lists have to be emptied together.
void LineSegments::clear() {
    text.clear();
    columns.clear();
    segments.clear();
    policies.clear();
    kittyPlaceholders.clear();
    blockElements.clear();
    boxDrawings.clear();
    powerlineGlyphs.clear();
}

void SnapshotTextBuilder::buildLineSegments(const TerminalSnapshot::Row& row, std::int64_t absoluteRow,
                                            const SnapshotRenderContext& context, LineSegments& line) {
    line.clear();
    LineBuilder(*this, row, absoluteRow, context, line).build();
}

const std::optional<platform::Font>& SnapshotTextBuilder::hostFont(const SnapshotRenderContext& context) {
    // The outer optional says whether the host was asked, the inner one whether it has a font. A
    // refusal is thus remembered as well, until the context's identity changes.
    if (!hostFont_ || askedIn_ != context.identity) {
        hostFont_ = context.glyphFallbackProvider->fallbackFont(context.fonts.normal.size());
        askedIn_ = context.identity;
    }
    return *hostFont_;
}

} // namespace cobaltine
