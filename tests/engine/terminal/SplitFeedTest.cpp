#include "platform/Text.h"
#include "tests/engine/terminal/ScreenFixture.h"

#include <random>

using namespace cobaltine;

namespace {

/// All cells of a screen and its scrollback, with their looks.
std::vector<std::vector<CharData>> cells(Screen& screen) {
    std::vector<std::vector<CharData>> lines;
    const CircularBufferLineList& ring = screen->buffer().lines();
    for (std::int64_t row = 0; row < ring.count(); ++row) {
        std::vector<CharData>& line = lines.emplace_back();
        for (std::int64_t column = 0; column < ring[row].count(); ++column)
            line.push_back(ring[row].charData(column));
    }
    return lines;
}

/// Text that joins, wraps and is cut, and controls that come between.
std::string randomStream(std::mt19937& random) {
    static const std::string_view pieces[] = {
        "a",          "word ",       "0123456789",  "é",
        "漢字",       "한",          "\u1100",      "\u1161",
        "e\u0301",    "\u0301",      "👍",          "🏽",
        "👩\u200D💻", "\u200D",      "🇺🇸",          "🇩",
        "\u2764",     "\uFE0F",      "\uFE0E",      "\u0915\u094D",
        "\u0937",     "\u093E",      "\xE9",        "\xF2=",
        "\xE2\x82",   "\x85",        "\x7F",        "\r",
        "\n",         "\b",          "\t",          "\x1B[H",
        "\x1B[2;9H",  "\x1B[C",      "\x1B[31m",    "\x1B[44m",
        "\x1B[m",     "\x1B[4h",     "\x1B[4l",     "\x1B[?7l",
        "\x1B[?7h",   "\x1B[2;3r",   "\x1B[r",      "\x1B[?69h\x1B[3;7s",
        "\x1B[?69l",  "\x1B[K",      "\x1B[6n",     "\x1B[3b",
        "\x1B(0",     "\x1B(B",      "\x1BM",       "\x1B[1\"q",
        "\x1B[0\"q",  "\x1B[?1049h", "\x1B[?1049l", "\x1B]2;title\a",
        "\033c",      "─┼╬",         "пи́ва́",        "a\u0308o\u0308\u0304"};
    std::string stream;
    for (int i = 0; i < 14; ++i) stream += pieces[random() % std::size(pieces)];
    return stream;
}

} // namespace

TEST(SplitFeed, givesTheSameScreenWhereverAReadEnds) {
    std::mt19937 random;
    for (int round = 0; round < 100; ++round) {
        const std::string stream = randomStream(random);
        Screen whole;
        whole.feed(stream);
        for (std::size_t at = 1; at < stream.size(); ++at) {
            Screen split;
            split.feed(stream.substr(0, at)).feed(stream.substr(at));
            ASSERT_EQ(split.state(), whole.state())
                << "cut at " << at << " of " << testing::PrintToString(stream);
            ASSERT_EQ(cells(split), cells(whole))
                << "cut at " << at << " of " << testing::PrintToString(stream);
        }
    }
}

TEST(SplitFeed, printsCharactersOfAllKindsAsIfEachCameAlone) {
    std::mt19937 random;
    const auto number = [&](std::size_t limit) { return static_cast<char32_t>(random() % limit); };
    for (int round = 0; round < 300; ++round) {
        Screen whole({.cols = 40, .rows = 6});
        Screen single({.cols = 40, .rows = 6});
        std::string text;
        const char32_t row = number(0x20000 / 64) * 64; // beside letters and a few marks
        for (int i = 0; i < 60; ++i) {
            const char32_t choices[] = {row + number(64), row + number(64), U'a' + number(26),
                                        U'а' + number(32), U'\u0300' + number(4)};
            std::string character;
            platform::appendScalar(character, choices[number(std::size(choices))]);
            single.feed(character);
            text += character;
        }
        whole.feed(text);
        ASSERT_EQ(whole.state(), single.state()) << testing::PrintToString(text);
        ASSERT_EQ(cells(whole), cells(single)) << testing::PrintToString(text);
    }
}
