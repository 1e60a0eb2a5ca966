#include "engine/model/CircularBufferLineList.h"
#include "engine/model/Buffer.h"
#include "platform/Log.h"
#include "platform/testing/AllocationCounter.h"

#include <functional>
#include <gtest/gtest.h>
#include <limits>
#include <string>

namespace cobaltine {
namespace {

/// A ring whose lines hold one letter each.
class CircularBufferLineListTest : public testing::Test {
  protected:
    void append(char letter) { name(buffer.lines().append({}), letter); }
    static void name(BufferLine& line, char letter) {
        line.setCharData(0, {.code = static_cast<char32_t>(letter)});
    }
    std::string letters() {
        std::string letters;
        for (std::int64_t row = 0; row < lines.count(); ++row)
            letters += lines[row].hasAnyContent() ? lines[row].translateToString() : "_";
        return letters;
    }

    Buffer buffer{{.cols = 1, .rows = 2}, {.scrollback = 3}};
    CircularBufferLineList& lines = buffer.lines();
};

TEST_F(CircularBufferLineListTest, TurnsRegionsWhereverTheRingBegins) {
    for (int turns = 0; turns < 5; ++turns) {
        SCOPED_TRACE(turns);
        for (const char letter : {'a', 'b', 'c', 'd', 'e'}) append(letter);
        for (int turn = 0; turn < turns; ++turn) append(static_cast<char>('f' + turn));
        for (std::int64_t row = 0; row < 5; ++row) name(lines[row], static_cast<char>('a' + row));

        EXPECT_TRUE(lines.scrollUp({1, 3}, {}));
        EXPECT_EQ(letters(), "acd_e");
        EXPECT_TRUE(lines.scrollDown({0, 2}, {}));
        EXPECT_EQ(letters(), "_ac_e");
        name(lines.insert(4, {}), 'x'); // the ring is full, so the oldest line goes
        EXPECT_EQ(letters(), "ac_xe");
        lines.discardOldest(1);
        name(lines.insert(1, {}), 'y');
        EXPECT_EQ(letters(), "cy_xe");
        lines.discardOldest(9);
    }
}

TEST_F(CircularBufferLineListTest, ScrollsAFullRingWithoutAllocating) {
    for (int i = 0; i < 5; ++i) append('a');
    const BufferLine::RenderIdentity oldest = lines[0].renderIdentity();
    const auto before = platform::AllocationCounter::thisThread();
    lines.append({});
    lines.scrollUp({1, 3}, {});
    EXPECT_EQ(platform::AllocationCounter::thisThread(), before);
    EXPECT_EQ(lines[4].renderIdentity(), oldest);
}

TEST_F(CircularBufferLineListTest, CountsLinesWithImagesHoweverTheyLeave) {
    const auto refill = [&] {
        while (!lines.isFull()) append('a');
        for (std::int64_t row = 0; row < 5; ++row) {
            lines.clearImages(row);
            lines.addImage(row, std::make_shared<TerminalImage>());
            lines.addImage(row, std::make_shared<TerminalImage>());
        }
        ASSERT_EQ(lines.linesWithImagesCount(), 5);
    };
    const std::pair<const char*, std::function<void()>> ways[] = {
        {"recycled", [&] { lines.append({}); }},
        {"scrolled out of a region", [&] { lines.scrollUp({0, 1}, {}); }},
        {"scrolled down out of a region", [&] { lines.scrollDown({0, 1}, {}); }},
        {"discarded", [&] { lines.discardOldest(1); }},
        {"discarded at the end", [&] { lines.discardNewest(1); }},
        {"cleared", [&] { lines.clearImages(2); }},
    };
    for (const auto& [way, leave] : ways) {
        SCOPED_TRACE(way);
        refill();
        leave();
        EXPECT_EQ(lines.linesWithImagesCount(), 4);
    }
    buffer.clear();
    EXPECT_FALSE(buffer.hasAnyImages());
}

TEST_F(CircularBufferLineListTest, SurvivesARegionOutsideTheList) {
    std::string printed;
    platform::setPrintedLines([&](std::string_view line) { printed += line; });
    append('a');
    EXPECT_FALSE(lines.scrollUp({0, 1}, {}));
    EXPECT_FALSE(lines.scrollDown({1, 0}, {}));
    platform::setPrintedLines({});
    EXPECT_EQ(printed,
              "Assertion at top=0 bottom=1: bottom >= countAssertion at top=1 bottom=0: bottom < top");
    EXPECT_EQ(letters(), "a");
}

TEST(CircularBufferLineList, TakesRoomOnlyAsLinesCome) {
    Buffer buffer({.cols = 80, .rows = 2}, {.scrollback = std::numeric_limits<std::int64_t>::max()});
    buffer.fillViewportRows();
    EXPECT_LT(buffer.lines().capacity(), 1000);
}

} // namespace
} // namespace cobaltine
