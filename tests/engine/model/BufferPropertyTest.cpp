/*
 * Drives a Buffer through long runs of random operations and checks after each one that its
 * invariants hold. One test mixes edits, scrolls, resizes and typing and looks only at the
 * structure; the other resizes between rounds of typing and also compares the text with what was
 * typed. Dice supplies all the randomness from a seed, and the traces name seed and step, so a
 * failure can be run again. Typist turns words into cells and wraps.
 */
#include "engine/model/Buffer.h"
#include "tests/engine/model/Typist.h"

#include <gtest/gtest.h>
#include <random>
#include <string>
#include <vector>

namespace cobaltine {
namespace {

class Dice {
  public:
    explicit Dice(unsigned seed) : engine_(seed) {}
    std::int64_t roll(std::int64_t low, std::int64_t high) {
        // Both ends are included, and low must not exceed high. Every roll advances the one
        // engine, so an additional roll anywhere changes all that follows for the same seed.
        return std::uniform_int_distribution<std::int64_t>(low, high)(engine_);
    }
    std::u32string word(std::int64_t longest) {
        std::u32string word;
        // The length counts characters, not columns, and may be 0. About one character in five is
        // wide, so a word of 60 can take up to 120 columns.
        for (std::int64_t left = roll(0, longest); left > 0; --left)
            word += static_cast<char32_t>(roll(0, 4) == 0 ? 0x4E00 + roll(0, 99) : 'a' + roll(0, 25));
        return word;
    }

