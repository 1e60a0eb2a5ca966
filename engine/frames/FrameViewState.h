#pragma once

#include "engine/frames/BidiPresentationState.h"
#include "engine/frames/CellSize.h"
#include "engine/frames/FrameAppearance.h"
#include "engine/frames/FrameFontSet.h"
#include "engine/frames/GpuSettings.h"
#include "engine/frames/LinkHighlightMode.h"
#include "engine/glyphs/TerminalGlyphFallbackProvider.h"
#include "engine/reports/LinkLookup.h"
#include "platform/Geometry.h"

#include <cstdint>
#include <memory>
#include <optional>
#include <vector>

namespace cobaltine {

/// All that a frame needs to know of its view, captured on the main thread and read on any.
///
/// A default one has the settings of a new view, white text on black, and no size yet: `fitGrid` gives it
/// one.
struct FrameViewState {
    std::optional<std::vector<LinkMatch::RowRange>> linkHighlightRange;
    LinkHighlightMode linkHighlightMode = LinkHighlightMode::hoverWithModifier;
    bool commandActive = false; ///< the link key is held
    bool textBlinkVisible = true;
    bool notifyUpdateChanges = false; ///< the owner wants to hear which rows changed
    bool highlightsAllSearchMatches = false;

    FrameFontSet fonts;
    platform::Size cellDimension = cellSize(fonts.normal, 1, 1); ///< in points
    platform::Rect viewBounds;                                   ///< in points, the origin at the bottom left
    double viewFrameHeight = 0;
    double renderingScale = 1; ///< a host may give the GPU another one than the screen has
    std::int64_t cellPixelWidth = 1;
    std::int64_t cellPixelHeight = 1;
    double imageScale = 1; ///< device pixels in a point

    bool fontSmoothing = true;
    bool antiAliasCustomBlockGlyphs = false;
    bool cursorHasFocus = true;
    FrameAppearance appearance;
    bool customBlockGlyphs =
        true; ///< box lines, blocks and powerline shapes are drawn, not taken from a font
    bool useBrightColors = true;
    bool collapseBrightColorsToBase = true;
    double minimumContrastRatio = 1;
    bool translucentCellBackgrounds = false;
    BidiHostPolicy bidiHostPolicy = BidiHostPolicy::respectTerminal;
    std::shared_ptr<const TerminalGlyphFallbackProvider> glyphFallbackProvider;
    GpuBufferingMode gpuBufferingMode = GpuBufferingMode::perRowPersistent;
    GpuTextBlending gpuTextBlending = GpuTextBlending::native;

    /// Cell and view sizes for a view that shows exactly this grid at this scale, in the state's fonts.
    void fitGrid(std::int64_t cols, std::int64_t rows, double scale);
};

} // namespace cobaltine
