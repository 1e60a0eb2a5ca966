#include "engine/view/ScreenText.h"

#include "engine/frames/SnapshotSelectionResolver.h"
#include "engine/glyphs/PictureRow.h"

#include <algorithm>

namespace cobaltine {

namespace {

bool hasCaret(const TerminalSnapshot& snapshot, std::size_t row) {
    return snapshot.cursor && snapshot.cursor->absoluteRow == snapshot.firstRow + std::int64_t(row);
}

/// Up to the last character, or to the caret behind it.
std::int64_t lengthOf(const TerminalSnapshot& snapshot, std::size_t row) {
    const BufferLine& line = snapshot.rows[row]->line;
    std::int64_t length = line.count();
    while (length > 0 && !line[length - 1].hasCharacter() && !line[length - 1].isSpacerTail()) --length;
    return hasCaret(snapshot, row) ? std::clamp(snapshot.cursor->logicalCol, length, line.count()) : length;
}

/// Without those at the end that are empty.
std::size_t rowCount(const TerminalSnapshot& snapshot) {
    std::size_t count = snapshot.rows.size();
    while (count > 0 && !hasCaret(snapshot, count - 1) && lengthOf(snapshot, count - 1) == 0) --count;
    return count;
}

/// What is equal at the start of both; no character is cut in halves.
qsizetype commonStart(QStringView one, QStringView other) {
    const auto [end, otherEnd] = std::ranges::mismatch(one, other);
    const qsizetype length = end - one.begin();
    return length > 0 && one[length - 1].isHighSurrogate() ? length - 1 : length;
}

qsizetype commonEnd(QStringView one, QStringView other) {
    qsizetype length = 0;
    while (length < std::min(one.size(), other.size()) &&
           one[one.size() - length - 1] == other[other.size() - length - 1])
        ++length;
    return length > 0 && one[one.size() - length].isLowSurrogate() ? length - 1 : length;
}

} // namespace

ScreenText::ScreenText(const TerminalSnapshot& snapshot) : firstRow_(snapshot.firstRow) {
    if (!snapshot.renderContext) return;
    const CellPixels cell(*snapshot.renderContext);
    rowHeight_ = cell.height;
    const std::size_t count = rowCount(snapshot);
    for (std::size_t row = 0; row < count; ++row) {
        const TerminalSnapshot::Row& source = *snapshot.rows[row];
        if (row > 0 && !source.line.isWrapped()) text_ += u'\n';
        addRow(source, lengthOf(snapshot, row), cell.width * Stretch(source.line.renderMode()).x);
    }
    for (std::size_t row = 0; row < rows_.size(); ++row)
        if (hasCaret(snapshot, row)) caret_ = offsetIn(row, snapshot.cursor->logicalCol);

    const SnapshotSelectionResolver selected{.selection = snapshot.style.selection, .cols = snapshot.cols};
    for (std::size_t row = 0; row < rows_.size(); ++row) {
        const auto columns = selected.columns(firstRow_ + std::int64_t(row));
        if (!columns) continue;
        const Range range{offsetIn(row, columns->start), offsetIn(row, columns->end)};
        if (selection_.empty() || selected.selection.isBlock) {
            selection_.push_back(range);
        } else {
            selection_.back().end = range.end;
        }
    }
}

/// The cell behind the row is that of the break, or of the end; a row that wraps overwrites it.
void ScreenText::addRow(const TerminalSnapshot::Row& row, std::int64_t length, int cellWidth) {
    const auto cell = [&](std::int64_t column, int width) {
        const bool isMoved = row.bidiLayout && column < std::ssize(row.bidiLayout->logicalToVisualCol);
        const std::int64_t shown = isMoved ? row.bidiLayout->logicalToVisualCol[std::size_t(column)] : column;
        return Cell{.column = column, .left = int(shown) * cellWidth, .width = width * cellWidth};
    };
    const int start = int(text_.size());
    cells_.resize(std::size_t(start));
    for (std::int64_t column = 0; column < length; ++column) {
        if (row.line[column].isSpacerTail()) continue;
        const std::u32string character = row.text(column);
        text_ += QString::fromUcs4(character.data(), qsizetype(character.size()));
        cells_.resize(std::size_t(text_.size()), cell(column, std::max(row.line.getWidth(column), 1)));
    }
    cells_.push_back(cell(length, 1));
    rows_.push_back({.start = start, .end = int(text_.size())});
}

std::size_t ScreenText::rowOf(int offset) const {
    const auto next = std::ranges::upper_bound(rows_, offset, {}, &Row::start);
    return std::size_t(std::max<std::ptrdiff_t>(next - rows_.begin() - 1, 0));
}

int ScreenText::offsetIn(std::size_t row, std::int64_t column) const {
    const auto first = cells_.begin() + rows_[row].start;
    const auto last = cells_.begin() + rows_[row].end;
    return int(std::ranges::lower_bound(first, last, column, {}, &Cell::column) - cells_.begin());
}

Position ScreenText::position(int offset) const {
    if (cells_.empty()) return {};
    offset = std::clamp(offset, 0, int(text_.size()));
    return {.col = cells_[std::size_t(offset)].column, .row = firstRow_ + std::int64_t(rowOf(offset))};
}

platform::PixelRect ScreenText::cells(int offset) const {
    if (offset < 0 || offset >= std::ssize(cells_)) return {};
    const Cell& cell = cells_[std::size_t(offset)];
    return {cell.left, int(rowOf(offset)) * rowHeight_, cell.width, rowHeight_};
}

int ScreenText::offsetAt(QPoint pixel) const {
    const int row = pixel.y() / rowHeight_;
    if (pixel.y() < 0 || row >= std::ssize(rows_)) return -1;
    for (int offset = rows_[std::size_t(row)].start; offset < rows_[std::size_t(row)].end; ++offset) {
        const Cell& cell = cells_[std::size_t(offset)];
        if (pixel.x() >= cell.left && pixel.x() < cell.left + cell.width) return offset;
    }
    return -1;
}

// ---- What has changed

QStringView ScreenText::rowText(std::size_t row) const {
    return QStringView(text_).sliced(rows_[row].start, rows_[row].end - rows_[row].start);
}

/// Rows that left at the top while those below them moved up. The last of these may have changed, as a prompt
/// does. 0 when it isn't just that.
std::size_t ScreenText::rowsGoneSince(const ScreenText& before) const {
    const std::size_t count = before.rows_.size();
    if (count > rows_.size()) return 0;
    for (std::size_t gone = 0; gone + 1 < count; ++gone) {
        bool hasText = false;
        std::size_t row = 0;
        while (gone + row + 1 < count && before.rowText(gone + row) == rowText(row))
            hasText |= !rowText(row++).isEmpty();
        if (gone + row + 1 == count && hasText) return gone;
    }
    return 0;
}

auto ScreenText::changesSince(const ScreenText& before) const -> std::vector<Change> {
    std::vector<Change> changes;
    QStringView old = before.text_;
    QStringView now = text_;
    int offset = 0;
    if (old == now) return changes;
    if (const std::size_t gone = rowsGoneSince(before)) {
        const int end = before.rows_[gone].start;
        changes.push_back({.offset = 0, .removed = old.first(end).toString(), .inserted = {}});
        old = old.sliced(end);
    } else if (const std::size_t back = before.rowsGoneSince(*this)) {
        offset = rows_[back].start;
        changes.push_back({.offset = 0, .removed = {}, .inserted = now.first(offset).toString()});
        now = now.sliced(offset);
    }
    const qsizetype start = commonStart(old, now);
    const qsizetype end = commonEnd(old.sliced(start), now.sliced(start));
    Change rest{.offset = offset + int(start),
                .removed = old.sliced(start).chopped(end).toString(),
                .inserted = now.sliced(start).chopped(end).toString()};
    // Readers begin with the whole line that a change begins in. A break would lead them to the line above,
    // which they know.
    if (rest.inserted.startsWith(u'\n')) {
        ++rest.offset;
        rest.inserted.remove(0, 1);
    }
    if (!rest.removed.isEmpty() || !rest.inserted.isEmpty()) changes.push_back(rest);
    return changes;
}

} // namespace cobaltine
