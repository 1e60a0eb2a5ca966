#include "engine/glyphs/TerminalPicture.h"

#include "tests/engine/frames/FrameFixture.h"

#include <gtest/gtest.h>

#include <random>
#include <string>

namespace cobaltine {

namespace {

using platform::Bitmap;
using platform::PixelRect;

constexpr double pictureScales[] = {1, 1.25, 1.5, 2};

/// A terminal whose frames are painted into one picture, as a window does it.
struct PaintedTerminal : FramedTerminal {
    PaintedTerminal(FrameTerminalSize size, double scale) : FramedTerminal(size) {
        view.fitGrid(size.cols, size.rows, scale);
    }

    void paint() {
        const auto prepared = frame();
        owner.withSnapshot([&](const TerminalSnapshot& snapshot) {
            picture.paint(snapshot, prepared ? prepared->region : std::nullopt);
            picture.paintCaret(snapshot, caret);
        });
    }

    Bitmap shown() const { return composed(picture); }

    /// The same screen, painted at once.
    Bitmap paintedAtOnce() {
        TerminalPicture fresh;
        owner.withSnapshot([&](const TerminalSnapshot& snapshot) {
            fresh.paint(snapshot, std::nullopt);
            fresh.paintCaret(snapshot, caret);
        });
        return composed(fresh);
    }

    static Bitmap composed(const TerminalPicture& from) {
        Bitmap bitmap(from.width(), from.height());
        from.compose({0, 0, bitmap.width(), bitmap.height()}, bitmap);
        return bitmap;
    }

    TerminalPicture picture;
    std::optional<TerminalPicture::Caret> caret = TerminalPicture::Caret{};
};

/// The first pixel at which two pictures differ, as a text; empty when there is none.
std::string difference(const Bitmap& one, const Bitmap& other) {
    if (one.width() != other.width() || one.height() != other.height()) return "their sizes";
    for (int y = 0; y < one.height(); ++y)
        for (int x = 0; x < one.width(); ++x)
            if (one.row(y)[x] != other.row(y)[x])
                return "x " + std::to_string(x) + ", y " + std::to_string(y);
    return "";
}

template <typename List>
const auto& anyOf(const List& list, std::mt19937& random) {
    return list[random() % std::size(list)];
}

/// Whatever may leave a trace: letters that stand out of their cells, wide ones, marks, lines of double size.
std::string anyOutput(std::mt19937& random) {
    static const std::string texts[] = {"Йод ÜÉ",
                                        "gjpqy|",
                                        "日本語",
                                        "😀☺👩‍🚀",
                                        "А́у́е́",
                                        "a\u0301\u0302\u0303\u0308\u0306\u0301\u0302",
                                        "┌─┐╭╮╱╲╳",
                                        "░▒▓█▀▄",
                                        "\uE0B0\uE0B2\uE0B6",
                                        "שלום",
                                        "สวัสดี",
                                        "\u00AD-\u00AD",
                                        "        ",
                                        "fi != ->"};
    static const std::string styles[] = {"",        "0", "1", "3", "4", "4:2",   "4:3",      "4:4",
                                         "4:5",     "7", "9", "2", "8", "31;44", "38;5;200", "48;2;90;10;200",
                                         "4;58;5;3"};
    const auto number = [&](unsigned limit) { return std::to_string(random() % limit + 1); };
    switch (random() % 10) {
    case 0: return "\x1b[" + number(8) + ";" + number(20) + "H\x1b[K";
    case 1: return "\r\n";
    case 2: return "\x1b[" + number(3) + "L";
    case 3: return std::string("\x1b#") + "3456"[random() % 4];
    case 4: return "\x1b[" + number(4) + ";" + number(5) + "r\x1b[8;1H\n\x1b[r";
    default:
        return "\x1b[" + number(8) + ";" + number(20) + "H\x1b[" + anyOf(styles, random) + "m" +
               anyOf(texts, random);
    }
}

TEST(TerminalPicture, LooksTheSamePaintedInPiecesAsAtOnce) {
    for (const char* const font : {"DejaVu Sans Mono", "Noto Sans Mono"}) {
        for (const double scale : pictureScales) {
            std::mt19937 random(static_cast<unsigned>(scale * 100));
            PaintedTerminal window({.cols = 20, .rows = 8}, scale);
            window.view.fonts.normal = platform::Font::named(font, 11).value();
            window.view.fitGrid(20, 8, scale);
            std::string output;
            for (int step = 0; step < 150; ++step) {
                const std::string text = anyOutput(random);
                output += text;
                window.feed(text);
                if (random() % 8 == 0) {
                    window.withTerminal([&](Terminal& terminal) {
                        const auto row = static_cast<std::int64_t>(random() % 8);
                        window.selection->select(row + terminal.buffer().yBase());
                    });
                }
                if (random() % 3 != 0) continue;
                window.paint();
                const std::string found = difference(window.shown(), window.paintedAtOnce());
                ASSERT_EQ(found, "") << font << ", scale " << scale << ", step " << step << "\n"
                                     << testing::PrintToString(output);
            }
        }
    }
}

} // namespace

} // namespace cobaltine
