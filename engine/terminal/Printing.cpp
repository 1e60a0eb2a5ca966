#include "engine/terminal/Printing.h"

#include "engine/model/CellStores.h"
#include "engine/model/CharSets.h"
#include "engine/model/UnicodeUtil.h"
#include "engine/reports/OscServices.h"
#include "engine/terminal/GraphemeJoining.h"
#include "engine/terminal/Scrolling.h"
#include "engine/terminal/Terminal.h"
#include "engine/terminal/Utf8.h"

#include <algorithm>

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

/// Takes the cursor past what was written. At the edge it stays and waits to wrap.
void advance(Buffer& buffer, std::int64_t count, std::int64_t edge) {
    const std::int64_t last = buffer.x() + count - 1;
    const bool fillsRow = last == edge || last + 1 >= buffer.cols();
    buffer.setX(fillsRow ? last : last + 1);
    buffer.setPendingWrap(fillsRow);
}

/// The cursor line, free to be written on.
[[gnu::always_inline]] inline BufferLine& lineToPrintOn(Buffer& buffer) {
    if (buffer.hasAnyImages()) buffer.lines().clearImages(buffer.yBase() + buffer.y());
    BufferLine& line = buffer.cursorLine();
    line.clearWidePair(buffer.x());
    return line;
}

/// Bulk printing goes row by row, and leaves insertion and a row without wrap-around to `printCell`.
bool takesRuns(Terminal& terminal) {
    Buffer& buffer = terminal.buffer();
    if (buffer.insertMode) return false;
    if (!buffer.pendingWrap()) return true;
    if (buffer.wraparound) wrapLine(terminal, wrapCause(buffer));
    return buffer.wraparound;
}

PackedCell penCell(const Terminal& terminal, std::uint16_t payload) {
    const Buffer& buffer = terminal.buffer();
    return PackedCell::decorated({.attribute = terminal.pen.styleID,
                                  .payload = payload,
                                  .content = buffer.semantics.content,
                                  .isProtected = buffer.characterProtection});
}

/// An empty cell that looks like what is printed now.
PackedCell penCell(Terminal& terminal) {
    const std::uint16_t payload =
        terminal.hyperlinks.active ? resolveActiveHyperlinkPayloadCode(terminal) : std::uint16_t{0};
    return penCell(terminal, payload);
}

void putAscii(PackedCell* cells, Bytes text, PackedCell pen) {
    if (text.size() == 1) {
        cells->raw = pen.raw | std::uint64_t{text[0]} << PackedCell::valueShift;
    } else {
        CellStores::current.printBytes(cells, text.data(), text.size(), pen);
    }
}

void writeAscii(Buffer& buffer, Bytes text, PackedCell pen) {
    const std::int64_t end = buffer.x() + std::ssize(text);
    BufferLine& line = lineToPrintOn(buffer);
    line.clearWidePair(end);
    putAscii(line.editNarrow({buffer.x(), end}), text, pen);
}

/// Returns how many characters were printed; the rest is for `printCell`.
[[gnu::noinline]] std::size_t printAscii(Terminal& terminal, Bytes text) {
    Buffer& buffer = terminal.buffer();
    const PackedCell pen = penCell(terminal);
    std::size_t done = 0;
    while (done < text.size() && takesRuns(terminal)) {
        const std::int64_t edge = rightEdge(buffer);
        const std::int64_t count = std::min<std::int64_t>(text.size() - done, edge - buffer.x() + 1);
        writeAscii(buffer, text.subspan(done, static_cast<std::size_t>(count)), pen);
        advance(buffer, count, edge);
        done += static_cast<std::size_t>(count);
    }
    return done;
}

/// 0 when the character can't be part of a run.
int columnsInRun(const Utf8Character& character) {
    return character.isByte ? 0 : columnsAlone(character.scalar);
}

/// Prints text that is more than plain ASCII.
class TextPrinter {
  public:
    explicit TextPrinter(Terminal& terminal)
        : terminal_(terminal),
          buffer_(terminal.buffer()),
          charset_(terminal.charsets.active),
          pen_(penCell(terminal)) {}

    void print(Bytes text) {
        while (!text.empty())
            if (!printRun(text)) printCharacter(text);
    }

  private:
    /// Takes characters off the text that get cells of their own, whatever they stand beside, as far as the
    /// row has room. False when there is none.
    bool printRun(Bytes& text) {
        // Judged before the cursor may leave the row: what joins, joins there.
        const int firstColumns = text[0] < 0x7F ? 1 : columnsInRun(decodeUtf8(text));
        if (firstColumns == 0 || (text[0] >= 0x7F && mayContinueCharacter(terminal_))) return false;
        if (!takesRuns(terminal_)) return false;
        const std::int64_t edge = rightEdge(buffer_);
        if (buffer_.x() + firstColumns - 1 > edge) return false; // and the row stays as it is
        BufferLine& line = lineToPrintOn(buffer_);
        const std::int64_t count = line.editFrom(
            buffer_.x(), [&](PackedCell* cells) { return write(text, cells, edge - buffer_.x() + 1); });
        line.clearLoneTail(buffer_.x() + count);
        advance(buffer_, count, edge);
        terminal_.cursorStartsNewGrapheme = false;
        return true;
    }

