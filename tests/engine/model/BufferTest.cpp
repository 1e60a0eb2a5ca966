#include "engine/model/Buffer.h"

#include <gtest/gtest.h>
#include <string>

using namespace cobaltine;

namespace {

void write(Buffer& buffer, std::int64_t row, std::string_view text) {
    PackedCell* cells = buffer.lines()[row].edit({0, std::ssize(text)});
    for (const char c : text)
        *cells++ = PackedCell{}.withText(PackedCell::Kind::scalar, static_cast<unsigned char>(c),
                                         WidthState::narrow);
}

std::string screen(const Buffer& buffer) {
    std::string text;
    for (std::int64_t row = 0; row < buffer.rows(); ++row)
        text += buffer.lines()[buffer.yBase() + row].translateToString({.trimRight = true}) + "|";
    return text;
}

TEST(Buffer, KeepsTheCursorOnItsLineWhenTheHeightChanges) {
    Buffer buffer({.cols = 5, .rows = 4}, {.scrollback = 10});
    buffer.fillViewportRows();
    for (int row = 0; row < 4; ++row) write(buffer, row, std::string(1, static_cast<char>('a' + row)));
    buffer.setY(3);

    buffer.resize({.cols = 5, .rows = 2});
    EXPECT_EQ(screen(buffer), "c|d|");
    EXPECT_EQ(buffer.y(), 1);

    buffer.resize({.cols = 5, .rows = 5});
    EXPECT_EQ(screen(buffer), "a|b|c|d||");
    EXPECT_EQ(buffer.y(), 3);
}

} // namespace
