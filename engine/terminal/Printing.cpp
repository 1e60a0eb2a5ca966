#include "engine/terminal/Printing.h"

#include "engine/model/CharSets.h"
#include "engine/model/UnicodeUtil.h"
#include "engine/reports/OscServices.h"
#include "engine/terminal/GraphemeJoining.h"
#include "engine/terminal/Scrolling.h"
#include "engine/terminal/Terminal.h"
#include "engine/terminal/Utf8.h"

#include <algorithm>
#include <array>
#include <span>

namespace cobaltine {

namespace {

using WrapCause = BufferLine::WrapCause;

std::int64_t margin(const Buffer& buffer) {
    return buffer.marginMode ? buffer.marginRight() : buffer.cols() - 1;
}

/// Where text that goes on at the cursor has to stop. The margin doesn't hold for a cursor right of it.
std::int64_t rightEdge(const Buffer& buffer) {
    return buffer.x() > margin(buffer) ? buffer.cols() - 1 : margin(buffer);
}

/// Whether nothing but the half of a wide character is missing to a full line.
bool cursorLineReachesRightEdge(Buffer& buffer) {
    return buffer.cursorLine().trimmedLength(buffer.cols()) >= buffer.cols() - 1;
}

/// Why the text at the cursor goes on in the next line.
WrapCause wrapCause(Buffer& buffer) {
    const bool isScreenEdge =
        buffer.x() == buffer.cols() - 1 && (buffer.pendingWrap() || cursorLineReachesRightEdge(buffer));
    return isScreenEdge ? WrapCause::screenEdge : WrapCause::soft;
}

/// The cells of the cursor line from the cursor on, free to be written over.
PackedCell* cellsAtCursor(Buffer& buffer, std::int64_t count) {
    const std::int64_t row = buffer.yBase() + buffer.y();
    if (buffer.hasAnyImages()) buffer.lines().clearImages(row);
    BufferLine& line = buffer.lines()[row];
    line.clearWidePair(buffer.x());
    line.clearWidePair(buffer.x() + count);
    return line.edit({buffer.x(), buffer.x() + count});
}

/// Takes the cursor past what was written. At the edge it stays and waits to wrap.
void advance(Buffer& buffer, std::int64_t count, std::int64_t edge) {
    const std::int64_t last = buffer.x() + count - 1;
    const bool fillsRow = last == edge || last + 1 >= buffer.cols();
    buffer.setX(fillsRow ? last : last + 1);
    buffer.setPendingWrap(fillsRow);
}

/// Prints row by row. `fit(done, room)` says how many of the cells from `done` on go into so many columns,
/// `write(cells, done, count)` stores them. Returns how many were printed; the rest is for `printCell`.
template <typename Fit, typename Write>
std::int64_t printRun(Terminal& terminal, std::int64_t count, Fit fit, Write write) {
    Buffer& buffer = terminal.buffer();
    if (buffer.insertMode) return 0;
    std::int64_t done = 0;
    while (done < count) {
        if (buffer.pendingWrap()) {
            if (!buffer.wraparound) break;
            wrapLine(terminal, wrapCause(buffer));
        }
        const std::int64_t edge = rightEdge(buffer);
        const std::int64_t fitting = fit(done, edge - buffer.x() + 1);
        if (fitting == 0) break;
        write(cellsAtCursor(buffer, fitting), done, fitting);
        advance(buffer, fitting, edge);
        done += fitting;
    }
    return done;
}

/// Prints ASCII characters, each of which takes a copy of the pen's cell.
std::int64_t printAscii(Terminal& terminal, Bytes text, PackedCell pen) {
    const auto count = static_cast<std::int64_t>(text.size());
    return printRun(
        terminal, count, [&](std::int64_t done, std::int64_t room) { return std::min(count - done, room); },
        [&](PackedCell* cells, std::int64_t done, std::int64_t fitting) {
            for (std::int64_t i = 0; i < fitting; ++i)
                cells[i].raw = pen.raw | std::uint64_t{text[done + i]} << PackedCell::valueShift;
        });
}

/// Prints ready cells. A wide character comes as its two halves.
std::int64_t printCells(Terminal& terminal, std::span<const PackedCell> run) {
    const auto count = std::ssize(run);
    return printRun(
        terminal, count,
        [&](std::int64_t done, std::int64_t room) {
            const std::int64_t fitting = std::min(count - done, room);
            return run[done + fitting - 1].isWide() ? fitting - 1 : fitting;
        },
        [&](PackedCell* cells, std::int64_t done, std::int64_t fitting) {
            std::ranges::copy(run.subspan(done, fitting), cells);
        });
}

/// An empty cell that looks like what is printed now.
PackedCell penCell(Terminal& terminal) {
    const Buffer& buffer = terminal.buffer();
    return PackedCell::decorated({.attribute = terminal.pen.styleID,
                                  .payload = terminal.hyperlinks.active
                                                 ? resolveActiveHyperlinkPayloadCode(terminal)
                                                 : std::uint16_t{0},
                                  .content = buffer.semantics.content,
                                  .isProtected = buffer.characterProtection});
}

/// Prints text that is more than plain ASCII.
class TextPrinter {
  public:
    explicit TextPrinter(Terminal& terminal)
        : terminal_(terminal), charset_(terminal.charsets.active), pen_(penCell(terminal)) {}