    std::int64_t write(Bytes& text, PackedCell* const cells, std::int64_t room) const {
        const std::uint8_t* at = text.data();
        const std::uint8_t* const end = at + text.size();
        PackedCell* cell = cells;
        PackedCell* const edge = cells + room;
        const auto printAlphabetic = charset_ ? nullptr : CellStores::current.printAlphabetic;
        while (at != end && cell != edge) {
            if (*at < 0xE0 && printAlphabetic) {
                const auto [bytes, columns] = printAlphabetic({cell, edge}, {at, end}, pen_);
                at += bytes;
                cell += columns;
                if (bytes > 0) continue;
            }
            if (*at < 0x7F) {
                *cell++ = narrow(translated(*at++));
                continue;
            }
            const Utf8Character next = decodeUtf8({at, end});
            const int columns = columnsInRun(next);
            if (columns == 0 || columns > edge - cell) break;
            at += next.length;
            *cell = narrow(next.scalar);
            if (columns == 2) {
                *cell = cell->asWide();
                cell[1] = cell->spacerTail();
            }
            cell += columns;
        }
        text = {at, end};
        return cell - cells;
    }

    void printCharacter(Bytes& text) {
        const Utf8Character next = decodeUtf8(text);
        text = text.subspan(next.length);
        const char32_t scalar = next.isByte ? translated(next.scalar) : next.scalar;
        const UnicodeUtil::WidthClass width = UnicodeUtil::widthClass(scalar);
        if (width == UnicodeUtil::WidthClass::notPrintable) return;
        const bool isNarrowFlagHalf =
            UnicodeUtil::isRegionalIndicator(scalar) &&
            terminal_.options().regionalIndicatorWidth == RegionalIndicatorWidth::narrow;
        const int columns = isNarrowFlagHalf ? 1 : UnicodeUtil::columns(width);
        if (!next.isByte && joinScalar(terminal_, scalar, columns)) {
            pen_ = penCell(terminal_); // styles may have got new numbers
            return;
        }
        if (columns == 0) return;
        terminal_.cursorStartsNewGrapheme = false;
        printCell(terminal_, pen_.withText(PackedCell::Kind::scalar, scalar,
                                           columns == 2 ? WidthState::wide : WidthState::narrow));
    }

    char32_t translated(std::uint32_t byte) const {
        if (!charset_ || byte >= 0x7F) return byte;
        const char16_t replacement = (*charset_)[byte];
        return replacement != 0 ? replacement : byte;
    }

    PackedCell narrow(char32_t scalar) const {
        return {pen_.raw | std::uint64_t{scalar} << PackedCell::valueShift};
    }

    Terminal& terminal_;
    Buffer& buffer_;
    const CharSet* charset_;
    PackedCell pen_;
};

/// Apart, so that plain text doesn't pay for its stack frame.
[[gnu::noinline]] void printAnyText(Terminal& terminal, Bytes text) {
    terminal.markRowDirty(terminal.buffer().y());
    TextPrinter(terminal).print(text);
    terminal.markRowDirty(terminal.buffer().y());
}

/// Text that goes over the edge, or meets anything else that a plain word does not.
[[gnu::noinline]] void printLongText(Terminal& terminal, Bytes text, std::size_t ascii) {
    if (!terminal.charsets.active && ascii > 0) {
        const std::size_t printed = printAscii(terminal, text.first(ascii));
        if (printed > 0) terminal.cursorStartsNewGrapheme = false;
        if (printed == text.size()) return;
        text = text.subspan(printed);
    }
    printAnyText(terminal, text);
}

/// Most runs are ASCII and end before the edge. Whatever else may have to be done is done elsewhere, so that
/// they need neither a stack frame nor a call before the last one: false, and nothing printed, for such text.
[[gnu::always_inline]] inline bool printShortText(Terminal& terminal, Bytes text, std::size_t ascii,
                                                  std::uint16_t payload) {
    Buffer& buffer = terminal.buffer();
    const std::int64_t start = buffer.x();
    const std::int64_t end = start + static_cast<std::int64_t>(ascii);
    if (ascii != text.size() || end > margin(buffer) || buffer.pendingWrap() || buffer.insertMode ||
        buffer.hasAnyImages() || terminal.charsets.active)
        return false;
    BufferLine& line = buffer.cursorLine();
    if (line.mayHoldWide()) return false;
    PackedCell* const cells = line.editNarrow({start, end});
    buffer.setX(end);
    terminal.cursorStartsNewGrapheme = false;
    putAscii(cells, text, penCell(terminal, payload));
    return true;
}

[[gnu::noinline]] void printLinkedText(Terminal& terminal, Bytes text, std::size_t ascii) {
    if (!printShortText(terminal, text, ascii, resolveActiveHyperlinkPayloadCode(terminal)))
        printLongText(terminal, text, ascii);
}

} // namespace

void printText(Terminal& terminal, Bytes text, std::size_t ascii) {
    if (terminal.hyperlinks.active) return printLinkedText(terminal, text, ascii);
    if (!printShortText(terminal, text, ascii, 0)) printLongText(terminal, text, ascii);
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
    BufferLine& line = lineToPrintOn(buffer);
    line.clearWidePair(buffer.x() + width);
    PackedCell* cells = line.edit({buffer.x(), buffer.x() + width});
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
