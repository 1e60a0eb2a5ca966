#pragma once

#include "engine/frames/FrameViewState.h"
#include "engine/frames/SnapshotSelectionResolver.h"
#include "engine/frames/SnapshotStyle.h"
#include "engine/model/BufferLine.h"
#include "engine/model/Color.h"
#include "platform/Color.h"

#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <vector>

namespace cobaltine {

/// Everything that a painter needs besides the rows. Constant, and safe to read on any thread.
struct SnapshotRenderContext {
    FrameFontSet fonts;
    platform::Size cellDimension;
    platform::Rect viewBounds;
    double renderingScale = 1;
    double imageScale = 1;
    bool fontSmoothing = true;
    bool antiAliasCustomBlockGlyphs = false;
    bool cursorHasFocus = true;

    platform::Color effectiveForegroundColor;
    platform::Color effectiveBackgroundColor; ///< also what a painter clears with
    platform::Color selectedTextBackgroundColor;
    platform::Color selectedTextForegroundColor;
    platform::Color caretColor;
    platform::Color caretTextColor;
    std::optional<platform::Color> linkColor;
    std::optional<platform::Color> linkUnderlineColor;
    std::vector<platform::Color> ansiColors;

    SnapshotSelectionResolver selection;
    SnapshotStyle style; ///< links, blinking text, the link key

    bool customBlockGlyphs = true;
    bool useBrightColors = true;
    bool collapseBrightColorsToBase = true;
    double minimumContrastRatio = 1;
    /// Present while cell backgrounds are as translucent as the view's.
    std::optional<double> translucentCellBackgroundAlpha;
    platform::Color selectionFillColor;
    std::vector<std::vector<ColumnRange>> searchMatchRows; ///< for each row of the view, by column
    std::int64_t searchMatchFirstRow = 0;                  ///< counted from the oldest line kept
    std::optional<platform::Color> searchMatchFillColor;
    std::optional<platform::Color> searchMatchForegroundColor;

    BidiHostPolicy bidiHostPolicy = BidiHostPolicy::respectTerminal;
    std::shared_ptr<const TerminalGlyphFallbackProvider> glyphFallbackProvider;
    GpuBufferingMode gpuBufferingMode = GpuBufferingMode::perRowPersistent;
    GpuTextBlending gpuTextBlending = GpuTextBlending::native;
    std::int64_t cols = 0;
    std::int64_t rows = 0;

    /// Equal for equal fonts, colours and rules for them, so that caches compare one number.
    std::uint64_t identity = 0;

    struct Grid {
        std::int64_t cols = 0;
        std::int64_t rows = 0;
        std::int64_t firstRow = 0; ///< of the view, counted from the oldest line kept
    };
    SnapshotRenderContext() = default;
    SnapshotRenderContext(const FrameViewState& viewState, const SnapshotStyle& style,
                          std::span<const Color> ansiColors, const Grid& grid,
                          const std::vector<std::vector<ColumnRange>>& searchMatchRows) {
        update(viewState, style, ansiColors, grid, searchMatchRows);
    }
    /// Takes over other inputs, in the memory that there is.
    void update(const FrameViewState& viewState, const SnapshotStyle& style,
                std::span<const Color> ansiColors, const Grid& grid,
                const std::vector<std::vector<ColumnRange>>& searchMatchRows);
};

} // namespace cobaltine