    void print(Bytes text) {
        while (!text.empty()) {
            printRun(text);
            if (!text.empty()) printCharacter(text);
        }
    }

  private:
    /// Takes characters off the text that get cells of their own, whatever they stand beside.
    void printRun(Bytes& text) {
        std::array<PackedCell, 256> storage;
        std::size_t count = 0;
        while (!text.empty() && count + 2 <= storage.size()) {
            const Utf8Character next = decodeUtf8(text);
            // What comes first may still join the text on the screen.
            if (!next.isByte && (count == 0 || !standsAlone(next.scalar))) break;
            text = text.subspan(next.length);
            const char32_t scalar = next.isByte ? translated(next.scalar) : next.scalar;
            const int width = columns(scalar);
            if (width > 0) storage[count++] = cell(scalar, width);
            if (width > 1) storage[count++] = storage[count - 1].spacerTail();
        }
        if (count == 0) return;
        terminal_.cursorStartsNewGrapheme = false;
        const std::span<const PackedCell> cells = std::span(storage).first(count);
        for (const PackedCell cell : cells.subspan(printCells(terminal_, cells)))
            if (!cell.isSpacerTail()) printCell(terminal_, cell);
    }

    void printCharacter(Bytes& text) {
        const Utf8Character next = decodeUtf8(text);
        text = text.subspan(next.length);
        if (UnicodeUtil::widthClass(next.scalar) == UnicodeUtil::WidthClass::notPrintable) return;
        const int width = columns(next.scalar);
        if (joinScalar(terminal_, next.scalar, width)) return;
        if (width > 0) printCell(terminal_, cell(next.scalar, width));
    }

    char32_t translated(char32_t scalar) const {
        if (!charset_ || scalar >= 0x7F) return scalar;
        const char16_t replacement = (*charset_)[scalar];
        return replacement != 0 ? replacement : scalar;
    }

    int columns(char32_t scalar) const {
        if (UnicodeUtil::isRegionalIndicator(scalar) &&
            terminal_.options().regionalIndicatorWidth == RegionalIndicatorWidth::narrow)
            return 1;
        return UnicodeUtil::columns(UnicodeUtil::widthClass(scalar));
    }

    PackedCell cell(char32_t scalar, int width) const {
        return pen_.withText(PackedCell::Kind::scalar, scalar,
                             width == 2 ? WidthState::wide : WidthState::narrow);
    }

    Terminal& terminal_;
    const CharSet* charset_;
    PackedCell pen_;
};

} // namespace

void printText(Terminal& terminal, Bytes text, std::size_t ascii) {
    if (!terminal.charsets.active && ascii > 0) {
        const std::int64_t printed = printAscii(terminal, text.first(ascii), penCell(terminal));
        if (printed > 0) terminal.cursorStartsNewGrapheme = false;
        text = text.subspan(printed);
    }
    if (text.empty()) return;
    terminal.markRowDirty(terminal.buffer().y());
    TextPrinter(terminal).print(text);
    terminal.markRowDirty(terminal.buffer().y());
}

void printCell(Terminal& terminal, PackedCell cell) {
    Buffer& buffer = terminal.buffer();
    const std::int64_t width = cell.columns();
    cell = PackedCell::decorated({.attribute = cell.attribute(),
                                  .payload = cell.payload(),
                                  .content = buffer.semantics.content,
                                  .isProtected = cell.isProtected() || buffer.characterProtection})
               .withText(cell.kind(), cell.value(), cell.widthState());

    const auto fits = [&] { return buffer.x() + width - 1 <= rightEdge(buffer); };
    if (buffer.pendingWrap() || !fits()) {
        if (buffer.wraparound) {
            wrapLine(terminal, wrapCause(buffer));
        } else {
            buffer.setPendingWrap(false);
            if (!fits()) return;
        }
    }
    if (buffer.x() + width > buffer.cols()) return;

    const std::int64_t edge = rightEdge(buffer);
    if (buffer.insertMode) shiftForInsertion(buffer, width, cell);
    PackedCell* cells = cellsAtCursor(buffer, width);
    cells[0] = cell;
    if (cell.isWide()) cells[1] = cell.spacerTail();
    advance(buffer, width, edge);
}

void shiftForInsertion(Buffer& buffer, std::int64_t count, PackedCell inserted) {
    if (buffer.x() > margin(buffer)) return;
    buffer.loosenWrapBelowCursor();
    buffer.cursorLine().insertCells({.column = buffer.x(), .count = count, .rightMargin = margin(buffer)},
                                    PackedCell::decorated({.attribute = inserted.attribute()}));
}

void wrapLine(Terminal& terminal, WrapCause cause) {
    Buffer& buffer = terminal.buffer();
    const std::int64_t left = buffer.marginMode ? buffer.marginLeft() : 0;
    if (left != 0) cause = WrapCause::soft;
    buffer.setX(left);
    if (buffer.y() == buffer.scrollBottom()) return scroll(terminal, cause);
    if (buffer.y() + 1 >= buffer.rows()) return;
    const BidiPresentationState bidi = buffer.cursorLine().bidiState();
    buffer.setY(buffer.y() + 1);
    buffer.cursorLine().setWrapCause(cause);
    buffer.cursorLine().setBidiState(bidi);
}

} // namespace cobaltine
