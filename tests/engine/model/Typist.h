#pragma once

#include "engine/model/Buffer.h"

#include <cstdint>
#include <string>
#include <string_view>

namespace cobaltine {

/// Writes into a buffer as a terminal would, so that tests get real wraps, scrolls and wide characters.
/// Digits, letters and signs take one column, CJK ideographs two.
class Typist {
  public:
    explicit Typist(Buffer& buffer) : buffer_(buffer) {}

    void type(std::u32string_view text) {
        for (const char32_t c : text) c == U'\n' ? newLine() : print(c, c >= 0x4E00 ? 2 : 1);
    }
    void newLine() {
        feed(BufferLine::WrapCause::none);
        buffer_.setX(0);
    }

  private:
    void print(char32_t c, std::int64_t width) {
        const std::int64_t edge = buffer_.cols() - 1;
        if (buffer_.pendingWrap() || buffer_.x() + width - 1 > edge) {
            feed(BufferLine::WrapCause::screenEdge);
            buffer_.setX(0);
        }
        const std::int64_t x = buffer_.x();
        BufferLine& line = buffer_.cursorLine();
        line.clearWidePair(x);
        line.clearWidePair(x + width);
        PackedCell* cells = line.edit({x, x + width});
        cells[0] = PackedCell{}.withText(PackedCell::Kind::scalar, c,
                                         width == 2 ? WidthState::wide : WidthState::narrow);
        if (width == 2) cells[1] = PackedCell{}.withText(PackedCell::Kind::scalar, 0, WidthState::spacerTail);
        buffer_.setX(std::min(x + width, edge));
        buffer_.setPendingWrap(x + width > edge);
    }

    void feed(BufferLine::WrapCause wrap) {
        if (buffer_.y() < buffer_.rows() - 1) {
            buffer_.setY(buffer_.y() + 1);
            buffer_.cursorLine().setWrapCause(wrap);
            return;
        }
        const bool isFull = buffer_.lines().isFull();
        buffer_.lines().append({.wrap = wrap, .bidi = buffer_.defaultBidiState});
        if (isFull) {
            buffer_.setLinesTop(buffer_.linesTop() + 1);
        } else {
            buffer_.setYBase(buffer_.yBase() + 1);
            buffer_.setYDisp(buffer_.yBase());
        }
    }

    Buffer& buffer_;
};

/// The rows from `first` on, each closed by "|", or by "\" when the next one goes on with its text.
inline std::string text(const Buffer& buffer, std::int64_t first = 0) {
    std::string text;
    for (std::int64_t row = first; row < buffer.lines().count(); ++row) {
        const bool goesOn = row + 1 < buffer.lines().count() && buffer.lines()[row + 1].isWrapped();
        text +=
            buffer.lines()[row].translateToString({.trimRight = true, .skipNullCellsFollowingWide = true});
        text += goesOn ? "\\" : "|";
    }
    return text;
}

inline std::string screen(const Buffer& buffer) {
    return text(buffer, buffer.yBase());
}

} // namespace cobaltine
