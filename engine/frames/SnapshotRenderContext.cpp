#include "engine/frames/SnapshotRenderContext.h"

#include "engine/glyphs/ColorMixing.h"

#include <bit>

namespace cobaltine {

namespace {

class IdentityHash {
  public:
    void add(std::uint64_t value) {
        state_ = (std::rotl(state_, 23) ^ value) * 0x9E3779B97F4A7C15;
        state_ ^= state_ >> 32;
    }
    void add(double value) { add(std::bit_cast<std::uint64_t>(value == 0 ? 0.0 : value)); }
    void add(bool value) { add(std::uint64_t{value}); }
    void add(const platform::Font& font) { add(std::uint64_t{font.id()}); }
    void add(const platform::Color& color) {
        add(color.red);
        add(color.green);
        add(color.blue);
        add(color.alpha);
    }
    void add(const Color& color) {
        add(std::uint64_t{color.red} << 32 | std::uint64_t{color.green} << 16 | color.blue);
    }
    template <typename Value>
    void add(const std::optional<Value>& value) {
        add(value.has_value());
        if (value) add(*value);
    }

    std::uint64_t value() const { return state_; }

  private:
    std::uint64_t state_ = 0;
};

std::uint64_t identityOf(const SnapshotRenderContext& context, std::span<const Color> ansiColors) {
    IdentityHash hash;
    const FrameFontSet& fonts = context.fonts;
    for (const platform::Font& font : {fonts.normal, fonts.bold, fonts.italic, fonts.boldItalic})
        hash.add(font);
    hash.add(fonts.cascadeSignature);
    hash.add(context.glyphFallbackProvider ? context.glyphFallbackProvider->cacheIdentity() : 0);
    hash.add(context.effectiveForegroundColor);
    hash.add(context.effectiveBackgroundColor);
    hash.add(context.selectedTextBackgroundColor);
    hash.add(context.selectedTextForegroundColor);
    hash.add(context.caretColor);
    hash.add(context.caretTextColor);
    hash.add(context.linkColor);
    hash.add(context.linkUnderlineColor);
    hash.add(context.searchMatchFillColor);
    hash.add(context.searchMatchForegroundColor);
    for (const Color& color : ansiColors) hash.add(color);
    hash.add(context.useBrightColors);
    hash.add(context.collapseBrightColorsToBase);
    hash.add(context.minimumContrastRatio);
    hash.add(context.translucentCellBackgroundAlpha);
    return hash.value();
}

} // namespace

void SnapshotRenderContext::update(const FrameViewState& viewState, const SnapshotStyle& newStyle,
                                   std::span<const Color> palette, const Grid& grid,
                                   const std::vector<std::vector<ColumnRange>>& matchRows) {
    fonts = viewState.fonts;
    cellDimension = viewState.cellDimension;
    viewBounds = viewState.viewBounds;
    renderingScale = viewState.renderingScale;
    imageScale = viewState.imageScale;
    fontSmoothing = viewState.fontSmoothing;
    antiAliasCustomBlockGlyphs = viewState.antiAliasCustomBlockGlyphs;
    cursorHasFocus = viewState.cursorHasFocus;

    const FrameAppearance& appearance = viewState.appearance;
    effectiveForegroundColor = appearance.effectiveForegroundColor;
    effectiveBackgroundColor = appearance.effectiveBackgroundColor;
    selectedTextBackgroundColor = appearance.selectedTextBackgroundColor;
    selectedTextForegroundColor = appearance.selectedTextForegroundColor;
    caretColor = appearance.caretColor;
    caretTextColor = appearance.caretTextColor;
    linkColor = appearance.linkColor;
    linkUnderlineColor = appearance.linkUnderlineColor;
    ansiColors.clear();
    for (const Color& color : palette) ansiColors.push_back(color.platformColor());

    selection = {.selection = newStyle.selection, .cols = grid.cols};
    style = newStyle;

    customBlockGlyphs = viewState.customBlockGlyphs;
    useBrightColors = viewState.useBrightColors;
    collapseBrightColorsToBase = viewState.collapseBrightColorsToBase;
    minimumContrastRatio = viewState.minimumContrastRatio;

    const bool isTranslucent = viewState.translucentCellBackgrounds && effectiveBackgroundColor.alpha < 1;
    const auto filled = [&](const platform::Color& color) {
        return isTranslucent ? composited(color, effectiveBackgroundColor) : color;
    };
    translucentCellBackgroundAlpha =
        isTranslucent ? std::optional(effectiveBackgroundColor.alpha) : std::nullopt;
    selectionFillColor = filled(selectedTextBackgroundColor);
    searchMatchFillColor = appearance.searchMatchBackgroundColor.transform(filled);
    searchMatchForegroundColor = appearance.searchMatchForegroundColor;
    searchMatchFirstRow = grid.firstRow;
    if (searchMatchFillColor)
        searchMatchRows = matchRows;
    else
        searchMatchRows.clear();

    bidiHostPolicy = viewState.bidiHostPolicy;
    glyphFallbackProvider = viewState.glyphFallbackProvider;
    gpuBufferingMode = viewState.gpuBufferingMode;
    gpuTextBlending = viewState.gpuTextBlending;
    cols = grid.cols;
    rows = grid.rows;
    identity = identityOf(*this, palette);
}

} // namespace cobaltine
