// Whatever a program writes and a person does, the picture that is painted in steps looks like the same
// screen painted at once.

#include "tests/engine/glyphs/PaintedTerminal.h"

#include "platform/Check.h"

using namespace cobaltine;

namespace {

/// Whole sequences, since single bytes hardly ever make one, and text that wraps on this narrow screen.
constexpr std::string_view output[] = {
    "a",
    "bcdefgh",
    "ÅÉ(gj",
    "漢",
    "e\u0301",
    "אב",
    "(שלום) cd",
    "ببب",
    "لا\u200C",
    "1",
    "┌─┐",
    "▀",
    "👍",
    " ",
    "\r",
    "\n",
    "\b",
    "\t",
    "\x1b[H",
    "\x1b[2;3H",
    "\x1b[3;1H",
    "\x1b[4;6H",
    "\x1b[A",
    "\x1b[C",
    "\x1bM",
    "\x1b[K",
    "\x1b[1K",
    "\x1b[J",
    "\x1b[2J",
    "\x1b[3J",
    "\x1b[L",
    "\x1b[M",
    "\x1b[2@",
    "\x1b[2P",
    "\x1b[2X",
    "\x1b[S",
    "\x1b[T",
    "\x1b[2 @",
    "\x1b[2 A",
    "\x1b[2;3r",
    "\x1b[r",
    "\x1b[?69h",
    "\x1b[2;4s",
    "\x1b[?69l",
    "\x1b[m",
    "\x1b[7m",
    "\x1b[5m",
    "\x1b[1;4;41m",
    "\x1b[38;5;9m",
    "\x1b#3",
    "\x1b#4",
    "\x1b#5",
    "\x1b#6",
    "\x1b#8",
    "\x1b[8l",
    "\x1b[8h",
    "\x1b[3 S",
    "\x1b[0 S",
    "\x1b[2 k",
    "\x1b[1 k",
    "\x1b[?2500h",
    "\x1b[?2500l",
    "\x1b[?2501h",
    "\x1b[?2501l",
    "\x1b[?7l",
    "\x1b[?7h",
    "\x1b[4h",
    "\x1b[4l",
    "\x1b[?5h",
    "\x1b[?5l",
    "\x1b[?25l",
    "\x1b[?25h",
    "\x1b[?1049h",
    "\x1b[?1049l",
    "\x1b[?2026h",
    "\x1b[?2026l",
    "\x1b[!p",
    "\x1b"
    "c",
    "\x1b]4;1;#123456\x07",
    "\x1b_Ga=T,i=1,q=2,f=24,s=2,v=1,c=3,r=2;/wAAAAD/\x1b\\",
    "\x1b_Ga=T,i=2,q=2,f=24,s=1,v=1,c=2,r=1,z=-1;AAD/\x1b\\",
    "\x1b_Ga=d,d=I,i=1\x1b\\",
    "\x1bPq#1;2;90;9;9#1!9~-!9~\x1b\\",
};

void scrollBack(PaintedTerminal& window, std::int64_t rows) {
    window.withTerminal([&](Terminal& terminal) {
        Buffer& buffer = terminal.buffer();
        buffer.setYDisp(std::max<std::int64_t>(0, buffer.yBase() - rows));
        terminal.userScrolling = buffer.yDisp() != buffer.yBase();
    });
}

void resize(PaintedTerminal& window, FrameTerminalSize size) {
    window.view.fitGrid(size.cols, size.rows, 1);
    window.owner.mailbox.state.withLock([&](auto& state) { state.pendingSize = size; });
}

void select(PaintedTerminal& window, Position start, Position end) {
    window.withTerminal([&](Terminal& terminal) {
        start.row += terminal.buffer().yDisp();
        end.row += terminal.buffer().yDisp();
        window.selection->setSelection(start, end);
    });
}

/// What a person does to a window.
constexpr void (*deeds[])(PaintedTerminal&) = {
    [](PaintedTerminal& window) { scrollBack(window, 0); },
    [](PaintedTerminal& window) { scrollBack(window, 1); },
    [](PaintedTerminal& window) { scrollBack(window, 3); },
    [](PaintedTerminal& window) { scrollBack(window, 99); },
    [](PaintedTerminal& window) { resize(window, {.cols = 6, .rows = 4}); },
    [](PaintedTerminal& window) { resize(window, {.cols = 9, .rows = 4}); },
    [](PaintedTerminal& window) { resize(window, {.cols = 4, .rows = 3}); },
    [](PaintedTerminal& window) { resize(window, {.cols = 6, .rows = 6}); },
    [](PaintedTerminal& window) { select(window, {.col = 1, .row = 0}, {.col = 4, .row = 2}); },
    [](PaintedTerminal& window) { select(window, {.col = 2, .row = 1}, {.col = 3, .row = 1}); },
    [](PaintedTerminal& window) { window.withTerminal([&](Terminal&) { window.selection->selectNone(); }); },
    [](PaintedTerminal& window) { window.view.textBlinkVisible = !window.view.textBlinkVisible; },
    [](PaintedTerminal& window) {
        window.view.bidiHostPolicy = window.view.bidiHostPolicy == BidiHostPolicy::respectTerminal
                                         ? BidiHostPolicy::legacyLeftToRight
                                         : BidiHostPolicy::respectTerminal;
    },
};

void take(PaintedTerminal& window, std::uint8_t step) {
    const std::size_t number = step % (std::size(output) + std::size(deeds));
    if (number < std::size(output))
        window.feed(output[number]);
    else
        deeds[number - std::size(output)](window);
}

} // namespace

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    PaintedTerminal window({.cols = 6, .rows = 4}, 1);
    window.caret.emplace();
    window.paint();
    for (const std::uint8_t step : Bytes{data, size}) {
        take(window, step);
        window.paint();
    }
    const bool isHeldBack =
        window.withTerminal([](Terminal& terminal) { return terminal.synchronizedOutput.active; });
    if (!isHeldBack)
        CHECK(difference(PaintedTerminal::composed(window.picture), window.paintedAtOnce()).empty());
    return 0;
}
