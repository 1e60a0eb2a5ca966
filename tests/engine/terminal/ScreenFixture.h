#pragma once

#include "engine/terminal/Terminal.h"

#include <gtest/gtest.h>
#include <memory>
#include <mutex>
#include <ostream>
#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace cobaltine {

/// What a person sees of a terminal, and what its program hears. Printed whole when a test fails.
struct ScreenState {
    /// Blanks at the ends are cut. A row that goes on with the text above begins with "~" after a full line,
    /// with "+" otherwise.
    std::vector<std::string> rows;
    Position cursor;
    bool waitsToWrap = false;
    std::string replies;

    bool operator==(const ScreenState&) const = default;
    friend void PrintTo(const ScreenState& state, std::ostream* out) {
        for (const std::string& row : state.rows) *out << "\n  |" << row;
        *out << "\n  cursor at column " << state.cursor.col << " of row " << state.cursor.row
             << (state.waitsToWrap ? ", waits to wrap" : "") << ", replies "
             << testing::PrintToString(state.replies);
    }
};

inline void PrintTo(const Attribute& attribute, std::ostream* out) {
    *out << "SGR " << attribute.sgrParameters();
}

/// A terminal that is fed and looked at, with its lock held. A small one unless told otherwise.
class Screen : public TerminalDelegate {
  public:
    explicit Screen(Terminal::Size size = {.cols = 10, .rows = 4}, TerminalOptions options = {}) {
        options.cols = size.cols;
        options.rows = size.rows;
        terminal_ = std::make_shared<Terminal>(this, std::move(options));
        lock_ = std::unique_lock(terminal_->terminalLock);
    }

    Terminal& operator*() { return *terminal_; }
    Terminal* operator->() { return terminal_.get(); }

    Screen& feed(std::string_view text) {
        terminal_->feed(text);
        return *this;
    }

    /// The text of a row of the screen, or with a negative number of the scrollback.
    std::string row(std::int64_t row) {
        const Buffer& buffer = terminal_->buffer();
        const BufferLine& line = buffer.lines()[buffer.yBase() + row];
        std::string text = std::string(marks[static_cast<std::size_t>(line.wrapCause())]);
        for (std::int64_t column = 0; column < buffer.cols(); ++column) {
            const PackedCell cell = line[column];
            if (!cell.isSpacerTail()) text += cell.hasCharacter() ? line.arena()->text(cell) : " ";
        }
        text.erase(text.find_last_not_of(' ') + 1);
        return text;
    }
    /// The rows of the screen, joined by "|", without the empty ones at the end.
    std::string text() {
        std::string text;
        for (std::int64_t i = 0; i < terminal_->rows(); ++i) text += (i > 0 ? "|" : "") + row(i);
        text.erase(text.find_last_not_of('|') + 1);
        return text;
    }

    ScreenState state() {
        ScreenState state{.rows = {},
                          .cursor = terminal_->getCursorLocation(),
                          .waitsToWrap = terminal_->buffer().pendingWrap(),
                          .replies = replies_};
        for (std::int64_t i = 0; i < terminal_->rows(); ++i) state.rows.push_back(row(i));
        return state;
    }

    const std::string& replies() const { return replies_; }

  private:
    static constexpr std::string_view marks[] = {"", "+", "~"};

    void send(Terminal&, Bytes data) override { replies_.append(data.begin(), data.end()); }

    std::string replies_;
    std::shared_ptr<Terminal> terminal_;
    std::unique_lock<TerminalLock> lock_;
};

/// One row of a table: what is fed to a fresh screen, and what it looks like after that.
struct ScreenCase {
    const char* name;
    std::string_view input;
    std::string_view text; ///< as `Screen::text` gives it
    Position cursor;       ///< column, row
    std::string_view replies = {};
};

/// `start` is fed before each input.
inline void expectScreens(std::span<const ScreenCase> cases, Terminal::Size size = {.cols = 10, .rows = 4},
                          std::string_view start = {}) {
    for (const ScreenCase& expected : cases) {
        Screen screen(size);
        screen.feed(start).feed(expected.input);
        const ScreenState state = screen.state();
        const bool isRight = screen.text() == expected.text && state.cursor == expected.cursor &&
                             state.replies == expected.replies;
        EXPECT_TRUE(isRight) << expected.name << "\nfed: " << testing::PrintToString(expected.input)
                             << "\nexpected: " << expected.text << "\n  cursor at column "
                             << expected.cursor.col << " of row " << expected.cursor.row << ", replies "
                             << testing::PrintToString(expected.replies) << "\nis: " << screen.text()
                             << testing::PrintToString(state);
    }
}

} // namespace cobaltine
