#pragma once

#include "engine/frames/TerminalSnapshot.h"
#include "engine/glyphs/BlockElements.h"
#include "engine/glyphs/BoxDrawing.h"
#include "engine/glyphs/PowerlineRenderer.h"
#include "engine/glyphs/TerminalGlyphFallbackProvider.h"
#include "engine/graphics/KittyGraphicsRenderSnapshot.h"
#include "platform/canvas/PixelBlend.h"

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

namespace cobaltine {

/// How cells are drawn, in colours that are ready to be laid over pixels. What has none isn't drawn.
struct SegmentLook {
    platform::Font font;
    platform::Ink text = {};
    platform::Ink background = {}; ///< or what a selection or a match fills the cells with
    platform::Ink underline = {};
    platform::Ink strikethrough = {};
    UnderlineStyle underlineStyle = UnderlineStyle::none;
};

/// Cells of one look and one width that stand side by side. Their text is shaped together.
struct ViewLineSegment {
    SegmentLook look;
    std::int32_t column = 0; ///< of the first cell, as shown
    std::int32_t endColumn = 0;
    std::int32_t columnWidth = 1;
    std::uint32_t begin = 0; ///< of its text, in UTF-16 units
    std::uint32_t end = 0;
    std::optional<std::uint32_t> policy = {}; ///< for glyphs of the host's own font: its place in `policies`
};

/// A row as painters need it: text, and what is drawn as a shape instead. Every cell has its text, also one
/// that is a shape, a piece of an image or hidden: it is a space then.
struct LineSegments {
    std::u16string text;
    std::vector<std::int32_t> columns; ///< for each UTF-16 unit, where its cell begins
    std::vector<ViewLineSegment> segments;
    std::vector<TerminalGlyphPlacementPolicy> policies;

    std::vector<KittyPlaceholderCell> kittyPlaceholders;
    std::vector<BlockElementRenderItem> blockElements;
    std::vector<BoxDrawingRenderItem> boxDrawings;
    std::vector<PowerlineRenderItem> powerlineGlyphs;

    /// Keeps the memory for another row.
    void clear();
};

/// Turns rows of a snapshot into text and shapes. For one thread.
class SnapshotTextBuilder {
  public:
    /// The row counts from the oldest line kept.
    void buildLineSegments(const TerminalSnapshot::Row& row, std::int64_t absoluteRow,
                           const SnapshotRenderContext& context, LineSegments& line);

    /// What is drawn of a cell, however many marks a program piles up on it. The longest emoji have fewer.
    static constexpr std::size_t drawnScalars = 16;

  private:
    friend class LineBuilder;

    /// The font that a host offers for what the view's fonts lack.
    const std::optional<platform::Font>& hostFont(const SnapshotRenderContext& context);

    std::uint64_t askedIn_ = 0;                             ///< the context for which the host answered
    std::optional<std::optional<platform::Font>> hostFont_; ///< none before it was asked
};

} // namespace cobaltine
