/*
 * Checks how GlyphSlots scales and shifts glyphs so that they fit the cells given to them: wide
 * characters, glyphs of fallback fonts, wide signs of the view's own font and glyphs with a
 * placement policy from the host. The methods return a GlyphSlotFit, and a default one means that
 * the glyph stays as it is. fittedInk() applies a fit to the real ink box of a glyph, so that most
 * tests can look at where the ink ends up instead of at the factors.
 */
#include "engine/glyphs/GlyphSlotFit.h"

#include <gtest/gtest.h>

namespace cobaltine {

namespace {

using platform::Font;
using Policy = TerminalGlyphPlacementPolicy;

platform::Font monospaced() {
    return Font::named("DejaVu Sans Mono", 13).value();
}
platform::GlyphId letter(const Font& font, char32_t character) {
    return font.glyph(character).value();
}

/// Where the glyph's ink lies once it is fitted, from the lower left corner of its cell.
platform::Rect fittedInk(const GlyphSlots& slots, const Font& font, platform::GlyphId glyph,
                         const GlyphSlotFit& fit) {
    const platform::Rect ink = font.inkBox(glyph);
    // Scaling is done from the glyph's origin on the baseline and the shift comes after it, so dx
    // and dy are not scaled themselves.
    return {.x = fit.dx + ink.x * fit.scaleX,
            .y = slots.baselineOffset() + fit.dy + ink.y * fit.scaleY,
            .width = ink.width * fit.scaleX,
            .height = ink.height * fit.scaleY};
}

TEST(GlyphSlots, CentresWideGlyphsAndShrinksThoseThatLeaveTheirCells) {
    const FrameFontSet fonts{.normal = monospaced()};
    const GlyphSlots slots(fonts, {8, 16}, 1);
    const Font normal = fonts.normal;
    const GlyphSlotFit small = slots.wideGlyphFit(GlyphExtent::of(normal, letter(normal, U'a')), 2);
    // A letter that fits is centred by its advance and not scaled: in two cells of 8 an advance of
    // 7.8 would give a shift of 4.1.
    EXPECT_EQ(small, (GlyphSlotFit{.dx = (16 - normal.advance(letter(normal, U'a'))) / 2}));

    const Font large = normal.withSize(40);
    const platform::GlyphId glyph = letter(large, U'W');
    const platform::Rect ink =
        fittedInk(slots, large, glyph, slots.wideGlyphFit(GlyphExtent::of(large, glyph), 2));
    EXPECT_GE(ink.x, 0);
    EXPECT_LE(ink.maxX(), 16.001);
    // The gap below the ink equals the gap above it, so the glyph is centred in height as well.
    EXPECT_NEAR(ink.y, 16 - ink.maxY(), 0.001);
}

TEST(GlyphSlots, CountsNoBlankToTheInkOfASignBesideIt) {
    const GlyphSlots slots({.normal = monospaced()}, {8, 16}, 1);
    GlyphExtent extent{.advance = 8};
    // The sign's ink is 12 wide and set at 8. Counted from the empty box of the blank at 0 it
    // would reach 20 and be shrunk to 16; by itself it fits, and the two advances of 8 already
    // fill both cells.
    extent.append({.advance = 8, .ink = {.width = 12, .height = 8}}, 8);
    EXPECT_EQ(slots.wideGlyphFit(extent, 2), GlyphSlotFit{});
}

TEST(GlyphSlots, ShrinksAGlyphOfAnotherFontToOneCell) {
    const FrameFontSet fonts{.normal = monospaced()};
    const GlyphSlots slots(fonts, {8, 16}, 1);
    const Font other = Font::named("DejaVu Sans", 13).value();
    const GlyphSlotFit wide = slots.fallbackGlyphFit(other.advance(letter(other, U'W')));
    // The advance is brought to exactly one cell, while the narrow i below is left alone rather
    // than widened.
    EXPECT_DOUBLE_EQ(wide.scaleX * other.advance(letter(other, U'W')), 8);
    EXPECT_EQ(slots.fallbackGlyphFit(other.advance(letter(other, U'i'))), GlyphSlotFit{});
}

/// Noto Sans Mono has arrows and triangles as wide as two letters.
TEST(GlyphSlots, KeepsWideSignsOfTheViewsFontInTheirCell) {
    const Font font = Font::named("Noto Sans Mono", 13).value();
    const GlyphSlots slots({.normal = font}, {8, 18}, 1);
    for (const char32_t sign : U"⇒▶◇") {
        // The loop also visits the zero that ends the string literal, which is no sign.
        if (sign == 0) continue;
        const platform::GlyphId glyph = letter(font, sign);
        EXPECT_FALSE(slots.isOwnLetter(font.advance(glyph)));
        const platform::Rect ink =
            fittedInk(slots, font, glyph, slots.ownSignFit(GlyphExtent::of(font, glyph)));
        EXPECT_GE(ink.x, -0.1);
        EXPECT_LE(ink.maxX(), 8.1);
    }
    EXPECT_TRUE(slots.isOwnLetter(font.advance(letter(font, U'W'))));
}

struct PolicyCase {
    Policy policy;
    int columns;
    platform::Rect room; ///< that the ink is fitted into
    // False means only that the width is not compared with the room, as when the height sets the
    // limit.
    bool fillsWidth;
    bool fillsHeight;
};

TEST(GlyphSlots, FollowsTheHostsPolicy) {
    using enum Policy::Placement;
    const FrameFontSet fonts{.normal = monospaced()};
    const GlyphSlots slots(fonts, {8, 16}, 1);
    const Font font = fonts.normal.withSize(100);
    const platform::GlyphId glyph = letter(font, U'W');
    // Cover keeps the proportions of the W: its width is the limit in a room of 8 by 16, its
    // height in one of 16 by 16. Stretch fills both. Padding is a share of the room: 0.25 of 8
    // moves the left edge to 2 and leaves 6, and 0.5 of 16 at the bottom leaves 8. Two halves
    // would leave no width at all, so a strip of 1 around the middle remains.
    const PolicyCase cases[] = {
        {{.placement = cover}, 1, {0, 0, 8, 16}, true, false},
        {{.placement = cover}, 2, {0, 0, 16, 16}, false, true},
        {{.placement = stretch}, 1, {0, 0, 8, 16}, true, true},
        {{.placement = icon, .maximumCellWidth = 1}, 2, {0, 0, 8, 16}, true, false},
        {{.placement = stretch, .padding = {.left = 0.25, .bottom = 0.5}}, 1, {2, 8, 6, 8}, true, true},
        {{.placement = stretch, .padding = {.left = 0.5, .right = 0.5}}, 1, {4, 0, 1, 16}, true, true},
    };
    for (const auto& [policy, columns, room, fillsWidth, fillsHeight] : cases) {
        const platform::Rect ink =
            fittedInk(slots, font, glyph, slots.policyGlyphFit(font, glyph, columns, policy));
        EXPECT_NEAR(ink.x + ink.width / 2, room.x + room.width / 2, 1e-6);
        EXPECT_NEAR(ink.y + ink.height / 2, room.y + room.height / 2, 1e-6);
        if (fillsWidth) EXPECT_NEAR(ink.width, room.width, 1e-6);
        if (fillsHeight) EXPECT_NEAR(ink.height, room.height, 1e-6);
        // Checked in every case, since a glyph limited by its width must still not be higher than
        // the room.
        EXPECT_LE(ink.height, room.height + 1e-6);
    }
}

TEST(GlyphSlots, GivesTheGlyphsOfAGroupOneSize) {
    const FrameFontSet fonts{.normal = monospaced()};
    const GlyphSlots slots(fonts, {8, 16}, 1);
    const Font font = fonts.normal.withSize(100);
    const Policy whole{.placement = Policy::Placement::grouped};
    // The glyph takes up half of its group in width and height. The group is fitted as a whole, so
    // its scale is half that of a glyph that fills the group.
    const Policy half{.placement = Policy::Placement::grouped, .relativeBounds = {{0, 0, 0.5, 0.5}}};
    const platform::GlyphId glyph = letter(font, U'W');
    EXPECT_NEAR(slots.policyGlyphFit(font, glyph, 2, half).scaleX,
                slots.policyGlyphFit(font, glyph, 2, whole).scaleX / 2, 1e-6);
}

} // namespace

} // namespace cobaltine
