// Whatever a program writes and a person does, the picture that is painted in steps looks like the same
// screen painted at once.

#include "tests/engine/glyphs/PaintedTerminal.h"

#include "engine/graphics/InlineImages.h"
#include "platform/Check.h"

#include <chrono>
#include <cstdio>

using namespace cobaltine;

namespace {

/// Whole sequences, since single bytes hardly ever make one, and text that wraps on this narrow screen.
constexpr std::string_view output[] = {
    // Text: wide, joined, from right to left, drawn without a font, and links
    "a", "bcdefgh", "ÅÉ(gj", "漢", "e\u0301", "אב", "(שלום) cd", "ببب", "لا\u200C", "1", "┌─┐", "▀", "👍",
    " ", "\033[3b", "http://a.b/c ", "\033]8;;https://a.b\007", "\033]8;id=a;https://a.b\007", "\033]8;;\007",
    // The cursor
    "\r", "\n", "\b", "\t", "\033[H", "\033[2;3H", "\033[3;1H", "\033[4;6H", "\033[A", "\033[C", "\033D",
    "\033M", "\0337", "\0338", "\033[4 q", "\033[?25l", "\033[?25h",
    // Erasing and filling, also around what is protected
    "\033[K", "\033[1K", "\033[J", "\033[2J", "\033[3J", "\033[2X", "\033[1\"q", "\033[?K", "\033[?J",
    "\033[2;2;3;4$z", "\033[2;2;3;4${", "\033[88;2;2;3;4$x", "\033#8",
    // Moving text
    "\033[L", "\033[M", "\033[2@", "\033[2P", "\033[S", "\033[T", "\033[2 @", "\033[2 A", "\033[2'}",
    "\033[2'~", "\0336", "\0339", "\033[1;1;2;3;1;2;3;1$v", "\033[4h", "\033[4l",
    // Margins, wrapping
    "\033[2;3r", "\033[r", "\033[?69h", "\033[2;4s", "\033[?69l", "\033[?6h", "\033[?7l", "\033[?7h",
    // Styles and colours
    "\033[m", "\033[7m", "\033[5m", "\033[1;4;41m", "\033[38;5;9m", "\033[4:3;58:5:9m", "\033[?5h",
    "\033[?5l", "\033]4;1;#123456\007", "\033]104\007", "\033]11;#000040\007", "\033]111\007",
    // Lines of double size, and the order of right-to-left text
    "\033#3", "\033#4", "\033#5", "\033#6", "\033[8l", "\033[8h", "\033[3 S", "\033[0 S", "\033[2 k",
    "\033[1 k", "\033[?2500h", "\033[?2500l", "\033[?2501h", "\033[?2501l",
    // Whole screens
    "\033[?1049h", "\033[?1049l", "\033[?47h", "\033[?47l", "\033[?2026h", "\033[?2026l", "\033[!p", "\033c",
    // Pictures: over and under the text, in its place, changed, taken away
    "\033_Ga=T,i=1,q=2,f=24,s=2,v=1,c=3,r=2;/wAAAAD/\033\\",
    "\033_Ga=T,i=2,q=2,f=24,s=1,v=1,c=2,r=1,z=-1;AAD/\033\\", "\033_Ga=p,i=1,q=2,p=2,X=3,Y=5,C=1\033\\",
    "\033_Ga=p,i=2,q=2,p=4,P=1,Q=2,H=1,V=-1\033\\",
    "\033_Ga=f,i=1,q=2,f=24,s=1,v=1,z=40;AAD/\033\\\033_Ga=a,i=1,q=2,c=2\033\\", "\033_Ga=d,d=I,i=1\033\\",
    "\033_Ga=d,d=C\033\\", "\033_Ga=d,d=a\033\\", "\033Pq#1;2;90;9;9#1!9~-!9~\033\\"};

/// Shows the pictures in the text, as every view does.
struct Host : TerminalDelegate {
    CellSize cell;

