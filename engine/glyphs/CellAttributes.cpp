/*
 * Works out the font and colours of a cell from its attribute, the render context and whether a
 * link is highlighted there. Inverse is settled first, while colours are still palette entries or
 * defaults; then both sides become platform colours. Dimming, the link colour and the minimum
 * contrast follow in that order, each on the result of the one before, and lines under and through
 * the text start from the final text colour.
 */
#include "engine/glyphs/CellAttributes.h"

#include "engine/glyphs/ColorMixing.h"
#include "engine/model/Color.h"

#include <algorithm>

namespace cobaltine {

namespace {

using CellColor = Attribute::Color;

enum class Side : std::uint8_t { foreground, background };

bool isChosen(CellColor color) {
    return color.kind() == CellColor::Kind::ansi256 || color.kind() == CellColor::Kind::trueColor;
}

/// A default colour turns into the other one, which then no longer is a default.
CellColor inverted(CellColor color) {
    return isChosen(color) ? color : CellColor::defaultInvertedColor;
}

/// Bright colours are shown as their base colours, and told by a bold face.
bool collapsesBrightColors(const SnapshotRenderContext& context) {
    return !context.useBrightColors && context.collapseBrightColorsToBase;
}

std::size_t paletteIndex(std::uint8_t index, bool isBold, const SnapshotRenderContext& context) {
    const bool isBase = index < 8;
    // Bold moves a base colour to its bright partner: with bright colours on, bold 1 is looked up
    // as 9.
    if (context.useBrightColors && isBase && isBold) return index + 8U;
    return !isBase && collapsesBrightColors(context) ? index - 8U : index;
}

platform::Color opaque(platform::Color color) {
    color.alpha = 1;
    return color;
}

platform::Color drawnColor(CellColor color, Side side, bool isBold, const SnapshotRenderContext& context) {
    const bool isForeground = side == Side::foreground;
    const platform::Color& own =
        isForeground ? context.effectiveForegroundColor : context.effectiveBackgroundColor;
    switch (color.kind()) {
    case CellColor::Kind::ansi256: {
        const std::size_t index = paletteIndex(color.index(), isBold, context);
        // A palette may hold fewer colours than an index can name; past its end the view's own
        // colour for that side stands in.
        return index < context.ansiColors.size() ? context.ansiColors[index] : own;
    }
    case CellColor::Kind::trueColor:
        return Color::fromRgb8(color.red(), color.green(), color.blue()).platformColor();
    case CellColor::Kind::defaultInvertedColor:
        // A view's background may be translucent, and letters drawn in it would be faint, so the
        // swapped colour is made solid.
        return opaque(isForeground ? context.effectiveBackgroundColor : context.effectiveForegroundColor);
    case CellColor::Kind::defaultColor: break;
    }
    return own;
}

} // namespace

SnapshotTextAttributes cellAttributes(const Attribute& attribute, bool isLinkHighlighted,
                                      const SnapshotRenderContext& context) {
    const CharacterStyles style = attribute.style;
    const bool isBold = style.contains(CharacterStyle::bold);
    CellColor foreground = attribute.fg;
    CellColor background = attribute.bg;
    if (style.contains(CharacterStyle::inverse)) {
        // Both lines read the attribute, not the locals, or the second would see the first one's
        // result. If both colours are defaults, text gets the view's background and the cell the
        // view's foreground.
        foreground = inverted(attribute.bg);
        background = inverted(attribute.fg);
    }
    // Looked at after the swap, so under inverse it is the cell's background colour that decides
    // on the bold face.
    const bool isBright = foreground.kind() == CellColor::Kind::ansi256 && foreground.index() > 7;
    const bool hasBoldFace = isBold || (isBright && collapsesBrightColors(context));

    platform::Color text = drawnColor(foreground, Side::foreground, isBold, context);
    // Bold brightens only what is drawn as text, so the background is looked up as not bold.
    platform::Color behind = drawnColor(background, Side::background, false, context);
    if (style.contains(CharacterStyle::dim)) text = averaged(text, behind);
    // Comes after dimming, so a link colour is shown at full strength even on dim text.
    if (isLinkHighlighted && context.linkColor) text = *context.linkColor;

    // Shapes keep the colour as it was before the contrast was raised. The background also counts
    // as explicit when inverse made it out of a default.
    SnapshotTextAttributes drawn{
        .font = context.fonts.face(hasBoldFace, style.contains(CharacterStyle::italic)),
        .foregroundColor = withMinimumContrast(text, context.minimumContrastRatio, behind),
        .backgroundColor = behind,
        .shapeColor = text,
        .hasExplicitBackground = background.kind() != CellColor::Kind::defaultColor,
        .underlineColor = {},
        .strikethroughColor = {},
        .selectionBackgroundColor = {},
    };
    // Only colours the text asked for fade; defaults and inverted defaults keep their alpha. The
    // contrast above was measured before this.
    if (context.translucentCellBackgroundAlpha && isChosen(background))
        drawn.backgroundColor.alpha = *context.translucentCellBackgroundAlpha;

    drawn.underlineColor = drawn.foregroundColor;
    if (isLinkHighlighted) {
        drawn.underlineStyle = UnderlineStyle::dashed;
        if (context.linkUnderlineColor) drawn.underlineColor = *context.linkUnderlineColor;
    } else if (style.contains(CharacterStyle::underline)) {
        // Text marked as underlined gets at least a single line, whatever style is stored with it.
        drawn.underlineStyle = std::max(attribute.underlineStyle, UnderlineStyle::single);
        if (attribute.underlineColor)
            drawn.underlineColor = drawnColor(*attribute.underlineColor, Side::foreground, false, context);
    }
    if (style.contains(CharacterStyle::crossedOut)) drawn.strikethroughColor = drawn.foregroundColor;
    return drawn;
}

} // namespace cobaltine
