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

/// All that decides how a cell's text is drawn, but for its characters.
struct Look {
    std::uint64_t style = 0; ///< the cell without its text, or with nothing but a background
    Overlay overlay = Overlay::none;
    bool isLinkHighlighted = false;
    bool takesShapeColor = false;
    std::optional<TerminalGlyphPlacementPolicy> hostPolicy;

    bool operator==(const Look&) const = default;
};

bool isShape(char32_t character) {
    return (character >= 0x2500 && character <= 0x259F) || PowerlineRenderer::classify(character);
}

/// Letters that would join their neighbours if they were shaped together.
bool joins(char32_t character) {
    constexpr ColumnRange scripts[] = {
        {0x600, 0x700}, {0x750, 0x780}, {0x870, 0x900}, {0xFB50, 0xFE00}, {0xFE70, 0xFEFD}};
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
          placeholders_(absoluteRow) {
        const std::int64_t matchRow = absoluteRow - context.searchMatchFirstRow;
        if (matchRow >= 0 && matchRow < static_cast<std::int64_t>(context.searchMatchRows.size()))
            matches_ = context.searchMatchRows[static_cast<std::size_t>(matchRow)];
        if (!context.searchMatchFillColor) matches_ = {};
    }

    void build() {
        if (row_.bidiLayout) {
            for (const BidiCell& cell : row_.bidiLayout->visualCells)
                addCell(cellAt(cell.logicalCol), cell.logicalCol, cell.display);
            return;
        }
        for (std::int64_t column = 0; column < context_.cols;) column += addCell(cellAt(column), column, {});
    }

  private:
    /// The last cell answers for columns beyond the end.
    PackedCell cellAt(std::int64_t column) const {
        if (cells_.empty()) return {};
        return cells_[std::min(static_cast<std::size_t>(std::max<std::int64_t>(column, 0)),
                               cells_.size() - 1)];
    }

    /// Returns how many columns the cell covers.
    int addCell(PackedCell cell, std::int64_t column, std::u32string_view display) {
        const int width = cell.isWide() ? 2 : 1;
        const ColumnRange covered{column, column + width};
        const char32_t single = display.empty() ? singleScalar(cell) : 0;
        const std::u32string_view text =
            single != 0 ? std::u32string_view(&single, 1) : textOf(cell, display);
        const char32_t first = text[0];

        Look look{.style = styleOf(cell),
                  .overlay = overlayOf(covered),
                  .isLinkHighlighted = isLinkHighlighted(cell, covered),
                  .hostPolicy = {}};
        if (look.style != look_.style || look.isLinkHighlighted != look_.isLinkHighlighted || !base_) {
            base_ = builder_.baseAttributes(cell, look.isLinkHighlighted, context_);
            isHidden_ = isHidden(cell);
        }
        const bool isDrawn = context_.customBlockGlyphs && !isHidden_ && isShape(first);
        if (!context_.customBlockGlyphs && context_.minimumContrastRatio > 1)
            look.takesShapeColor = isShape(first);
        if (context_.glyphFallbackProvider && !isHidden_ && !isDrawn) look.hostPolicy = hostPolicy(text);

        const bool isAlone = row_.bidiLayout && (text.size() > 1 || joins(first));
        if (line_.segments.empty() || isAlone || wasAlone_ || look != look_ ||
            line_.segments.back().columnWidth != width)
            beginSegment(look, width);
        look_ = look;
        wasAlone_ = isAlone;

        if (isHidden_ || (isDrawn && addShape(first, width)) || addPlaceholder(cell, text)) {
            append(U" ");
        } else {
            append(text);
            if (text.size() == 1 && !look.hostPolicy && isTextDefaultEmoji(first)) append(U"\uFE0E");
        }
        visualColumn_ += width;
        line_.segments.back().endColumn = visualColumn_;
        line_.segments.back().end = static_cast<std::uint32_t>(line_.text.size());
        return width;
    }

    /// 0 for a cluster.
    static char32_t singleScalar(PackedCell cell) {
        if (cell.kind() == PackedCell::Kind::cluster) return 0;
        if (!cell.hasCharacter()) return U' ';
        return isUnicodeScalar(cell.value()) ? cell.value() : U'\uFFFD';
    }

    std::u32string_view textOf(PackedCell cell, std::u32string_view display) const {
        const std::u32string_view text = display.empty() ? arena_.clusterScalars(cell) : display;
        return text.empty() ? std::u32string_view(U" ") : text.substr(0, SnapshotTextBuilder::drawnScalars);
    }

    /// Blanks with nothing but a background have no attribute, but their colour in place of a text.
    static std::uint64_t styleOf(PackedCell cell) {
        const bool hasAttribute =
            cell.kind() == PackedCell::Kind::scalar || cell.kind() == PackedCell::Kind::cluster;
        return hasAttribute ? std::uint64_t{cell.attribute()} << PackedCell::attributeShift
                            : cell.raw & PackedCell::textMask;
    }

    bool isHidden(PackedCell cell) const {
        const CharacterStyles style = arena_.attribute(cell).style;
        return style.contains(CharacterStyle::invisible) ||
               (style.contains(CharacterStyle::blink) && !context_.style.textBlinkVisible);
    }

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

    static bool overlap(const ColumnRange& range, const ColumnRange& covered) {
        return range.start < range.end && range.start < covered.end && range.end > covered.start;
    }

    Overlay overlayOf(ColumnRange covered) {
        if (overlap(selected_, covered)) return Overlay::selected;
        if (matches_.empty()) return Overlay::none;
        // Right-to-left text leads backwards through the matches.
        while (match_ > 0 && covered.start < matches_[match_ - 1].end) --match_;
        while (match_ < matches_.size() && matches_[match_].end <= covered.start) ++match_;
        return match_ < matches_.size() && matches_[match_].start < covered.end ? Overlay::found
                                                                                : Overlay::none;
    }

    /// None when the base font has the character, or the host has nothing for it.
    std::optional<TerminalGlyphPlacementPolicy> hostPolicy(std::u32string_view text) {
        const auto character = significantCodePoint(text);
        if (!character) return std::nullopt;
        const auto policy = context_.glyphFallbackProvider->placementPolicy(*character);
        if (!policy || base_->font.glyph(*character) || !builder_.hostFont(context_)) return std::nullopt;
        return policy;
    }

    void beginSegment(const Look& look, int width) {
        const auto begin = static_cast<std::uint32_t>(line_.text.size());
        line_.segments.push_back({.attributes = attributesFor(look),
                                  .column = visualColumn_,
                                  .endColumn = visualColumn_,
                                  .columnWidth = width,
                                  .begin = begin,
                                  .end = begin});
    }

    std::shared_ptr<const SnapshotTextAttributes> attributesFor(const Look& look) {
        if (look.overlay == Overlay::none && !isHidden_ && !look.takesShapeColor && !look.hostPolicy)
            return base_;
        SnapshotTextAttributes attributes = *base_;
        if (look.takesShapeColor) attributes.foregroundColor = attributes.shapeColor;
        if (look.overlay == Overlay::selected) {
            attributes.selectionBackgroundColor = context_.selectionFillColor;
            recolor(attributes, context_.selectedTextForegroundColor);
        } else if (look.overlay == Overlay::found) {
            attributes.selectionBackgroundColor = context_.searchMatchFillColor;
            if (context_.searchMatchForegroundColor)
                recolor(attributes, *context_.searchMatchForegroundColor);
        }
        if (isHidden_) {
            attributes.foregroundColor = {.alpha = 0};
            attributes.underlineStyle = UnderlineStyle::none;
            attributes.strikethroughColor.reset();
        }
        if (look.hostPolicy) {
            attributes.font = *builder_.hostFont(context_);
            attributes.glyphPolicy = look.hostPolicy;
        }
        return std::make_shared<const SnapshotTextAttributes>(std::move(attributes));
    }

    static void recolor(SnapshotTextAttributes& attributes, const platform::Color& color) {
        attributes.foregroundColor = color;
        attributes.shapeColor = color;
        attributes.underlineColor = color;
        if (attributes.strikethroughColor) attributes.strikethroughColor = color;
    }

    /// False for a character that has no shape.
    bool addShape(char32_t character, int width) {
        const platform::Color& color = line_.segments.back().attributes->shapeColor;
        if (PowerlineRenderer::classify(character)) {
            line_.powerlineGlyphs.push_back({visualColumn_, width, character, color});
        } else if (character < 0x2580) {
            line_.boxDrawings.push_back({visualColumn_, width, character, color});
        } else {
            const auto rects = blockElementRects(character);
            if (rects.empty()) return false;
            line_.blockElements.push_back({visualColumn_, width, character, rects, color});
        }
        return true;
    }

    bool addPlaceholder(PackedCell cell, std::u32string_view text) {
        if (text[0] != KittyPlaceholderReader::placeholder) return false;
        const auto found = placeholders_.read(visualColumn_, text, arena_.attribute(cell));
        if (found) line_.kittyPlaceholders.push_back(*found);
        return found.has_value();
    }

    void append(std::u32string_view text) {
        for (const char32_t scalar : text)
            appendUtf16(line_.text, isUnicodeScalar(scalar) ? scalar : U'\uFFFD');
        line_.columns.resize(line_.text.size(), static_cast<std::int32_t>(visualColumn_));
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

    KittyPlaceholderReader placeholders_;
    std::int64_t visualColumn_ = 0;
    Look look_;
    bool wasAlone_ = false;
    std::shared_ptr<const SnapshotTextAttributes> base_; ///< of the last cell, without what lies over it
    bool isHidden_ = false;
};

void LineSegments::clear() {
    text.clear();
    columns.clear();
    segments.clear();
    kittyPlaceholders.clear();
    blockElements.clear();
    boxDrawings.clear();
    powerlineGlyphs.clear();
}

void SnapshotTextBuilder::buildLineSegments(const TerminalSnapshot::Row& row, std::int64_t absoluteRow,
                                            const SnapshotRenderContext& context, LineSegments& line) {
    line.clear();
    prepareCaches(row, context);
    LineBuilder(*this, row, absoluteRow, context, line).build();
}

void SnapshotTextBuilder::prepareCaches(const TerminalSnapshot::Row& row,
                                        const SnapshotRenderContext& context) {
    const std::size_t capacity =
        std::max<std::size_t>(4096, 2 * static_cast<std::size_t>(context.cols * context.rows));
    const bool isNewContext = contextIdentity_ != context.identity;
    if (!isNewContext && arena_ == row.line.arena() && attributeCount_ < capacity) return;
    byIdentifier_.clear();
    ofBlanks_.clear();
    attributeCount_ = 0;
    arena_ = row.line.arena();
    if (isNewContext) hostFont_.reset();
    contextIdentity_ = context.identity;
}

const SnapshotTextBuilder::Attributes&
SnapshotTextBuilder::baseAttributes(PackedCell cell, bool isLinkHighlighted,
                                    const SnapshotRenderContext& context) {
    const bool hasAttribute =
        cell.kind() == PackedCell::Kind::scalar || cell.kind() == PackedCell::Kind::cluster;
    const auto slot = [&]() -> Attributes& {
        if (!hasAttribute)
            return ofBlanks_[(cell.raw & PackedCell::textMask) << 1 | std::uint64_t{isLinkHighlighted}];
        const std::size_t index = std::size_t{cell.attribute()} * 2 + (isLinkHighlighted ? 1 : 0);
        if (index >= byIdentifier_.size())
            byIdentifier_.resize(std::max(index + 2, byIdentifier_.size() * 2));
        return byIdentifier_[index];
    };
    Attributes& known = slot();
    if (!known) {
        known = std::make_shared<const SnapshotTextAttributes>(
            cellAttributes(arena_->attribute(cell), isLinkHighlighted, context));
        ++attributeCount_;
    }
    return known;
}

const std::optional<platform::Font>& SnapshotTextBuilder::hostFont(const SnapshotRenderContext& context) {
    if (!hostFont_) hostFont_ = context.glyphFallbackProvider->fallbackFont(context.fonts.normal.size());
    return *hostFont_;
}

} // namespace cobaltine
