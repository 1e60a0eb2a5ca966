/*
 * Checks how shape() splits UTF-16 text into runs of one font and where it puts their glyphs.
 * layout() turns a result into a short string of fonts and offsets, so that a table of cases can
 * be compared as text. The tests on marks, direction and threads look at the glyphs and positions
 * themselves. Expectations name particular fonts, so they hold just where those are installed and
 * get chosen.
 */
#include "platform/text/ShapedText.h"

#include <gtest/gtest.h>
#include <thread>

namespace {

using platform::Font;
using platform::shape;
using platform::ShapedGlyph;

// Letters of this font share one advance, so expected positions can be written as multiples of a
// cell.
const Font mono = *Font::named("DejaVu Sans Mono", 12);

/// The font of each run with the offsets of its glyphs: "DejaVuSansMono 0 1|NotoColorEmoji 2".
std::string layout(std::u16string_view text, const Font& font = mono) {
    std::string result;
    for (const platform::ShapedRun& run : shape(text, font)->runs) {
        if (!result.empty()) result += "|";
        result += run.font.postScriptName();
        for (const ShapedGlyph& glyph : run.glyphs) result += " " + std::to_string(glyph.offset);
    }
    return result;
}

struct FallbackCase {
    const char* what;
    std::u16string_view text;
    std::string_view layout;
};

// Offsets count UTF-16 units, not characters: the woman, the joiner and the laptop take 2 + 1 + 2
// units, so the x after them is at 5. A character without a glyph leaves a gap, as in 0 2.
const FallbackCase fallbacks[] = {
    {"what the font has stays with it", u"aя→", "DejaVuSansMono 0 1 2"},
    {"a character the font lacks comes from another one", u"aहb",
     "DejaVuSansMono 0|NotoSansDevanagari-Regular 1|DejaVuSansMono 2"},
    {"emoji are in colour though a plain face has them", u"a😀", "DejaVuSansMono 0|NotoColorEmoji 1"},
    {"an emoji of several characters is one glyph", u"👩‍💻x", "NotoColorEmoji 0|DejaVuSansMono 5"},
    {"a flag too", u"🇨🇭", "NotoColorEmoji 0"},
    {"text is plain unless asked", u"❤", "DejaVuSansMono 0"},
    {"and coloured when asked", u"❤\uFE0F", "NotoColorEmoji 0"},
    {"or plain when asked", u"😀\uFE0E", "DejaVuSans 0"},
    {"a selector that no face knows changes nothing", u"a\uFE0Fb", "DejaVuSansMono 0 2"},
    {"a joiner leaves no glyph", u"a\u200Db", "DejaVuSansMono 0 2"},
    {"nor does a soft hyphen before a word", u"\u00ADab", "DejaVuSansMono 1 2"},
};

TEST(Shape, FindsAFontForEveryCharacter) {
    for (const FallbackCase& test : fallbacks) EXPECT_EQ(layout(test.text), test.layout) << test.what;
}

// The font has the composed letter but not the accent, so shaping has to compose the pair before
// it looks for a fallback. The two units become one glyph at 0, and the next letter follows at 2.
TEST(Shape, FindsAnAccentedLetterInOnePiece) {
    const Font font = *Font::named("Noto Mono", 12);
    ASSERT_FALSE(font.glyph(U'\u0306')) << "the accent alone";
    EXPECT_EQ(layout(u"и\u0306а", font), "NotoMono 0 2");
    EXPECT_EQ(shape(u"и\u0306", font)->runs[0].glyphs[0].glyph, font.glyph(U'й'));
}

TEST(Shape, AsksTheCascadeFirst) {
    const Font cascade[] = {*Font::named("Noto Sans CJK KR", 40)};
    const auto shaped = shape(u"漢", mono.withCascade(cascade));
    // The cascade font is given at 40 points, yet the run has it at 12, the size of the font that
    // was asked for.
    EXPECT_EQ(shaped->runs[0].font, cascade[0].withSize(12));
}

TEST(Shape, KeepsMarksWithTheirLetter) {
    const auto shaped = shape(u"ax\u0323\u0301b", mono);
    ASSERT_EQ(shaped->runs.size(), 1u);
    const auto& glyphs = shaped->runs[0].glyphs;
    ASSERT_EQ(glyphs.size(), 5u);
    const double cell = mono.advance(*mono.glyph(U'a'));
    EXPECT_EQ(glyphs[1].glyph, mono.glyph(U'x')) << "the letter leads";
    EXPECT_DOUBLE_EQ(glyphs[1].position.x, cell);
    // Both marks carry the offset of the x, 1, and not their own 2 and 3, so they count as part of
    // their letter.
    EXPECT_EQ(glyphs[2].offset, 1u);
    EXPECT_EQ(glyphs[3].offset, 1u);
    // The b is the third letter but starts at two cells, which shows that the marks took no width.
    EXPECT_DOUBLE_EQ(glyphs[4].position.x, 2 * cell);
}

TEST(Shape, PutsMarksThatTheFontDoesNotAttachOverTheirLetter) {
    const double cell = mono.advance(*mono.glyph(U'a'));
    for (const std::u16string_view text : {u"Z\u0337a", u"\u00E9\u0302a", u"b\u20E3a", u"\u0416\u0489a"}) {
        const platform::ShapedRun& run = shape(text, mono)->runs[0];
        ASSERT_GE(run.glyphs.size(), 2u);
        const ShapedGlyph& mark = run.glyphs[1];
        const platform::Rect ink = run.font.inkBox(mark.glyph);
        // The ink box is relative to the glyph, so its middle is added to the glyph's position.
        // That has to be within one point of the middle of the first cell.
        EXPECT_NEAR(mark.position.x + ink.x + ink.width / 2, cell / 2, 1) << mark.offset;
        EXPECT_EQ(mark.advance, 0);
    }
    const Font noto = *Font::named("Noto Sans Mono", 12);
    const ShapedGlyph slash = shape(u"Z\u0337a", noto)->runs[0].glyphs[1];
    const platform::Rect stroke = noto.inkBox(slash.glyph);
    EXPECT_NEAR(slash.position.x + stroke.x + stroke.width / 2, noto.advance(*noto.glyph(U'Z')) / 2, 1);
    // This mark spans two letters, so its middle belongs on the border between them, at one cell
    // instead of half a cell.
    const auto joined = shape(u"o\u0361o", mono)->runs[0];
    const platform::Rect ink = joined.font.inkBox(joined.glyphs[1].glyph);
    EXPECT_NEAR(joined.glyphs[1].position.x + ink.x + ink.width / 2, cell, 1) << "over both letters";
}

TEST(Shape, LeavesRightToLeftLettersInTheirOrderAndAlone) {
    const Font sans = *Font::named("DejaVu Sans", 12);
    for (const std::u16string_view word : {u"שלום", u"سلام"}) {
        const auto shaped = shape(word, sans);
        ASSERT_EQ(shaped->runs.size(), 1u);
        const auto& glyphs = shaped->runs[0].glyphs;
        ASSERT_EQ(glyphs.size(), word.size());
        // Starts below zero, so that a first glyph at 0 passes the strict comparison too.
        double x = -1;
        for (std::size_t i = 0; i < word.size(); ++i) {
            EXPECT_EQ(glyphs[i].offset, i);
            EXPECT_GT(glyphs[i].position.x, x);
            x = glyphs[i].position.x;
            // A letter shaped by itself gives the same glyph as within the word, so Arabic letters
            // don't take their joined forms here.
            EXPECT_EQ(glyphs[i].glyph, shape(word.substr(i, 1), sans)->runs[0].glyphs[0].glyph);
        }
    }
    const auto marked = shape(u"בּ", sans)->runs[0].glyphs;
    EXPECT_GT(sans.advance(marked[0].glyph), 0) << "the letter comes before its point";
}

TEST(Shape, TakesLigaturesOnlyWhenTheyAreAsWideAsTheirLetters) {
    // One glyph at 0 stands for both letters in the first font; the second keeps a glyph for each.
    EXPECT_EQ(layout(u"fi", *Font::named("DejaVu Sans", 12)), "DejaVuSans 0");
    EXPECT_EQ(layout(u"fi", *Font::named("DejaVu Serif", 12)), "DejaVuSerif 0 1");
}

TEST(Shape, GivesOneAnswerOnAllThreads) {
    const std::u16string text = u"Größe ДОМ 漢字 😀 हिन्दी سلام x\u0301";
    // Sized before the threads start, so each thread writes to an element of its own and the
    // vector never moves them.
    std::vector<platform::ShapedText> answers(4);
    std::vector<std::thread> threads;
    for (auto& answer : answers)
        threads.emplace_back([&] {
            // The growing row of dots makes each round a new text, so no round can be answered
            // with the result of the one before. What is compared in the end is the last round,
            // with 49 dots.
            for (int i = 0; i < 50; ++i)
                answer = *shape(text + std::u16string(static_cast<std::size_t>(i), u'.'), mono);
        });
    for (std::thread& thread : threads) thread.join();
    for (const auto& answer : answers) EXPECT_EQ(answer, answers[0]);
}

TEST(Shape, SurvivesWhatIsNotText) {
    EXPECT_TRUE(shape(u"", mono)->runs.empty());
    // A low surrogate without its high one, a letter, and a high surrogate without its low one.
    // The length is passed along because the array has no terminating zero.
    const char16_t halves[] = {0xDC00, u'a', 0xD800};
    EXPECT_FALSE(shape({halves, 3}, mono)->runs.empty());
}

} // namespace
