/*
 * Checks how cellAttributes() turns a cell's attribute, a link flag and a render context into the
 * font, colours and underline to draw with, and how composited() lays one colour over another. The
 * cell tests start from makeContext(), change the settings they are about and compare the result
 * with red(n), which equals palette colour n in that context. An expected value therefore tells
 * which palette entry was picked. The first cell test runs a table of cases; the later ones look
 * at contrast, translucent backgrounds and links.
 */
#include "engine/glyphs/CellAttributes.h"

#include "engine/glyphs/ColorMixing.h"

#include <gtest/gtest.h>

#include <functional>

namespace cobaltine {

namespace {

using enum CharacterStyle;
constexpr auto palette = [](std::uint8_t index) { return Attribute::Color::ansi256(index); };

/// White on black; each palette colour is as red as its number.
SnapshotRenderContext makeContext() {
    SnapshotRenderContext context;
    context.effectiveForegroundColor = {1, 1, 1, 1};
    context.effectiveBackgroundColor = {0, 0, 0, 1};
    // Only the entries 0 to 249 exist, so palette(255) is a colour that the context cannot look
    // up.
    for (int i = 0; i < 250; ++i) context.ansiColors.push_back({i / 255.0, 0, 0, 1});
    return context;
}
platform::Color red(int index) {
    return {index / 255.0, 0, 0, 1};
}
constexpr platform::Color white{1, 1, 1, 1};
constexpr platform::Color black{0, 0, 0, 1};

TEST(CellAttributes, TurnsColorsOfCellsIntoThoseOfTheView) {
    const auto asIs = [](SnapshotRenderContext&) {};
    const auto noBright = [](SnapshotRenderContext& context) { context.useBrightColors = false; };
    const auto noCollapse = [](SnapshotRenderContext& context) {
        // Both flags have to go off: with only useBrightColors off, colour 12 is still folded onto
        // 4.
        context.useBrightColors = context.collapseBrightColorsToBase = false;
    };
    struct Case {
        const char* name;
        Attribute attribute;
        std::function<void(SnapshotRenderContext&)> settings;
        platform::Color text;
        platform::Color background;
        bool hasExplicitBackground;
        bool isBold;
    };
    // Inverse swaps the colours with the defaults taking part, and the background then counts as
    // explicit. Bold raises only the text by 8, so 1 becomes 9 while a background of 1 stays.
    // Without bright colours the step goes down and the font turns bold instead: 12 becomes 4, and
    // 200 becomes 192. A background beyond the palette gets the default colour but still counts as
    // explicit. Dim brings 100 to 50 on black.
    const Case cases[] = {
        {"defaults", {}, asIs, white, black, false, false},
        {"inverse defaults", {.style = inverse}, asIs, black, white, true, false},
        {"inverse colours",
         {.fg = palette(1), .bg = palette(2), .style = inverse},
         asIs,
         red(2),
         red(1),
         true,
         false},
        {"inverse with one default", {.fg = palette(1), .style = inverse}, asIs, black, red(1), true, false},
        {"a true colour", {.fg = Attribute::Color::trueColor(51, 0, 0)}, asIs, red(51), black, false, false},
        {"beyond the palette", {.fg = palette(255), .bg = palette(255)}, asIs, white, black, true, false},
        {"bold is bright",
         {.fg = palette(1), .bg = palette(1), .style = bold},
         asIs,
         red(9),
         red(1),
         true,
         true},
        {"bright stays", {.fg = palette(9)}, asIs, red(9), black, false, false},
        {"bright as bold", {.fg = palette(12)}, noBright, red(4), black, false, true},
        {"cube colours, too", {.fg = palette(200)}, noBright, red(192), black, false, true},
        {"bold without bright", {.fg = palette(1), .style = bold}, noBright, red(1), black, false, true},
        {"neither", {.fg = palette(12)}, noCollapse, red(12), black, false, false},
        {"dim", {.fg = palette(100), .style = dim}, asIs, red(50), black, false, false},
    };
    for (const Case& expected : cases) {
        SnapshotRenderContext context = makeContext();
        // The odd size makes the bold font differ from the normal one even where both would be the
        // same face; otherwise the comparison with isBold could not tell them apart.
        context.fonts.bold = context.fonts.normal.withSize(99); // whatever fonts this machine has
        expected.settings(context);
        const SnapshotTextAttributes drawn = cellAttributes(expected.attribute, false, context);
        EXPECT_TRUE(drawn.foregroundColor == expected.text && drawn.shapeColor == expected.text)
            << expected.name;
        EXPECT_TRUE(drawn.backgroundColor == expected.background) << expected.name;
        EXPECT_EQ(drawn.hasExplicitBackground, expected.hasExplicitBackground) << expected.name;
        EXPECT_EQ(drawn.font == context.fonts.bold, expected.isBold) << expected.name;
    }
}

TEST(CellAttributes, KeepsShapesInTheirColorWhenTextNeedsContrast) {
    SnapshotRenderContext context = makeContext();
    // Dark red on black is far below a ratio of 7, so the text colour has to be lifted. Shapes
    // keep red(40), while the strikethrough goes with the text.
    context.minimumContrastRatio = 7;
    const SnapshotTextAttributes drawn =
        cellAttributes({.fg = palette(40), .style = crossedOut}, false, context);
    EXPECT_EQ(drawn.shapeColor, red(40));
    EXPECT_EQ(drawn.foregroundColor, withMinimumContrast(red(40), 7, black));
    EXPECT_NE(drawn.foregroundColor, red(40));
    EXPECT_EQ(drawn.strikethroughColor, drawn.foregroundColor);
}

TEST(CellAttributes, LetsOnlyChosenBackgroundsShine) {
    SnapshotRenderContext context = makeContext();
    // The default background is half clear here. A background the program chose takes the
    // translucent alpha, but one that comes from inverse stays opaque, and so does the black text
    // that inverse makes of the clear background.
    context.effectiveBackgroundColor.alpha = 0.5;
    context.translucentCellBackgroundAlpha = 0.5;
    EXPECT_EQ(cellAttributes({.bg = palette(9)}, false, context).backgroundColor.alpha, 0.5);
    EXPECT_EQ(cellAttributes({.style = inverse}, false, context).backgroundColor.alpha, 1);
    EXPECT_EQ(cellAttributes({.style = inverse}, false, context).foregroundColor, black);
}

TEST(CellAttributes, UnderlinesLinksInTheirOwnWay) {
    SnapshotRenderContext context = makeContext();
    const Attribute dotted{
        .style = underline, .underlineStyle = UnderlineStyle::dotted, .underlineColor = palette(3)};
    EXPECT_EQ(cellAttributes(dotted, false, context).underlineStyle, UnderlineStyle::dotted);
    EXPECT_EQ(cellAttributes(dotted, false, context).underlineColor, red(3));
    EXPECT_EQ(cellAttributes({.style = underline}, false, context).underlineStyle, UnderlineStyle::single);
    EXPECT_EQ(cellAttributes(dotted, true, context).underlineStyle, UnderlineStyle::dashed);
    // A link drops the cell's own underline colour 3 along with its dotted style; without link
    // colours in the context the line takes the text colour.
    EXPECT_EQ(cellAttributes(dotted, true, context).underlineColor, white);
    context.linkColor = red(7);
    context.linkUnderlineColor = red(8);
    EXPECT_EQ(cellAttributes(dotted, true, context).foregroundColor, red(7));
    EXPECT_EQ(cellAttributes(dotted, true, context).underlineColor, red(8));
}

TEST(ColorMixing, LaysOneColorOverAnother) {
    const platform::Color blue{0, 0, 1, 1};
    EXPECT_EQ(composited(white, blue), white);
    // Half of red and the remaining half of blue give 0.5 each, and the opaque ground keeps the
    // alpha at 1.
    EXPECT_EQ(composited({1, 0, 0, 0.5}, blue), (platform::Color{0.5, 0, 0.5, 1}));
    // Two clear colours leave no alpha to weigh them by; the upper one is expected back unchanged.
    EXPECT_EQ(composited({1, 0, 0, 0}, {0, 0, 1, 0}), (platform::Color{1, 0, 0, 0}));
}

} // namespace

} // namespace cobaltine