  private:
    std::mt19937 engine_;
};

void expectSoundLine(const BufferLine& line) {
    const ColumnRange used = line.usedRange();
    for (std::int64_t column = 0; column < line.count(); ++column) {
        // Cells outside the used range must equal the tail blank cell, since whoever trusts the
        // range will not look at them.
        if (!used.contains(column) && line[column] != line.tailBlankCell())
            FAIL() << "column " << column << " is used, but not counted so";
        // A wide cell needs a spacer behind it, and a spacer a wide cell before it. In the last
        // column isTail is false, so a wide character there fails too.
        const bool isTail = column + 1 < line.count() && line[column + 1].isSpacerTail();
        if (line[column].isWide() != isTail) FAIL() << "half a wide character at column " << column;
    }
}

// The ASSERT macros leave only this function, so callers have to wrap it in
// ASSERT_NO_FATAL_FAILURE to stop as well.
void expectSound(const Buffer& buffer) {
    // The screen is the last rows() lines of the ring, and yBase is the ring row where it begins:
    // 20 lines with 6 rows on screen give a yBase of 14.
    ASSERT_EQ(buffer.yBase() + buffer.rows(), buffer.lines().count());
    ASSERT_EQ(buffer.lines().maxLength(), buffer.rows() + buffer.scrollback().value_or(0));
    ASSERT_LE(buffer.lines().count(), buffer.lines().maxLength());
    ASSERT_TRUE(0 <= buffer.yDisp() && buffer.yDisp() <= buffer.yBase());
    ASSERT_TRUE(0 <= buffer.x() && buffer.x() < buffer.cols());
    ASSERT_TRUE(0 <= buffer.y() && buffer.y() < buffer.rows());
    ASSERT_EQ(buffer.marginRight(), buffer.cols() - 1);
    ASSERT_TRUE(0 <= buffer.savedCursor.y && buffer.savedCursor.y < buffer.rows());

    std::int64_t withImages = 0;
    for (std::int64_t row = 0; row < buffer.lines().count(); ++row) {
        SCOPED_TRACE("ring row " + std::to_string(row));
        const BufferLine& line = buffer.lines()[row];
        // With a scrollback every line has exactly the width of the screen; without one, lines may
        // stay wider after the screen has become narrower.
        if (buffer.hasScrollback())
            ASSERT_EQ(line.count(), buffer.cols());
        else
            ASSERT_GE(line.count(), buffer.cols());
        withImages += line.hasImages();
        ASSERT_NO_FATAL_FAILURE(expectSoundLine(line));
    }
    // The buffer keeps this count as it goes, so it has to agree with a fresh count after lines
    // were scrolled, recycled or dropped.
    ASSERT_EQ(buffer.linesWithImagesCount(), withImages);
}

/// As a scroll between margins does, and with columns that may lie beyond the line.
void copySomeCells(BufferLine& from, BufferLine& to, Dice& dice) {
    const BufferLine::Copy copy{dice.roll(0, 45), dice.roll(0, 45), dice.roll(0, 45)};
    // Clipped to both lines as copyFrom() has to do it by itself. It is negative if the copy
    // starts beyond a line, and then there is nothing to prepare.
    const std::int64_t count = std::min({copy.count, from.count() - copy.from, to.count() - copy.to});
    if (count > 0) {
        // The copy could cut through a wide character at either end of the source or the target,
        // so all four borders are cleared first; otherwise half a character would be left over.
        from.clearWidePair(copy.from);
        from.clearWidePair(copy.from + count);
        to.clearWidePair(copy.to);
        to.clearWidePair(copy.to + count);
    }
    to.copyFrom(from, copy);
}

void doSomething(Buffer& buffer, Dice& dice) {
    // These values are rolled whether or not the chosen operation uses them. Columns and rows are
    // on the screen, while the region is counted in ring rows, with both ends included.
    const std::int64_t col = dice.roll(0, buffer.cols() - 1);
    const std::int64_t top = dice.roll(0, buffer.rows() - 1);
    const std::int64_t bottom = dice.roll(top, buffer.rows() - 1);
    const RowRange region{buffer.yBase() + top, buffer.yBase() + bottom};
    const PackedCell fill = buffer.cellArena()->blankCell(
        {.bg = Attribute::Color::ansi256(static_cast<std::uint8_t>(dice.roll(0, 1)))});
    BufferLine& line = buffer.cursorLine();
    switch (dice.roll(0, 18)) {
    case 0: buffer.resize({dice.roll(2, 40), dice.roll(1, 12)}); break;
    case 1: buffer.setY(top); break;
    case 2: buffer.setX(col); break;
    case 3: line.insertCells({col, dice.roll(1, 9), dice.roll(col, buffer.cols() - 1)}, fill); break;
    case 4: line.deleteCells({col, dice.roll(1, 9), dice.roll(col, buffer.cols() - 1)}, fill); break;
    case 5: buffer.lines().scrollUp(region, {.fill = fill}); break;
    case 6: buffer.lines().scrollDown(region, {.fill = fill}); break;
    case 7: buffer.lines().addImage(region.first, std::make_shared<TerminalImage>()); break;
    case 8: buffer.lines().clearImages(region.first); break;
    case 9: buffer.savedCursor.y = top; break;
    case 10: line.addSemanticMark({SemanticPromptKind::initial, col, 1}); break;
    case 11: line.fill(fill); break;
    case 12:
        if (buffer.hasScrollback()) buffer.changeHistorySize(dice.roll(0, 30));
        break;
    case 13:
        // Rolled once more, so that the history is cleared rarely and has time to fill up in
        // between.
        if (dice.roll(0, 9) == 0) buffer.clearScrollback();
        break;
    // The source may be the cursor line itself, so this also covers copies within one line.
    case 14: copySomeCells(buffer.lines()[region.first], line, dice); break;
    case 15:
        // Moves up in two of three rolls, and also when moving down reports that it did nothing.
        if (dice.roll(0, 2) > 0 || !buffer.moveDownToDrawAnew()) buffer.moveUpToDrawAnew(dice.roll(0, 5));
        break;
    // The rolls 16 to 18 end up here, which makes typing the most frequent operation.
    default: Typist(buffer).type(dice.word(60) + U"\n"); break;
    }
}

TEST(BufferProperties, HoldAfterWhateverHappens) {
    for (unsigned seed = 0; seed < 60; ++seed) {
        SCOPED_TRACE("seed " + std::to_string(seed));
        Dice dice(seed);
        // Every fourth seed goes without a scrollback; the others get one of 0 to 20 lines, small
        // enough to overflow often within 300 steps.
        Buffer buffer({.cols = 20, .rows = 6},
                      {.scrollback = seed % 4 == 0 ? std::nullopt : std::optional(dice.roll(0, 20))});
        buffer.fillViewportRows();
        for (int step = 0; step < 300; ++step) {
            SCOPED_TRACE("step " + std::to_string(step));
            doSomething(buffer, dice);
            ASSERT_NO_FATAL_FAILURE(expectSound(buffer));
        }
    }
}

/// The texts of the buffer, joined over their wraps, without the blank ones at the end.
std::vector<std::string> texts(const Buffer& buffer) {
    std::vector<std::string> texts;
    for (std::int64_t row = 0; row < buffer.lines().count(); ++row) {
        const BufferLine& line = buffer.lines()[row];
        // A row that is not wrapped begins a new text and a wrapped one continues the last. The
        // first ring row must therefore not be wrapped, or there would be no text to continue.
        if (!line.isWrapped()) texts.emplace_back();
        texts.back() += line.translateToString({.trimRight = true, .skipNullCellsFollowingWide = true});
    }
    while (!texts.empty() && texts.back().empty()) texts.pop_back();
    return texts;
}

std::string utf8(std::u32string_view text) {
    return text.empty() ? std::string() : cellText(text);
}

TEST(BufferProperties, TextSurvivesResizing) {
    for (unsigned seed = 0; seed < 40; ++seed) {
        SCOPED_TRACE("seed " + std::to_string(seed));
        Dice dice(seed);
        // Text dropped from the top would fail the comparison below, hence the large scrollback.
        Buffer buffer({.cols = 20, .rows = 8}, {.scrollback = 5000});
        buffer.fillViewportRows();
        Typist typist(buffer);
        std::vector<std::string> expected;
        const auto type = [&](std::int64_t lines) {
            for (; lines > 0; --lines) {
                const std::u32string word = dice.word(70);
                expected.push_back(utf8(word));
                typist.type(word + U"\n");
            }
        };
        for (int step = 0; step < 20; ++step) {
            SCOPED_TRACE("step " + std::to_string(step));
            type(dice.roll(0, 5));

            // The cursor's own text, and some below it, as of a menu.
            expected.emplace_back("@");
            typist.type(U"@");
            // The line is remembered by its identity, as typing below it can scroll it to another
            // row.
            const BufferLine::RenderIdentity cursorLine = buffer.cursorLine().renderIdentity();
            typist.newLine();
            type(dice.roll(0, 2));
            const auto cursorRow = buffer.findRow(cursorLine, buffer.yBase());
            // If the line was pushed into the scrollback, the cursor stays where the typing ended.
            // Words never contain "@", so the text under the cursor tells later whether it got
            // back to its line.
            if (*cursorRow >= buffer.yBase()) buffer.setY(*cursorRow - buffer.yBase());
            const std::string under = buffer.cursorLine().translateToString({.trimRight = true});

            buffer.resize({dice.roll(2, 60), dice.roll(2, 12)});
            ASSERT_NO_FATAL_FAILURE(expectSound(buffer));
            if (under == "@") {
                ASSERT_EQ(buffer.cursorLine().renderIdentity(), cursorLine) << "the cursor left its line";
                std::vector<std::string> found = texts(buffer);
                // Only what has no room below a cursor at the top may go.
                while (!expected.empty() && expected.back().empty()) expected.pop_back();
                if (buffer.y() == 0 && found.size() <= expected.size()) {
                    // The last text that was found may have been cut in the middle, so it is
                    // accepted as it is; those before it still have to match.
                    expected.resize(found.size());
                    expected.back() = found.back();
                }
                ASSERT_EQ(found, expected);
            }

            // Go on below everything.
            std::int64_t last = buffer.lines().count() - 1;
            while (last > buffer.yBase() && !buffer.lines()[last].hasAnyContent()) --last;
            // The cursor goes to the last row with content, so that the next round appends instead
            // of overwriting. What the resize dropped is gone for good, so the expectation starts
            // afresh from what is there.
            buffer.setY(last - buffer.yBase());
            typist.newLine();
            expected = texts(buffer);
        }
    }
}

} // namespace
} // namespace cobaltine
