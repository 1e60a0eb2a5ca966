/*
 * Checks how resolve() builds the four styles of a font and the list of fallback faces behind
 * each. cascadeOf() writes such a list as names with sizes, so that order, style and size can be
 * compared as one text. The signature stands for the whole list, and 0 means that there is none.
 */
#include "engine/glyphs/FontCascade.h"

#include <gtest/gtest.h>
#include <string>

namespace {

using cobaltine::FontCascade::resolve;
using platform::Font;

const Font mono = *Font::named("DejaVu Sans Mono", 12);
// Its size is not that of mono, so the "@12" in the expected lists shows that fallbacks take the
// size of the main font.
const Font sans = *Font::named("DejaVu Sans", 30);
const Font emoji = *Font::named("Noto Color Emoji", 12);

/// "DejaVuSans@12 NotoColorEmoji@12"
std::string cascadeOf(const Font& font) {
    std::string names;
    for (const Font& next : font.cascade())
        names += (names.empty() ? "" : " ") + next.postScriptName() + "@" +
                 std::to_string(static_cast<int>(next.size()));
    return names;
}

TEST(FontCascade, WithoutFallbacksDrawsWithTheFontItself) {
    const auto faces = resolve(mono, {});
    EXPECT_EQ(faces.normal, mono);
    EXPECT_EQ(faces.boldItalic, mono.boldItalic());
    EXPECT_EQ(faces.cascadeSignature, 0u);

    const Font own[] = {emoji};
    EXPECT_NE(resolve(mono.withCascade(own), {}).cascadeSignature, 0u) << "a font may bring its own";
}

TEST(FontCascade, AsksForTheStyleFirstThenForPlainerOnes) {
    const Font fallbacks[] = {sans};
    const auto faces = resolve(mono, fallbacks);
    EXPECT_EQ(cascadeOf(faces.normal), "DejaVuSans@12");
    // The plainer faces of the main font come before any fallback, and each fallback then goes
    // from the asked style down to the plain one.
    EXPECT_EQ(cascadeOf(faces.bold), "DejaVuSansMono@12 DejaVuSans-Bold@12 DejaVuSans@12");
    EXPECT_EQ(cascadeOf(faces.italic), "DejaVuSansMono@12 DejaVuSans-Oblique@12 DejaVuSans@12");
    EXPECT_EQ(cascadeOf(faces.boldItalic),
              "DejaVuSansMono-Bold@12 DejaVuSansMono-Oblique@12 DejaVuSansMono@12 "
              "DejaVuSans-BoldOblique@12 DejaVuSans-Bold@12 DejaVuSans-Oblique@12 DejaVuSans@12");
}

TEST(FontCascade, ListsNoFaceTwiceAndNeverTheFontItself) {
    // At size 12 the first fallback is mono itself and drops out. Of the three sans one remains,
    // and the font's own emoji comes last.
    const Font fallbacks[] = {mono.withSize(40), sans, sans};
    const Font own[] = {sans, emoji};
    EXPECT_EQ(cascadeOf(resolve(mono.withCascade(own), fallbacks).normal), "DejaVuSans@12 NotoColorEmoji@12");

    EXPECT_EQ(cascadeOf(resolve(emoji, fallbacks).bold).find("NotoColorEmoji"), std::string::npos);
}

TEST(FontCascade, SignatureChangesWithTheCascade) {
    const auto signature = [](const Font& font, std::vector<Font> fallbacks) {
        return resolve(font, fallbacks).cascadeSignature;
    };
    // Order, members and size all count; equal input must give an equal signature.
    const auto both = signature(mono, {sans, emoji});
    EXPECT_EQ(signature(mono, {sans, emoji}), both);
    EXPECT_NE(signature(mono, {emoji, sans}), both);
    EXPECT_NE(signature(mono, {sans}), both);
    EXPECT_NE(signature(mono.withSize(13), {sans, emoji}), both);
}

} // namespace
