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

/// Which rows a host wants: those that changed, or all.
enum class RenderSnapshotScope { dirty, full };

enum class RenderSnapshotDirtyKind { clean, partial, full };

/// Both ends included.
struct RenderSnapshotRange {
    std::int64_t startY = 0;
    std::int64_t endY = 0;
    bool operator==(const RenderSnapshotRange&) const = default;
};

struct RenderSnapshotCursor {
    std::int64_t x = 0;
    std::int64_t y = 0;
    bool hidden = false;
    CursorStyle style = CursorStyle::blinkBlock;
    bool blink = false;
    bool operator==(const RenderSnapshotCursor&) const = default;
};

struct RenderSnapshotCell {
    std::string text;
    std::uint8_t width = 1;
    WidthState widthState = WidthState::narrow;
    Attribute attribute;
    bool isProtected = false;
    std::optional<SemanticContent> semanticContent;
    std::optional<std::uint16_t> payloadID;
    bool operator==(const RenderSnapshotCell&) const = default;
};

struct RenderSnapshotRow {
    std::int64_t y = 0; ///< on the screen
    bool isWrapped = false;
    bool wrapsToNext = false;
    RenderLineMode renderMode = RenderLineMode::single;
    std::vector<RenderSnapshotCell> cells;
    bool operator==(const RenderSnapshotRow&) const = default;
};

/// All that a host needs to draw a terminal by itself, as plain values.
struct TerminalRenderSnapshot {
    std::int64_t cols = 0;
    std::int64_t rows = 0;
    bool isAlternateScreen = false;
    RenderSnapshotDirtyKind dirtyKind = RenderSnapshotDirtyKind::clean;
    std::optional<RenderSnapshotRange> dirtyRange;       ///< screen rows
    std::optional<RenderSnapshotRange> scrollDirtyRange; ///< ring rows
    Color foregroundColor;
    Color backgroundColor;
    std::optional<Color> cursorColor;
    std::vector<Color> palette;
    bool reverseVideo = false;
    bool synchronizedOutputActive = false;
    RenderSnapshotCursor cursor;
    std::vector<RenderSnapshotRow> lines;
    bool operator==(const TerminalRenderSnapshot&) const = default;
};

} // namespace cobaltine