    void send(Terminal&, Bytes) override {}
    std::optional<CellSize> cellSizeInPixels(Terminal&) override { return cell; }
    void createImageFromBitmap(Terminal& source, std::vector<std::uint8_t>& bytes, std::int64_t width,
                               std::int64_t height) override {
        insertBitmap(source, {width, height, std::move(bytes)}, {.cell = cell});
    }
};

/// A window, and what a person does to it.
struct Window : Host, PaintedTerminal {
    Window() : PaintedTerminal({.cols = 6, .rows = 4}, 1) {
        cell = {.width = cellWidth(), .height = cellHeight()};
        withTerminal([this](Terminal& shown) { shown.setDelegate(this); });
        caret.emplace();
        view.linkHighlightMode = LinkHighlightMode::hover;
        search->engine().visibleMatchTimeLimit = std::chrono::hours(1); // the same on any machine
        ordinary_ = view;
        begin();
    }

    /// An ordinary view of a screen with something for every step to work on, also above it.
    void begin() {
        view = ordinary_;
        pointer.reset();
        if (withTerminal([](Terminal& shown) { return shown.cols() != 6 || shown.rows() != 4; })) {
            resize({.cols = 6, .rows = 4});
            paint();
        }
        feed("\033cab\r\nאב c\r\n"
             "\033]8;;https://a.b\007ab\033]8;;\007 (g\033[38;5;1m\U0010EEEE\u0305\u0305\033[m\r\n"
             "http://a.b/c b\033_Ga=T,i=1,q=2,f=24,s=1,v=1,c=1,r=1,C=1;AP8A\033\\"
             "\033_Ga=p,i=1,p=9,q=2,c=1,r=1,U=1\033\\\033[2;6H");
    }

    void scrollBack(std::int64_t rows) {
        withTerminal([&](Terminal& terminal) {
            Buffer& buffer = terminal.buffer();
            buffer.setYDisp(std::max<std::int64_t>(0, buffer.yBase() - rows));
            terminal.userScrolling = buffer.yDisp() != buffer.yBase();
        });
    }
    void resize(FrameTerminalSize size) {
        view.fitGrid(size.cols, size.rows, 1);
        owner.mailbox.state.withLock([&](auto& state) { state.pendingSize = size; });
    }
    /// Selects by `how`, from a cell of the view on.
    template <typename How>
    void select(Position at, How how) {
        withTerminal([&](Terminal& terminal) {
            at.row += terminal.buffer().yDisp();
            if (at.row < terminal.buffer().lines().count()) how(*selection, at);
        });
    }
    void find(const char* term) {
        view.highlightsAllSearchMatches = true;
        withTerminal([&](Terminal&) { search->findNext({.term = term}, SearchHighlightOwner::findBar); });
    }

    /// The link under the pointer lights up, also when it has come there by itself.
    void paint() {
        view.linkHighlightRange = pointer.and_then([&](Position cell) { return linkAt(cell); });
        PaintedTerminal::paint();
    }
    /// Whether the next frame shows all of the screen, unless the program holds it back.
    bool paintsAll() {
        paint();
        return withTerminal([](Terminal& terminal) { return terminal.synchronizedOutput.active; }) ||
               difference(composed(picture), paintedAtOnce()).empty();
    }

    std::optional<Position> pointer;
    bool isBusy = false; ///< much happens before the next frame

  private:
    std::optional<std::vector<LinkMatch::RowRange>> linkAt(Position cell) {
        return withTerminal([&](Terminal& terminal) {
            const Buffer& buffer = terminal.buffer();
            const auto at =
                resolveLinkLocation({.position = cell, .rows = LinkLookupLocation::Rows::screen}, buffer);
            auto link = at ? explicitLinkMatch(terminal, *at, buffer) : std::nullopt;
            if (at && !link) link = implicitLinkMatch(terminal, *at, buffer);
            return link.transform([](const LinkMatch& match) { return match.rowRanges; });
        });
    }

