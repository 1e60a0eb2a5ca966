#include "platform/text/Font.h"

#include "platform/text/FontCatalog.h"

#include <cstdlib>
#include <fstream>
#include <gtest/gtest.h>
#include <string>
#include <unistd.h>

namespace {

using platform::Font;

const Font mono = *Font::named("DejaVu Sans Mono", 12);

TEST(Font, OfOneKindIsOneFont) {
    EXPECT_EQ(Font::named("DejaVu Sans Mono", 12), mono);
    EXPECT_EQ(mono.withSize(20).withSize(12), mono);
    EXPECT_NE(mono.withSize(20).id(), mono.id());
    const Font other[] = {*Font::named("Noto Color Emoji", 30)};
    EXPECT_NE(mono.withCascade(other), mono);
    EXPECT_EQ(mono.withCascade(other).cascade()[0].size(), 12) << "a cascade takes the font's size";
    EXPECT_EQ(mono.withCascade(other).withCascade({}), mono);
}

TEST(Font, IsAbsentWhenNotInstalled) {
    for (const char* family : {"Not A Font Of Anyone", "", "DejaVu", "monospace"})
        EXPECT_FALSE(Font::named(family, 12)) << family;
}

TEST(Font, FindsTheStylesOfItsFamily) {
    EXPECT_EQ(mono.bold().postScriptName(), "DejaVuSansMono-Bold");
    EXPECT_EQ(mono.italic().postScriptName(), "DejaVuSansMono-Oblique");
    EXPECT_EQ(mono.boldItalic().postScriptName(), "DejaVuSansMono-BoldOblique");
    EXPECT_EQ(mono.bold().italic(), mono.boldItalic());
    EXPECT_EQ(mono.bold().bold(), mono.bold());

    const Font upright = *Font::named("Noto Sans Mono", 12);
    EXPECT_NE(upright.bold(), upright);
    EXPECT_EQ(upright.italic(), upright);
    EXPECT_EQ(upright.boldItalic(), upright.bold()) << "bold text looks bold, also without italics";

    const Font emoji = *Font::named("Noto Color Emoji", 12);
    EXPECT_EQ(emoji.bold(), emoji) << "a family of one face has no other styles";
}

/// The same font, packed as web pages carry it.
std::string packedForWeb(std::span<const std::uint8_t> font) {
    const auto read = [&](std::size_t at) {
        return std::uint32_t{font[at]} << 24 | font[at + 1] << 16 | font[at + 2] << 8 | font[at + 3];
    };
    const std::size_t tables = read(4) >> 16;
    std::string packed;
    const auto append = [&](std::uint32_t value) {
        for (const int shift : {24, 16, 8, 0}) packed += char(value >> shift);
    };
    const std::size_t moved = 44 + 20 * tables - (12 + 16 * tables); // its directory is longer
    for (const std::uint32_t value : {std::uint32_t{0x774F4646}, read(0), std::uint32_t(font.size() + moved),
                                      std::uint32_t(tables << 16), std::uint32_t(font.size())})
        append(value);
    packed.resize(44);
    for (std::size_t at = 12; at < 12 + 16 * tables; at += 16) {
        const std::uint32_t length = read(at + 12);
        for (const std::uint32_t value :
             {read(at), std::uint32_t(read(at + 8) + moved), length, length, read(at + 4)})
            append(value);
    }
    packed.append(reinterpret_cast<const char*>(font.data()) + 12 + 16 * tables,
                  font.size() - 12 - 16 * tables);
    return packed;
}

TEST(Font, LeavesOutFilesThatOnlyFontconfigReads) {
    const auto faces = platform::facesOfFamily("DejaVu Sans Mono");
    std::string path = testing::TempDir() + "font-XXXXXX";
    ::close(::mkstemp(path.data()));
    std::ofstream(path) << packedForWeb(mono.face().bytes());
    ASSERT_TRUE(FcConfigAppFontAddFile(nullptr, reinterpret_cast<const FcChar8*>(path.c_str())));

    EXPECT_EQ(platform::facesOfFamily("DejaVu Sans Mono"), faces);
    EXPECT_EQ(Font::named("DejaVu Sans Mono", 12), mono);
    FcConfigAppFontClear(nullptr);
    ::unlink(path.c_str());
}

TEST(Font, MeasuresWithoutHinting) {
    const auto glyph = mono.glyph(U'W');
    ASSERT_TRUE(glyph);
    EXPECT_DOUBLE_EQ(mono.advance(*glyph), 1233 * 12 / 2048.);
    EXPECT_DOUBLE_EQ(mono.withSize(120).advance(*glyph), 10 * mono.advance(*glyph));
    EXPECT_EQ(mono.glyphNamed("W"), glyph);
    EXPECT_FALSE(mono.glyph(U'漢'));

    const auto box = mono.inkBox(*mono.glyph(U'g'));
    EXPECT_LT(box.y, 0);
    EXPECT_GT(box.maxY(), 0);
    EXPECT_TRUE(mono.inkBox(*mono.glyph(U' ')).isEmpty());

    const platform::FontMetrics& metrics = mono.metrics();
    EXPECT_GT(metrics.ascent, metrics.xHeight);
    EXPECT_GT(metrics.xHeight, 0);
    EXPECT_GT(metrics.descent, 0);
    EXPECT_LT(metrics.underlinePosition, 0);
    EXPECT_GT(metrics.underlineThickness, 0);
}

TEST(Font, OfTheSystemIsMonospaced) {
    const Font font = Font::monospaced(13);
    EXPECT_EQ(font.advance(*font.glyph(U'i')), font.advance(*font.glyph(U'W')));
    EXPECT_EQ(font.size(), 13);
}

TEST(Font, OfASystemWithoutMonospacedOnesHasLetters) {
    GTEST_FLAG_SET(death_test_style, "threadsafe"); // a program asks the system only once
    const std::string serif = Font::named("DejaVu Serif", 12)->face().file();
    const auto ask = [&] {
        FcConfig* const fonts = FcConfigCreate();
        FcConfigAppFontAddFile(fonts, reinterpret_cast<const FcChar8*>(serif.c_str()));
        FcConfigSetCurrent(fonts);
        std::_Exit(Font::monospaced(12).glyph(U'W') ? 0 : 1);
    };
    EXPECT_EXIT(ask(), testing::ExitedWithCode(0), "");
}

} // namespace
