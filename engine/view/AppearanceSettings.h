#pragma once

#include "engine/frames/FrameAppearance.h"
#include "engine/frames/FrameViewState.h"

#include <memory>
#include <optional>

namespace cobaltine {

/// How a view paints text, apart from its fonts and the colours that programs may replace.
struct AppearanceSettings {
    bool translucentCellBackgrounds = false; ///< cells let as much through as the ground
    bool useBrightColors = true;             ///< for bold text
    bool collapseBrightColorsToBase = true;  ///< only without the former
    double minimumContrastRatio = 1;         ///< between text and what is behind it
    BidiHostPolicy bidiHostPolicy = BidiHostPolicy::respectTerminal;
    bool customBlockGlyphs = true; ///< box lines and blocks are drawn, not taken from a font
    bool antiAliasCustomBlockGlyphs = false;
    std::shared_ptr<const TerminalGlyphFallbackProvider> glyphFallbackProvider;

    platform::Color selectedTextBackgroundColor = FrameAppearance().selectedTextBackgroundColor;
    platform::Color selectedTextForegroundColor = FrameAppearance().selectedTextForegroundColor;
    bool highlightsAllSearchMatches = false;
    std::optional<platform::Color> searchMatchBackgroundColor = FrameAppearance().searchMatchBackgroundColor;
    std::optional<platform::Color> searchMatchForegroundColor = FrameAppearance().searchMatchForegroundColor;
    std::optional<platform::Color> linkColor;
    std::optional<platform::Color> linkUnderlineColor;

    bool operator==(const AppearanceSettings&) const = default;

    /// Puts them into what a frame is drawn with.
    void fill(FrameViewState& view) const;
};

} // namespace cobaltine
