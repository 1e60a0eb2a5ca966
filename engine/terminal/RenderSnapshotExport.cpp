/*
 * Turns the visible rows into a snapshot that a host can draw, decoding again only lines that
 * changed. build() compares the screen-wide state and the cursor with those of the last call and
 * marks rows dirty where they differ. Only then does it read the dirty ranges, so that order has
 * to stay. Each dirty row goes through row() and cells(), which reuse the cached cells while the
 * line is the same. makeRenderSnapshot() does all this under the terminal's lock.
 */
#include "engine/terminal/RenderSnapshotExport.h"

#include "engine/terminal/Terminal.h"

#include <algorithm>

namespace cobaltine {

namespace {

/// The line that the user sees in a row; none beyond the buffer.
BufferLine* shownLine(Buffer& buffer, std::int64_t y) {
    const std::int64_t ringRow = buffer.yDisp() + y;
    return ringRow < buffer.lines().count() ? &buffer.lines()[ringRow] : nullptr;
}

RenderSnapshotCell snapshotCell(const CellArena& arena, PackedCell cell) {
    // A cell that covers no columns gets an empty text, and a payload of 0 is reported as none.
    return {.text = cell.hasCharacter() && cell.columns() > 0 ? arena.text(cell) : std::string(),
            .width = cell.columns(),
            .widthState = cell.widthState(),
            .attribute = arena.attribute(cell),
            .isProtected = cell.isProtected(),
            .semanticContent = cell.content(),
            .payloadID = cell.payload() != 0 ? std::optional(cell.payload()) : std::nullopt};
}

bool blinks(CursorStyle style) {
    return style == CursorStyle::blinkBlock || style == CursorStyle::blinkUnderline ||
           style == CursorStyle::blinkBar;
}

RenderSnapshotCursor shownCursor(const Terminal& terminal) {
    const Buffer& buffer = terminal.buffer();
    // Counted from the top row shown. With y 3, yBase 100 and yDisp 90 the cursor is in row 13;
    // with yDisp 70 it is in row 33, below a screen of 24 rows, and so hidden.
    const std::int64_t row = buffer.y() + buffer.yBase() - buffer.yDisp();
    const CursorStyle style = terminal.options().cursorStyle;
    // x may equal the number of columns, one past the last cell. y is held within the screen even
    // when the cursor is hidden, so it can serve as a row number.
    return {.x = std::clamp<std::int64_t>(buffer.x(), 0, terminal.cols()),
            .y = std::clamp<std::int64_t>(row, 0, terminal.rows() - 1),
            .hidden = terminal.modes.cursorHidden || row < 0 || row >= terminal.rows(),
            .style = style,
            .blink = blinks(style) || terminal.modes.cursorBlink};
}

/// The rows that a host has to draw. The update range may reach one row too far, and some of it counts from
/// the top of the live screen, which lies lower while the user looks back.
std::optional<RenderSnapshotRange> dirtyRows(Terminal& terminal, RenderSnapshotScope scope) {
    const std::int64_t last = terminal.rows() - 1;
    if (scope == RenderSnapshotScope::full) return RenderSnapshotRange{0, last};
    const std::optional<RowRange> range = terminal.getUpdateRange();
    if (!range || range->last < 0 || range->first > last) return std::nullopt;
    // Only the end is moved, so the result covers both ways of counting: rows 2 to 4 with yBase
    // 100 and yDisp 90 become 2 to 14. This may draw too much but misses no row.
    const std::int64_t lookedBack = terminal.buffer().yBase() - terminal.buffer().yDisp();
    return RenderSnapshotRange{std::max<std::int64_t>(range->first, 0),
                               std::min(range->last + lookedBack, last)};
}

std::optional<RenderSnapshotRange> dirtyBufferRows(Terminal& terminal) {
    const std::optional<RowRange> range = terminal.getScrollInvariantUpdateRange();
    if (!range) return std::nullopt;
    const std::int64_t top = terminal.buffer().yDisp();
    // With 24 rows from 100 on, a range of 100 to 124 has one row too many and becomes 100 to 123.
    // Ranges of another shape are passed on as they are.
    const bool reachesTooFar = range->first == top && range->last == top + terminal.rows();
    return RenderSnapshotRange{range->first, reachesTooFar ? range->last - 1 : range->last};
}

} // namespace

TerminalRenderSnapshot RenderSnapshotExport::build(Terminal& terminal, RenderSnapshotScope scope) {
    Buffer& buffer = terminal.buffer();
    Metadata metadata{.cols = terminal.cols(),
                      .rows = terminal.rows(),
                      .alternate = terminal.isCurrentBufferAlternate(),
                      .yDisp = buffer.yDisp(),
                      .linesTop = buffer.linesTop(),
                      .foreground = terminal.colors.foreground,
                      .background = terminal.colors.background,
                      .cursorColor = terminal.colors.cursor,
                      .palette = terminal.colors.palette,
                      .reverse = terminal.modes.reverseColors,
                      .modes = {}};
    // The render modes are part of the metadata, so a row that changes its mode brings the whole
    // screen anew.
    for (std::int64_t y = 0; y < metadata.rows; ++y) {
        const BufferLine* line = shownLine(buffer, y);
        metadata.modes.push_back(line ? line->renderMode() : RenderLineMode::single);
    }
    // On the first call there is no metadata yet, which counts as a difference and makes
    // everything dirty.
    if (metadata_ != metadata) terminal.updateFullScreen();
    metadata_ = std::move(metadata);

    const RenderSnapshotCursor cursor = shownCursor(terminal);
    // Has to come before dirtyRows() below, or the rows that the cursor left and entered would be
    // missing from this snapshot.
    noteCursor(terminal, cursor);

    TerminalRenderSnapshot snapshot{.cols = metadata_->cols,
                                    .rows = metadata_->rows,
                                    .isAlternateScreen = metadata_->alternate,
                                    .dirtyKind = RenderSnapshotDirtyKind::clean,
                                    .dirtyRange = dirtyRows(terminal, scope),
                                    .scrollDirtyRange = dirtyBufferRows(terminal),
                                    .foregroundColor = metadata_->foreground,
                                    .backgroundColor = metadata_->background,
                                    .cursorColor = metadata_->cursorColor,
                                    .palette = metadata_->palette,
                                    .reverseVideo = metadata_->reverse,
                                    .synchronizedOutputActive = terminal.synchronizedOutput.active,
                                    .cursor = cursor,
                                    .lines = {}};
    // A clean snapshot still carries colours, cursor and size, but no lines.
    if (!snapshot.dirtyRange) return snapshot;
    // The range decides and not the scope: a partial update that reaches all rows is reported as
    // full.
    const bool isWhole = snapshot.dirtyRange == RenderSnapshotRange{0, snapshot.rows - 1};
    snapshot.dirtyKind = isWhole ? RenderSnapshotDirtyKind::full : RenderSnapshotDirtyKind::partial;
    // Entries belong to screen rows, not to lines. One that now meets another line is found out in
    // cells() by its identity.
    cache_.resize(static_cast<std::size_t>(snapshot.rows));
    for (std::int64_t y = snapshot.dirtyRange->startY; y <= snapshot.dirtyRange->endY; ++y)
        snapshot.lines.push_back(row(terminal, y));
    return snapshot;
}

/// A cursor that moved leaves one row and comes into another.
void RenderSnapshotExport::noteCursor(Terminal& terminal, const RenderSnapshotCursor& cursor) {
    // Style, blinking and visibility count as well as the place, so a change of those alone
    // redraws the cursor's row.
    if (cursor_ == cursor) return;
    // The former row may lie outside a screen that has shrunk since.
    if (cursor_ && cursor_->y < terminal.rows()) terminal.markRowDirty(cursor_->y);
    terminal.markRowDirty(cursor.y);
    cursor_ = cursor;
}

RenderSnapshotRow RenderSnapshotExport::row(Terminal& terminal, std::int64_t y) {
    const auto index = static_cast<std::size_t>(y);
    RenderSnapshotRow row{.y = y, .renderMode = metadata_->modes[index], .cells = {}};
    const BufferLine* line = shownLine(terminal.buffer(), y);
    if (!line) {
        // The row has no line, so what it showed before is forgotten and its cells are default
        // ones.
        cache_[index] = {};
        row.cells.resize(static_cast<std::size_t>(metadata_->cols));
        return row;
    }
    // For the last row this looks one line below the screen, if the buffer has one, so that its
    // wrapping is known too.
    const BufferLine* next = shownLine(terminal.buffer(), y + 1);
    row.isWrapped = line->isWrapped();
    row.wrapsToNext = next && next->isWrapped();
    row.cells = cells(*line, cache_[index], metadata_->cols);
    return row;
}

const std::vector<RenderSnapshotCell>& RenderSnapshotExport::cells(const BufferLine& line, CachedRow& cache,
                                                                   std::int64_t cols) {
    const auto count = static_cast<std::size_t>(cols);
    // The identity tells which line was decoded and the generation in which state; the size
    // catches a change of columns. The reference returned is to the cache, and row() copies from
    // it.
    if (cache.identity == line.renderIdentity() && cache.generation == line.generation() &&
        cache.cells.size() == count)
        return cache.cells;
    cache = {.identity = line.renderIdentity(), .generation = line.generation(), .cells = {}};
    // The line's length may differ from the screen's width. A line of 60 cells on 80 columns gets
    // 20 default cells at the end, and a longer one is cut.
    for (const PackedCell cell : line.cells().first(std::min(count, line.cells().size())))
        cache.cells.push_back(snapshotCell(*line.arena(), cell));
    cache.cells.resize(count);
    return cache.cells;
}

TerminalRenderSnapshot Terminal::makeRenderSnapshot(RenderSnapshotScope scope) {
    // The lock is held for the whole build, which also changes dirty marks and the exporter's
    // cache.
    return terminalLock.withLock([&] { return snapshotExport_.build(*this, scope); });
}

std::optional<Color> Terminal::paletteColor(std::int64_t index) const {
    if (index < 0 || index >= static_cast<std::int64_t>(colors.palette.size())) return std::nullopt;
    return colors.palette[static_cast<std::size_t>(index)];
}

} // namespace cobaltine
