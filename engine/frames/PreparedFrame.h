#pragma once

#include "engine/frames/SnapshotStyle.h"
#include "engine/frames/TerminalSnapshot.h"
#include "platform/Geometry.h"

#include <cstdint>
#include <optional>
#include <vector>

namespace cobaltine {

/// Rows of the screen, both ends included.
struct FrameChangedRange {
    std::int64_t start = 0;
    std::int64_t end = 0;

    bool operator==(const FrameChangedRange&) const = default;
};

struct FrameTerminalSize {
    std::int64_t cols = 0;
    std::int64_t rows = 0;

    bool operator==(const FrameTerminalSize&) const = default;
};

struct ScrollerState {
    bool isEnabled = false;
    double doubleValue = 0; ///< 0 at the oldest line, 1 at the live screen
    double knobProportion = 0;

    bool operator==(const ScrollerState&) const = default;
};

/// What a view does on the main thread after a frame.
struct MainFrameEffects {
    std::optional<FrameChangedRange> rangeChanged; ///< to be told to the owner
    bool notifyAccessibility = false;
    double scrollPosition = 0;           ///< from 0 to 1
    std::vector<std::int64_t> blinkRows; ///< rows with blinking text, counted from the oldest line kept
    std::optional<FrameTerminalSize> resizedTo;
    std::optional<double> searchRetryDelay; ///< in seconds, until matches are looked for again
    std::optional<ScrollerState> scroller;
    SnapshotSelectionState selection;
};

struct PreparedFrame {
    MainFrameEffects mainEffects;
    /// What has to be painted anew, in points of the view. It is told once: who can't paint it now keeps it.
    std::optional<platform::Rect> region;
    bool needsGpuDisplay = false; ///< the GPU draws this frame
    std::optional<SnapshotCursor> cursor;
    std::int64_t cursorRowCount = 0;
};

} // namespace cobaltine
