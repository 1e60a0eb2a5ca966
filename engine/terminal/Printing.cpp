#include "engine/terminal/Printing.h"

#include "engine/model/CellStores.h"
#include "engine/model/CharSets.h"
#include "engine/model/UnicodeUtil.h"
#include "engine/reports/OscServices.h"
#include "engine/terminal/CursorMotion.h"
#include "engine/terminal/GraphemeJoining.h"
#include "engine/terminal/Scrolling.h"
#include "engine/terminal/Terminal.h"
#include "engine/terminal/Utf8.h"

#include <algorithm>
#include <cstring>
#include <utility>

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
[[gnu::always_inline]] inline int columnsInRun(const Utf8Character& character) {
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

    /// The text and the cells that are left, as a run goes on. Each kind of character has a step of its own,
    /// which is false when the run doesn't go on with that kind.
    struct Run {
        const std::uint8_t* at;
        const std::uint8_t* end;
        PackedCell* cell;
        PackedCell* edge;
        PackedCell* start = cell;
        bool wasMarked = false; ///< the last letter, and so perhaps the next one
    };

    std::int64_t write(Bytes& text, PackedCell* const cells, std::int64_t room) const {
        Run run{.at = text.data(), .end = text.data() + text.size(), .cell = cells, .edge = cells + room};
        while (run.at != run.end && run.cell != run.edge)
            if (!writeMark(run) && !writeLetters(run) && !writeLongCharacters(run) && !writeCharacter(run))
                break;
        text = {run.at, run.end};
        return run.cell - cells;
    }

    /// U+0300 to U+036F behind a letter without marks.
    [[gnu::always_inline]] bool writeMark(Run& run) const {
        if ((*run.at & 0xFE) != 0xCC || run.cell == run.start) return false;
        if (run.end - run.at < 2 || !continuesUtf8(run.at[1])) return false;
        const char32_t mark = (run.at[0] & 0x1FU) << 6 | (run.at[1] & 0x3FU);
        PackedCell& letter = run.cell[-1];
        if (mark > 0x36F || letter.kind() != PackedCell::Kind::scalar ||
            letter.widthState() != WidthState::narrow)
            return false;
        const char32_t scalars[] = {letter.value(), mark};
        const auto number = buffer_.cellArena()->internGrapheme({scalars, 2});
        if (!number) return false;
        letter = letter.withText(PackedCell::Kind::cluster, *number, WidthState::narrow);
        run.at += 2;
        run.wasMarked = true;
        return true;
    }

    /// Looking for many letters at once is not worth it where each has a mark.
    [[gnu::always_inline]] bool writeLetters(Run& run) const {
        if (*run.at >= 0xE0 || charset_ || std::exchange(run.wasMarked, false)) return false;
        const auto [bytes, columns] =
            CellStores::current.printAlphabetic({run.cell, run.edge}, {run.at, run.end}, pen_);
        run.at += bytes;
        run.cell += columns;
        return bytes > 0;
    }

    /// Characters of three and four bytes: ideographs, syllables, lines, emoji. A loop of their own makes
    /// them twice as fast.
    [[gnu::always_inline]] bool writeLongCharacters(Run& run) const {
        if (*run.at < 0xE0) return false;
        const std::uint8_t* const start = run.at;
        const PackedCell wide = pen_.asWide();
        while (run.end - run.at >= 4 && run.edge - run.cell >= 2) {
            std::uint32_t bytes;
            std::memcpy(&bytes, run.at, sizeof bytes);
            char32_t scalar = (bytes >> 8 & 0x3F) << 6 | (bytes >> 16 & 0x3F);
            int length = 3;
            if ((bytes & 0xC0C0F0) == 0x8080E0) {
                scalar |= (bytes & 0x0F) << 12;
                if (scalar < 0x800) break;
            } else if ((bytes & 0xC0C0C0FF) == 0x808080F0) {
                scalar = scalar << 6 | (bytes >> 24 & 0x3F);
                length = 4;
                if (scalar < 0x10000 || scalar >= 0x20000) break;
            } else {
                break;
            }
            const ScalarRow& row = scalarRows[scalar / 64];
            const std::uint64_t text = std::uint64_t{scalar} << PackedCell::valueShift;
            if (row.isWide(scalar)) {
                *run.cell++ = {wide.raw | text};
                *run.cell++ = wide.spacerTail();
            } else if (row.isNarrow(scalar)) {
                *run.cell++ = {pen_.raw | text};
            } else {
                break;
            }
            run.at += length;
        }
        return run.at != start;
    }

    [[gnu::always_inline]] bool writeCharacter(Run& run) const {
        if (*run.at < 0x7F) {
            *run.cell++ = narrow(translated(*run.at++));
            return true;
        }
        const Utf8Character next = decodeUtf8({run.at, run.end});
        const int columns = columnsInRun(next);
        if (columns == 0 || columns > run.edge - run.cell) return false;
        run.at += next.length;
        const PackedCell printed = narrow(next.scalar);
        *run.cell++ = columns == 2 ? printed.asWide() : printed;
        if (columns == 2) *run.cell++ = printed.asWide().spacerTail();
        return true;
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
    drawRowAnew(terminal);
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
    if (ascii != text.size() || end > margin(buffer) || buffer.isPrintingPending() || buffer.insertMode ||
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
