#pragma once

#include "engine/frames/TerminalSnapshot.h"
#include "engine/glyphs/BlockElements.h"
#include "engine/glyphs/BoxDrawing.h"
#include "engine/glyphs/PowerlineRenderer.h"
#include "engine/glyphs/SnapshotTextAttributes.h"
#include "engine/graphics/KittyGraphicsRenderSnapshot.h"

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <unordered_map>
#include <vector>

namespace cobaltine {

/// Cells of one look and one width that stand side by side. Their text is shaped together.
struct ViewLineSegment {
    std::shared_ptr<const SnapshotTextAttributes> attributes;
    std::int64_t column = 0; ///< of the first cell, as shown
    std::int64_t endColumn = 0;
    int columnWidth = 1;
    std::uint32_t begin = 0; ///< of its text, in UTF-16 units
    std::uint32_t end = 0;
};

/// A row as painters need it: text, and what is drawn as a shape instead. Every cell has its text, also one
/// that is a shape, a piece of an image or hidden: it is a space then.
struct LineSegments {
    std::u16string text;
    std::vector<std::int32_t> columns; ///< for each UTF-16 unit, where its cell begins
    std::vector<ViewLineSegment> segments;

    std::vector<KittyPlaceholderCell> kittyPlaceholders;
    std::vector<BlockElementRenderItem> blockElements;
    std::vector<BoxDrawingRenderItem> boxDrawings;
    std::vector<PowerlineRenderItem> powerlineGlyphs;

    /// Keeps the memory for another row.
    void clear();
};

/// Turns rows of a snapshot into text and shapes. For one thread; it remembers only how cells look.
class SnapshotTextBuilder {
  public:
    /// The row counts from the oldest line kept.
    void buildLineSegments(const TerminalSnapshot::Row& row, std::int64_t absoluteRow,
                           const SnapshotRenderContext& context, LineSegments& line);

    /// What is drawn of a cell, however many marks a program piles up on it. The longest emoji have fewer.
    static constexpr std::size_t drawnScalars = 16;

  private:
    friend class LineBuilder;
    using Attributes = std::shared_ptr<const SnapshotTextAttributes>;

    void prepareCaches(const TerminalSnapshot::Row& row, const SnapshotRenderContext& context);
    const Attributes& baseAttributes(PackedCell cell, bool isLinkHighlighted,
                                     const SnapshotRenderContext& context);
    const std::optional<platform::Font>& hostFont(const SnapshotRenderContext& context);

    std::vector<Attributes> byIdentifier_; ///< for each attribute of the arena, without and with a link
    std::unordered_map<std::uint64_t, Attributes> ofBlanks_;
    std::size_t attributeCount_ = 0;
    std::shared_ptr<CellArena> arena_; ///< whose numbers these are
    std::optional<std::uint64_t> contextIdentity_;
    /// What the host's provider answered; none before it was asked.
    std::optional<std::optional<platform::Font>> hostFont_;
};

} // namespace cobaltine
