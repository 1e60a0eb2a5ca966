#pragma once

#include "engine/model/Attribute.h"
#include "engine/model/Color.h"
#include "engine/model/PackedCell.h"
#include "engine/model/RenderLineMode.h"
#include "engine/reports/SemanticMark.h"
#include "engine/terminal/CursorStyle.h"

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

namespace cobaltine {

/// Which rows a host wants: those that changed since the update range was last cleared, or all.
enum class RenderSnapshotScope { dirty, full };

enum class RenderSnapshotDirtyKind : std::uint32_t { clean, partial, full };

/// Rows, both ends included.
struct RenderSnapshotRange {
    std::int64_t startY = 0;
    std::int64_t endY = 0;
    bool operator==(const RenderSnapshotRange&) const = default;
};

struct RenderSnapshotCursor {
    std::int64_t x = 0; ///< may be the column after the last one
    std::int64_t y = 0;
    bool hidden = false;
    CursorStyle style = CursorStyle::blinkBlock;
    bool blink = false;
    bool operator==(const RenderSnapshotCursor&) const = default;
};

struct RenderSnapshotCell {
    std::string text; ///< empty for a blank and for the second half of a wide character
    int width = 1;
    WidthState widthState = WidthState::narrow;
    Attribute attribute;
    bool isProtected = false;
    SemanticContent semanticContent = SemanticContent::none;
    std::optional<std::uint16_t> payloadID;
    bool operator==(const RenderSnapshotCell&) const = default;
};

struct RenderSnapshotRow {
    std::int64_t y = 0;
    bool isWrapped = false; ///< goes on with the row above
    bool wrapsToNext = false;
    RenderLineMode renderMode = RenderLineMode::single;
    std::vector<RenderSnapshotCell> cells;
};

/// What a terminal shows, in plain values, for hosts that draw it themselves.
struct TerminalRenderSnapshot {
    std::int64_t cols = 0;
    std::int64_t rows = 0;
    bool isAlternateScreen = false;
    RenderSnapshotDirtyKind dirtyKind = RenderSnapshotDirtyKind::clean;
    std::optional<RenderSnapshotRange> dirtyRange;       ///< rows of the screen
    std::optional<RenderSnapshotRange> scrollDirtyRange; ///< rows of the buffer
    Color foregroundColor;
    Color backgroundColor;
    std::optional<Color> cursorColor;
    std::vector<Color> palette;
    bool reverseVideo = false;
    bool synchronizedOutputActive = false;
    RenderSnapshotCursor cursor;
    std::vector<RenderSnapshotRow> lines; ///< those of the dirty range
};

} // namespace cobaltine
