#include "engine/model/Buffer.h"
#include "tests/engine/model/Typist.h"

#include <gtest/gtest.h>
#include <random>
#include <string>
#include <vector>

namespace cobaltine {
namespace {

struct ResizeCase {
    const char* what;
    Buffer::Size from;
    std::int64_t scrollback;
    const char32_t* typed;
    std::int64_t cursorUp; ///< rows, after typing
    Buffer::Size to;
    const char* all; ///< scrollback and screen
    std::int64_t yBase;
    std::int64_t y;
};

const ResizeCase resizes[] = {
    {"rows come back from the scrollback", {4, 2}, 9, U"a\nb\nc\nd", 0, {4, 3}, "a|b|c|d|", 1, 2},
    {"blank rows are added without one", {4, 2}, 9, U"a\nb", 0, {4, 4}, "a|b|||", 0, 1},
    {"blank rows below the cursor go first", {4, 4}, 9, U"a\nb", 0, {4, 2}, "a|b|", 0, 1},
    {"rows above the cursor go into the scrollback", {4, 3}, 9, U"a\nb\nc", 0, {4, 2}, "a|b|c|", 1, 1},
    {"text below the cursor is kept", {4, 3}, 9, U"a\nb\nc", 1, {4, 2}, "a|b|c|", 1, 0},
    {"wider joins", {3, 3}, 9, U"abcdef\nx", 0, {6, 3}, "abcdef|x||", 0, 1},
    {"wider joins in the scrollback", {3, 2}, 9, U"abcdef\nx\ny", 0, {6, 2}, "abcdef|x|y|", 1, 1},
    {"wider joins below the cursor", {3, 4}, 9, U"x\ny\nabcdef", 2, {6, 4}, "x|y|abcdef||", 0, 1},
    {"narrower splits", {6, 4}, 9, U"abcdefg\nx", 0, {3, 4}, "abc\\def\\g|x|", 0, 3},
    {"narrower splits below the cursor", {6, 3}, 9, U"v\nx\nabcdef", 1, {3, 3}, "v|x|abc\\def|", 1, 0},
    {"a wide character does not straddle the edge", {4, 4}, 9, U"ab一x\ny", 0, {3, 4}, "ab\\一x|y||", 0, 2},
    {"what it left empty closes again", {3, 4}, 9, U"ab一x\ny", 0, {5, 4}, "ab一x|y|||", 0, 1},
    {"without a scrollback the top is lost", {6, 2}, 0, U"abcdef\nx", 0, {3, 2}, "def|x|", 0, 1},
    {"the cursor's text is cut", {4, 3}, 9, U"a\nbcde", 0, {2, 3}, "a|bc||", 0, 1},
};

class Resize : public testing::TestWithParam<ResizeCase> {};

TEST_P(Resize, KeepsTextAndCursor) {
    const ResizeCase& param = GetParam();
    Buffer buffer(param.from, {.scrollback = param.scrollback});
    buffer.fillViewportRows();
    Typist(buffer).type(param.typed);
    buffer.setY(buffer.y() - param.cursorUp);

    buffer.resize(param.to);
    EXPECT_EQ(text(buffer), param.all);
    EXPECT_EQ(buffer.yBase(), param.yBase);
    EXPECT_EQ(buffer.y(), param.y);
}

INSTANTIATE_TEST_SUITE_P(Buffer, Resize, testing::ValuesIn(resizes), [](const auto& info) {
    std::string name = info.param.what;
    std::erase_if(name, [](char c) { return c == '\''; });
    std::ranges::replace(name, ' ', '_');
    return name;
});

} // namespace
} // namespace cobaltine
