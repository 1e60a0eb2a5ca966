#include "engine/frames/SnapshotUpdate.h"

#include "engine/graphics/KittyRenderModel.h"
#include "engine/model/Profiling.h"
#include "engine/terminal/Terminal.h"

#include <algorithm>
#include <tuple>
#include <utility>

namespace cobaltine {

namespace {

bool showsSameImages(std::span<const TerminalImage> shown,
                     std::span<const std::shared_ptr<TerminalImage>> source) {
    return std::ranges::equal(shown, source, {}, {}, [](const auto& image) { return *image; });
}

/// Whether any cell of the first columns blinks.
bool blinks(const BufferLine& line, std::int64_t cols) {
    const CellArena& arena = *line.arena();
    std::uint16_t plain = 0; // the last attribute that doesn't
    for (const PackedCell cell : line.cells().first(static_cast<std::size_t>(std::min(cols, line.count())))) {
        if (cell.kind() >= PackedCell::Kind::paletteBlank || cell.attribute() == plain) continue;
        if (arena.attribute(cell.attribute()).style.contains(CharacterStyle::blink)) return true;
        plain = cell.attribute();
    }
    return false;
}

/// The link under the pointer. Where programs may not make links, the view may have one from before, and it
/// is looked up anew.
std::optional<std::vector<LinkMatch::RowRange>> highlightedLink(Terminal& terminal,
                                                                const FrameViewState& viewState) {
    const auto& range = viewState.linkHighlightRange;
    if (terminal.options().enableOsc8Hyperlinks || !range) return range;
    const Buffer& buffer = terminal.buffer();
    if (range->empty() || range->front().range.start >= range->front().range.end) return std::nullopt;
    const Position at{.col = range->front().range.start, .row = range->front().row};
    if (at.row < 0 || at.row >= buffer.lines().count() || at.col < 0 ||
        at.col >= std::min(buffer.lines()[at.row].count(), terminal.cols()))
        return std::nullopt;
    return implicitLinkMatch(terminal, at, buffer).transform([](const LinkMatch& match) {
        return match.rowRanges;
    });
}

/// Whether two styles let all text look the same, apart from that which blinks.
bool looksTheSame(const SnapshotStyle& one, const SnapshotStyle& other) {
    return one.selection == other.selection && one.linkHighlightRange == other.linkHighlightRange &&
           one.linkHighlightMode == other.linkHighlightMode && one.commandActive == other.commandActive &&
           one.enableOsc8Hyperlinks == other.enableOsc8Hyperlinks;
}

std::optional<SnapshotSource::Cursor> cursorOf(const Terminal& terminal) {
    const Buffer& buffer = terminal.buffer();
    const std::int64_t row = buffer.y() + buffer.yBase();
    if (row < 0 || row >= buffer.lines().count()) return std::nullopt;
    return SnapshotSource::Cursor{.row = row,
                                  .column = buffer.x(),
                                  .hidden = terminal.modes.cursorHidden,
                                  .isWrapPending = buffer.pendingWrap() && buffer.wraparound};
}

SnapshotSource sourceOf(const Terminal& terminal) {
    const Buffer& buffer = terminal.buffer();
    return {.lines = SnapshotLines(buffer.lines()),
            .arena = *buffer.cellArena(),
            .palette = terminal.colors.palette,
            .firstRow = buffer.yDisp(),
            .yBase = buffer.yBase(),
            .cols = buffer.cols(),
            .rowCount = buffer.rows(),
            .linesCount = buffer.lines().count(),
            .isAltBuffer = terminal.isCurrentBufferAlternate(),
            .cursorStyle = terminal.options().cursorStyle,
            .cursor = cursorOf(terminal),
            .maximumBidiParagraphRows = terminal.options().maximumBidiParagraphRows};
}

} // namespace

// ---- Under the terminal's lock

bool SnapshotUpdate::copy(Terminal& terminal, const FrameViewState& viewState,
                          const SnapshotSelectionState& selection, SearchService& search) {
    terminal.terminalLock.preconditionLocked();
    if (terminal.synchronizedOutput.active) return false;
    const ProfilingInterval interval = ProfilingInterval::begin(ProfilingEvent::frameRefresh);
    copy(sourceOf(terminal),
         {.selection = selection,
          .linkHighlightRange = highlightedLink(terminal, viewState),
          .linkHighlightMode = viewState.linkHighlightMode,
          .commandActive = viewState.commandActive,
          .textBlinkVisible = viewState.textBlinkVisible,
          .enableOsc8Hyperlinks = terminal.options().enableOsc8Hyperlinks},
         viewState.bidiHostPolicy);
    copyKittyImages(terminal);
    findMatches(terminal.buffer(), viewState.highlightsAllSearchMatches ? &search : nullptr);
    interval.end();
    return true;
}

void SnapshotUpdate::copy(const SnapshotSource& source, SnapshotStyle style, BidiHostPolicy policy) {
    copyArena(source.arena);
    copyStyle(std::move(style), source.palette);
    copyGeometry(source);
    order_.remember(*snapshot_);
    matchRowCount(source);
    for (std::size_t i = 0; i < changes_.size(); ++i)
        changes_[i] =
            copyRow(*snapshot_->rows[i], source.lines, snapshot_->firstRow + static_cast<std::int64_t>(i));
    order_.copy(source, policy, *snapshot_, changes_);
    copyCursor(source);
}

void SnapshotUpdate::copyArena(const CellArena& source) {
    if (!arena_ || !arena_->refreshSnapshotCopy(source)) arena_ = source.makeSnapshotCopy();
}

void SnapshotUpdate::copyStyle(SnapshotStyle style, const std::vector<Color>& palette) {
    appearanceChanged_ = !snapshot_->renderContext || !looksTheSame(style, snapshot_->style) ||
                         palette != snapshot_->ansiColors;
    textBlinkChanged_ = style.textBlinkVisible != snapshot_->style.textBlinkVisible;
    snapshot_->style = std::move(style);
    snapshot_->ansiColors = palette;
}

void SnapshotUpdate::copyGeometry(const SnapshotSource& source) {
    if (snapshot_->cols != source.cols) widthChanged_ = true;
    if (widthChanged_ || snapshot_->rowCount != source.rowCount) appearanceChanged_ = true;
    snapshot_->firstRow = source.firstRow;
    snapshot_->yBase = source.yBase;
    snapshot_->cols = source.cols;
    snapshot_->rowCount = source.rowCount;
    snapshot_->linesCount = source.linesCount;
    snapshot_->isAltBuffer = source.isAltBuffer;
    snapshot_->cursorStyle = source.cursorStyle;
}

void SnapshotUpdate::matchRowCount(const SnapshotSource& source) {
    std::vector<std::unique_ptr<Row>>& rows = snapshot_->rows;
    const std::int64_t below = source.linesCount - source.firstRow;
    const auto count = static_cast<std::size_t>(std::clamp<std::int64_t>(below, 0, source.rowCount));
    while (rows.size() > count) {
        rows.back()->images.clear();
        rowPool_.push_back(std::move(rows.back()));
        rows.pop_back();
    }
    while (rows.size() < count) {
        const std::int64_t next = source.firstRow + std::ssize(rows);
        if (rowPool_.empty()) {
            rows.push_back(std::make_unique<Row>(source.lines[next], arena_));
        } else {
            rows.push_back(std::move(rowPool_.back()));
            rowPool_.pop_back();
        }
    }
    changes_.resize(count);
}

auto SnapshotUpdate::copyRow(Row& row, const SnapshotLines& lines, std::int64_t from) -> SnapshotRowChange {
    const BufferLine& line = lines[from];
    SnapshotRowChange change;
    if (row.sourceIdentity != line.renderIdentity() || row.sourceGeneration != line.generation()) {
        row.line.copySnapshot(line, arena_);
        row.sourceIdentity = line.renderIdentity();
        row.sourceGeneration = line.generation();
        change.isCopied = change.isChanged = true;
    }
    if (row.line.count() < snapshot_->cols) { // the window is wider than the text was written for
        row.line.resize(snapshot_->cols, {});
        change.isCopied = change.isChanged = true;
    }
    const auto images = lines.images(from);
    if (!showsSameImages(row.images, images)) {
        row.images.clear();
        for (const auto& image : images) row.images.push_back(*image);
        change.isChanged = true;
    }
    return change;
}

void SnapshotUpdate::copyCursor(const SnapshotSource& source) {
    snapshot_->cursor.reset();
    if (!source.cursor) return;
    const auto& [row, wanted, hidden, isWrapPending] = *source.cursor;
    const BufferLine& line = source.lines[row];
    if (line.count() == 0) return;
    const std::int64_t column = std::clamp<std::int64_t>(wanted, 0, line.count() - 1);
    snapshot_->cursor = {.absoluteRow = row,
                         .screenRow = row - source.firstRow,
                         .logicalCol = column,
                         .visualCol = column,
                         .columnWidth = line[column].isWide() ? 2 : 1,
                         .renderMode = line.renderMode(),
                         .hidden = hidden,
                         .isWrapPending = isWrapPending};
}

void SnapshotUpdate::copyKittyImages(Terminal& terminal) {
    const bool viewMoved = std::exchange(firstRowOfImages_, snapshot_->firstRow) != snapshot_->firstRow;
    updateKittyGraphicsRenderSnapshot(
        snapshot_->kitty, terminal, viewMoved, [&](std::int64_t first, std::int64_t last) {
            last = std::min(last, std::ssize(changes_) - 1);
            for (std::int64_t row = std::max<std::int64_t>(first, 0); row <= last; ++row)
                changes_[static_cast<std::size_t>(row)].isChanged = true;
        });
}

void SnapshotUpdate::findMatches(const Buffer& buffer, SearchService* search) {
    const CircularBufferLineList& lines = buffer.lines();
    const auto rowCount = std::ssize(changes_);
    const std::int64_t below = snapshot_->firstRow + rowCount;
    const VisibleMatches::Window window{
        .firstRow = snapshot_->firstRow,
        .cols = snapshot_->cols,
        .rowCount = rowCount,
        .isCutThroughText = rowCount > 0 && (lines[snapshot_->firstRow].isWrapped() ||
                                             (below < lines.count() && lines[below].isWrapped()))};
    auto found = matches_.update(search, window, std::ranges::any_of(changes_, &SnapshotRowChange::isCopied));
    if (!found) return;
    const auto matchesOf = [](const VisibleMatches::Rows& rows, std::size_t index) {
        return index < rows.size() ? std::span<const ColumnRange>(rows[index])
                                   : std::span<const ColumnRange>();
    };
    for (std::size_t i = 0; i < changes_.size(); ++i)
        if (!std::ranges::equal(matchesOf(*found, i), matchesOf(snapshot_->searchMatchRows, i)))
            changes_[i].isChanged = true;
    snapshot_->searchMatchRows = std::move(*found);
}

void SnapshotUpdate::replaceKittyImages(KittyGraphicsRenderSnapshot images) {
    snapshot_->kitty = std::move(images);
    appearanceChanged_ = true;
}

// ---- Without it

void SnapshotUpdate::finish(const FrameViewState& viewState) {
    order_.layOut(*arena_, *snapshot_);
    placeCursor();
    buildContext(viewState);
    reviseRows();
}

/// To the column where its character is shown.
void SnapshotUpdate::placeCursor() {
    std::optional<SnapshotCursor>& cursor = snapshot_->cursor;
    const Row* row = cursor ? snapshot_->row(cursor->absoluteRow) : nullptr;
    if (!row || !row->bidiLayout) return;
    const std::vector<std::int64_t>& columns = row->bidiLayout->logicalToVisualCol;
    if (cursor->logicalCol < std::ssize(columns))
        cursor->visualCol = columns[static_cast<std::size_t>(cursor->logicalCol)];
}

std::shared_ptr<const BidiRowLayout> SnapshotUpdate::rowLayout(Terminal& terminal, std::int64_t row) {
    const bool isReordered = terminal.terminalLock.withLock([&] {
        const SnapshotSource source = sourceOf(terminal);
        copyArena(source.arena);
        return order_.copyRow(source, row);
    });
    return isReordered ? order_.rowLayout(*arena_, row) : nullptr;
}

void SnapshotUpdate::buildContext(const FrameViewState& viewState) {
    std::optional<SnapshotRenderContext>& context = snapshot_->renderContext;
    const auto drawing = [&] {
        return std::tuple(context->identity, context->customBlockGlyphs, context->antiAliasCustomBlockGlyphs,
                          context->fontSmoothing);
    };
    const auto before = context ? std::optional(drawing()) : std::nullopt;
    if (!context) context.emplace();
    context->update(viewState, snapshot_->style, snapshot_->ansiColors,
                    {.cols = snapshot_->cols, .rows = snapshot_->rowCount, .firstRow = snapshot_->firstRow},
                    snapshot_->searchMatchRows);
    if (before != drawing()) appearanceChanged_ = true;
}

void SnapshotUpdate::reviseRows() {
    if (appearanceChanged_) snapshot_->appearanceRevision = ++lastRevision_;
    for (std::size_t i = 0; i < changes_.size(); ++i) {
        Row& row = *snapshot_->rows[i];
        if (changes_[i].isCopied || widthChanged_) row.hasBlinkingText = blinks(row.line, snapshot_->cols);
        if (changes_[i].isChanged || appearanceChanged_ || (textBlinkChanged_ && row.hasBlinkingText))
            row.revision = ++lastRevision_;
        changes_[i] = {}; // told once, also when nothing is copied until the next time
    }
    appearanceChanged_ = textBlinkChanged_ = widthChanged_ = false;
}

} // namespace cobaltine
