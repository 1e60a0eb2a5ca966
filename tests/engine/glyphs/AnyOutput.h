/*
 * Random terminal output and random changes of the view are made here for tests that paint
 * windows. `anyOutput` returns one piece of output for the caller to feed, while `change` acts on
 * the window directly. All chance comes from the generator passed in, so the same build repeats a
 * run from the same seed. Styles and line attributes stay in force from one piece to the next,
 * which is how the pieces come to affect each other.
 */
#pragma once

#include "tests/engine/glyphs/PaintedTerminal.h"

#include <algorithm>
#include <iterator>
#include <random>
#include <string>

namespace cobaltine {

template <typename List>
const auto& anyOf(const List& list, std::mt19937& random) {
    // The list must not be empty, as the remainder would divide by zero. The result refers into
    // the list, which has to outlive it.
    return list[random() % std::size(list)];
}

/// Whatever may leave a trace: letters that stand out of their cells, wide ones, marks, lines of double size,
/// pictures.
inline std::string anyOutput(std::mt19937& random) {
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
    // Parameters for the style sequence. The empty one resets everything, as "0" does; the others
    // add to what is already set.
    static const std::string styles[] = {"",        "0", "1", "3", "4", "4:2",   "4:3",      "4:4",
                                         "4:5",     "7", "9", "2", "8", "31;44", "38;5;200", "48;2;90;10;200",
                                         "4;58;5;3"};
    // Counts from 1 to the limit, since rows and columns in escape sequences start at 1.
    const auto number = [&](unsigned limit) { return std::to_string(random() % limit + 1); };
    const std::string place = "\x1b[" + number(8) + ";" + number(20) + "H";
    // Six of the twelve values reach the default, so half of all pieces are styled text.
    switch (random() % 12) {
    case 0: return place + "\x1b[K";
    case 1: return "\r\n";
    case 2: return "\x1b[" + number(3) + "L";
    // One of the line attributes: upper half, lower half, single width or double width.
    case 3: return std::string("\x1b#") + "3456"[random() % 4];
    // Both margins are drawn independently, so the top one may come out below the bottom one, as
    // with 4 and 2. The last sequence lifts the margins again.
    case 4: return "\x1b[" + number(4) + ";" + number(5) + "r\x1b[8;1H\n\x1b[r";
    case 5:
        // Two pixels of 24 bits are 6 bytes, or 8 characters in base64. The picture is stretched
        // over up to four columns and three rows, and half of the time it lies beneath the text.
        return place + "\x1b_Ga=T,q=2,f=24,s=2,v=1,c=" + number(4) + ",r=" + number(3) +
               (random() % 2 ? ",z=-1" : "") + ";/wAAAAD/\x1b\\";
    default: return place + "\x1b[" + anyOf(styles, random) + "m" + anyOf(texts, random);
    }
}

/// Something that no program does: a selection, or another part of the text.
inline void change(PaintedTerminal& window, std::mt19937& random) {
    window.withTerminal([&](Terminal& terminal) {
        Buffer& buffer = terminal.buffer();
        const auto number = static_cast<std::int64_t>(random() % 8);
        if (random() % 2) {
            window.selection->select(buffer.yDisp() + number);
        } else {
            // Goes back by 0 to 3 rows from the live screen and stops at the first line: with
            // `yBase` 2 and the number 7, 2 - 3 is raised to 0.
            buffer.setYDisp(std::max<std::int64_t>(0, buffer.yBase() - number / 2));
            terminal.userScrolling = buffer.yDisp() != buffer.yBase();
        }
    });
}

} // namespace cobaltine
