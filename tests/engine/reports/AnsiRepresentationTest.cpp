/*
 * Checks the escape sequences that a content snapshot writes to reproduce itself. One test
 * compares their exact bytes for small inputs. The others feed a generated or recorded session to
 * a screen, feed the snapshot's sequences to a second, fresh screen of the same size, and compare
 * the two. Both sides are first reduced to what is visible, so the sequences may differ from the
 * input wherever the picture stays the same.
 */
#include "engine/reports/TerminalContentSnapshot.h"

#include "tests/engine/terminal/ScreenFixture.h"

#include <filesystem>
#include <fstream>
#include <iterator>
#include <random>

namespace cobaltine {
namespace {

using namespace std::literals;

TerminalContentSnapshot snapshotOf(Screen& screen) {
    return contentSnapshotLocked(*screen, region::All(), BufferKind::active);
}

TEST(AnsiRepresentation, writesNoMoreThanARowNeeds) {
    struct Case {
        const char* name;
        std::string_view input;
        std::string_view output;
    };
    // In the wrapped row the tenth column is already taken, so the output goes back to it and
    // writes a wide character. That has no room there and moves to the next row, which makes that
    // row a continuation; \r and \x1B[2X then clear its two cells for the "a". The halves of the
    // flag keep a cursor move between them, because written back to back they would join.
    const Case cases[] = {
        {"plain text", "one\r\ntwo  ", "one\r\ntwo  "},
        {"a gap", "\x1B[3Cab", "\x1B[3Cab\r\n"},
        {"a red ground", "\x1B[3C\x1B[41m\x1B[5X", "\x1B[3C\x1B[0;41m\x1B[5X\x1B[5C\x1B[0m\r\n"},
        {"one colour over two words", "\x1B[31ma\x1B[C\x1B[0;31mb", "\x1B[0;31ma\x1B[1Cb\x1B[0m\r\n"},
        {"a wrapped row", "1234567890a", "1234567890\x1B[10G\u3000\r\x1B[2Xa"},
        {"halves of a flag that stand apart", "🇨\x1B[3G🇭", "🇨\x1B[3G🇭\r\n"},
        {"a narrowed character, and the underlined blank behind it", "\x1B[4m⌚\uFE0E",
         "\x1B[1G\x1B[0;4m⌚\uFE0E\x1B[0m\x1B[1X\r\x1B[1C\x1B[0;4m \x1B[0m\r\n"},
    };
    for (const Case& each : cases) {
        Screen screen({.cols = 10, .rows = 2});
        TerminalContentSnapshot snapshot = snapshotOf(screen.feed(each.input));
        // The cases leave out the palette. They also leave out the default colours, the reset and
        // the carriage return that open each output.
        snapshot.palette.clear();
        EXPECT_EQ(snapshot.ansiRepresentation(),
                  "\x1B]10;rgb:8a3d/8a3d/8a3d\a\x1B]11;rgb:0000/0000/0000\a\x1B[0m\r" +
                      std::string(each.output))
            << each.name;
    }
}

// What a person sees of a cell. An unwritten one looks like a space.

struct Look {
    std::string text;
    int width = 1;
    std::string style;
    bool operator==(const Look&) const = default;
};

// On a blank, the colour and weight of letters can't be seen, so just the background counts: a
// bold red space equals an unwritten cell. Inverse, underline and strike-through do show there,
// and with them the whole attribute is compared.
Look lookOf(const TerminalCellSnapshot& cell) {
    constexpr CharacterStyles visibleOnBlanks{CharacterStyle::inverse, CharacterStyle::underline,
                                              CharacterStyle::crossedOut};
    const bool isBlank = cell.isBlank() || cell.text == " ";
    const bool showsColorOnly = isBlank && !cell.attribute.style.intersects(visibleOnBlanks);
    const Attribute attribute = showsColorOnly ? Attribute{.bg = cell.attribute.bg} : cell.attribute;
    return {isBlank ? " " : cell.text, cell.width, attribute.sgrParameters()};
}

/// The rows as a person sees them, each with "~" before it when it goes on with the one above.
std::vector<std::string> looks(const TerminalContentSnapshot& snapshot) {
    std::vector<std::string> rows;
    for (const TerminalContentRowSnapshot& row : snapshot.rows) {
        std::string text = row.isWrapped ? "~" : "|";
        // Each row starts from "0", so a style that goes on from the row above is spelled out
        // again.
        Look last{.text = "", .width = 1, .style = "0"};
        for (const TerminalCellSnapshot& cell : row.cells) {
            const Look look = lookOf(cell);
            if (look.style != last.style) text += "<" + look.style + ">";
            text += look.width == 0 ? "" : look.text;
            last = look;
        }
        rows.push_back(text);
    }
    return rows;
}

/// A program that writes whatever a screen may have to show, the same for each number.
std::string session(std::uint32_t number) {
    constexpr std::string_view pieces[] = {
        "word ",
        "a longer run of words ",
        "漢字",
        "é",
        "e\u0301",
        "❤",
        "❤\uFE0F",
        "⌚\uFE0E",
        "🇨🇭",
        "👩‍💻",
        "👍🏽",
        "क्षि",
        "각",
        "\r\n",
        "\r\n",
        "\r\n",
        "\r",
        "\b",
        "\t",
        "\x1B[m",
        "\x1B[1m",
        "\x1B[3;31m",
        "\x1B[4:3;58:5:2m",
        "\x1B[7m",
        "\x1B[9m",
        "\x1B[42m",
        "\x1B[48;2;1;2;3m",
        "\x1B[97;104m",
        "\x1B[38;5;99m",
        "\x1B[2K",
        "\x1B[K",
        "\x1B[1K",
        "\x1B[3X",
        "\x1B[J",
        "\x1B[2P",
        "\x1B[2@",
        "\x1B[L",
        "\x1B[M",
        "\x1B[A",
        "\x1B[3C",
        "\x1B[19G",
        "\x1B[H",
        "\x1B[5;15H",
        "\x1B[?7l",
        "\x1B[?7h",
        "\x1B[4h",
        "\x1B[4l",
    };
    // The standard fixes the numbers that mt19937 gives for a seed, but not those of its
    // distributions. With % a failing number stands for the same bytes on every platform.
    std::mt19937 random(number);
    std::string bytes;
    for (int i = 0; i < 60; ++i) bytes += pieces[random() % std::size(pieces)];
    return bytes;
}

// ASSERT_EQ leaves just this function, so the loops of the callers go on to their next input.
void expectSameLook(std::string_view input, Terminal::Size size) {
    Screen original(size);
    const TerminalContentSnapshot snapshot = snapshotOf(original.feed(input));
    Screen copy(size);
    const std::string ansi = snapshot.ansiRepresentation();
    ASSERT_EQ(looks(snapshotOf(copy.feed(ansi))), looks(snapshot))
        << "fed: " << testing::PrintToString(input)
        << "\nand: " << testing::PrintToString(ansi.substr(ansi.find("\x1B[0m")));
}

TEST(AnsiRepresentation, makesAnotherTerminalLookTheSame) {
    for (std::uint32_t number = 0; number < 500; ++number) {
        SCOPED_TRACE(number);
        expectSameLook(session(number), {.cols = 20, .rows = 6});
    }
}

TEST(AnsiRepresentation, showsTheScreensOfRealProgramsAgain) {
    for (const auto& recording : std::filesystem::directory_iterator(RECORDINGS)) {
        if (recording.path().extension() != ".out") continue;
        SCOPED_TRACE(recording.path().filename());
        // Binary mode keeps each \r and \n as recorded.
        std::ifstream file(recording.path(), std::ios::binary);
        expectSameLook(std::string(std::istreambuf_iterator<char>(file), {}), {.cols = 80, .rows = 24});
    }
}

} // namespace
} // namespace cobaltine