    FrameViewState ordinary_;
};

constexpr void (*deeds[])(Window&) = {
    [](Window& window) { window.isBusy = !window.isBusy; },
    [](Window& window) { window.scrollBack(0); },
    [](Window& window) { window.scrollBack(1); },
    [](Window& window) { window.scrollBack(3); },
    [](Window& window) { window.scrollBack(99); },
    [](Window& window) { window.resize({.cols = 6, .rows = 4}); },
    [](Window& window) { window.resize({.cols = 9, .rows = 4}); },
    [](Window& window) { window.resize({.cols = 4, .rows = 3}); },
    [](Window& window) { window.resize({.cols = 6, .rows = 6}); },
    // Selecting
    [](Window& window) {
        window.select({.col = 1, .row = 0}, [](SelectionService& selection, Position at) {
            selection.setSelection(at, {.col = 4, .row = at.row + 2});
        });
    },
    [](Window& window) {
        window.select({.col = 1, .row = 0}, [](SelectionService& selection, Position at) {
            selection.startBlockSelection(at);
            selection.dragExtend({.col = 4, .row = at.row + 2});
        });
    },
    [](Window& window) {
        window.select({.col = 2, .row = 1},
                      [](SelectionService& selection, Position at) { selection.selectWordOrExpression(at); });
    },
    [](Window& window) { window.withTerminal([&](Terminal&) { window.selection->selectNone(); }); },
    // Searching
    [](Window& window) { window.find("b"); },
    [](Window& window) { window.find("(g"); },
    [](Window& window) {
        window.withTerminal([&](Terminal&) { window.search->reset(SearchService::Highlights::removeAll); });
        window.view.highlightsAllSearchMatches = false;
    },
    // Links
    [](Window& window) { window.pointer = {.col = 1, .row = 0}; },
    [](Window& window) { window.pointer = {.col = 3, .row = 1}; },
    [](Window& window) { window.pointer.reset(); },
    [](Window& window) { window.view.linkHighlightMode = LinkHighlightMode::alwaysWithModifier; },
    [](Window& window) { window.view.commandActive = !window.view.commandActive; },
    // How it looks
    [](Window& window) { window.view.textBlinkVisible = !window.view.textBlinkVisible; },
    [](Window& window) { window.caret->hasFocus = !window.caret->hasFocus; },
    [](Window& window) { window.view.appearance.effectiveBackgroundColor.blue = 0.3; },
    [](Window& window) { window.view.bidiHostPolicy = BidiHostPolicy::legacyLeftToRight; },
    [](Window& window) { window.view.bidiHostPolicy = BidiHostPolicy::respectTerminal; },
    [](Window& window) { window.picture.discard(); },
};

constexpr std::size_t steps = std::size(deeds) + std::size(output);

void take(Window& window, std::size_t step) {
    if (step < std::size(deeds))
        deeds[step](window);
    else
        window.feed(output[step - std::size(deeds)]);
}

} // namespace

/// Chance needs long to put two steps together that belong together, such as a search and what erases its
/// match. So each deed comes before each other step, first.
extern "C" int LLVMFuzzerInitialize(int*, char***) {
    Window window;
    for (std::size_t deed = 0; deed < std::size(deeds); ++deed)
        for (std::size_t step = 0; step < steps; ++step) {
            window.begin();
            take(window, deed);
            window.paint();
            take(window, step);
            if (window.paintsAll()) continue;
            std::fprintf(stderr, "wrong after steps %zu and %zu\n", deed, step);
            CHECK(false);
        }
    return 0;
}

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    Window window;
    for (const std::uint8_t step : Bytes{data, size}) {
        take(window, step % steps);
        if (!window.isBusy) CHECK(window.paintsAll());
    }
    CHECK(window.paintsAll());
    return 0;
}
