#include "engine/frames/SnapshotOrder.h"

#include <algorithm>
#include <bit>
#include <utility>

namespace cobaltine {

namespace {

/// Another number whenever a line of the paragraph changes, is replaced or leaves; 0 when all of it is shown
/// as it is stored.
std::uint64_t paragraphRevision(const SnapshotSource& source, const BidiParagraphRows& paragraph) {
    if (paragraph.isTooLong) return 0;
    const SnapshotLines& lines = source.lines;
    const RowRange rows = paragraph.rows;
    bool isReordered = lines[rows.first].bidiState().fallbackDirection == BidiDirection::rightToLeft;
    for (std::int64_t row = rows.first; row <= rows.last && !isReordered; ++row)
        isReordered = lines[row].mayReadRightToLeft();
    if (!isReordered) return 0;

    std::uint64_t hash = static_cast<std::uint64_t>(source.cols);
    const auto add = [&](std::uint64_t value) {
        hash = (std::rotl(hash, 23) ^ value) * 0x9E3779B97F4A7C15;
        hash ^= hash >> 32;
    };
    for (std::int64_t row = rows.first; row <= rows.last; ++row) {
        add(lines[row].renderIdentity());
        add(lines[row].generation());
    }
    return hash | 1;
}

} // namespace

void SnapshotOrder::remember(const TerminalSnapshot& snapshot) {
    knownLayouts_.clear();
    for (const auto& row : snapshot.rows)
        if (row->bidiLayout)
            knownLayouts_.push_back({*row->sourceIdentity, row->bidiParagraphRevision, row->bidiLayout});
}

void SnapshotOrder::copy(const SnapshotSource& source, BidiHostPolicy policy, TerminalSnapshot& snapshot,
                         std::span<SnapshotRowChange> changes) {
    const auto rowAt = [&](std::size_t index) { return source.firstRow + static_cast<std::int64_t>(index); };
    paragraphs_.clear();
    waitingRows_.clear();
    for (std::size_t index = 0; index < changes.size();) {
        std::uint64_t revision = 0;
        std::size_t end = index + 1;
        BidiParagraphRows paragraph;
        if (policy == BidiHostPolicy::respectTerminal) {
            paragraph = findBidiParagraph(source, rowAt(index));
            revision = paragraphRevision(source, paragraph);
            while (end < changes.size() && source.lines.isContinued(rowAt(end))) ++end;
        }
        std::optional<std::size_t> copy;
        for (; index < end; ++index) {
            if (followParagraph(*snapshot.rows[index], revision, changes[index])) continue;
            if (!copy) copy = paragraphs_.copy(source, paragraph.rows);
            waitingRows_.push_back({.index = index, .paragraph = *copy});
        }
    }
}

/// False when the row's order isn't known yet.
bool SnapshotOrder::followParagraph(Row& row, std::uint64_t revision, SnapshotRowChange& change) const {
    const bool isSame = std::exchange(row.bidiParagraphRevision, revision) == revision;
    if (isSame && (revision == 0 || !change.isCopied)) return true;
    change.isChanged = true;
    row.bidiLayout.reset();
    if (revision == 0) return true;
    const auto known = std::ranges::find_if(knownLayouts_, [&](const KnownLayout& layout) {
        return layout.line == row.sourceIdentity && layout.paragraphRevision == revision;
    });
    if (known == knownLayouts_.end()) return false;
    row.bidiLayout = known->layout;
    return true;
}

void SnapshotOrder::layOut(const CellArena& arena, TerminalSnapshot& snapshot) {
    std::optional<std::size_t> current;
    for (const WaitingRow& row : waitingRows_) {
        if (current != row.paragraph) paragraphs_.read(row.paragraph, arena);
        current = row.paragraph;
        snapshot.rows[row.index]->bidiLayout =
            paragraphs_.layout(snapshot.firstRow + static_cast<std::int64_t>(row.index));
    }
    waitingRows_.clear();
}

bool SnapshotOrder::copyRow(const SnapshotSource& source, std::int64_t row) {
    paragraphs_.clear();
    if (row < 0 || row >= source.linesCount) return false;
    const BidiParagraphRows paragraph = findBidiParagraph(source, row);
    if (paragraphRevision(source, paragraph) == 0) return false;
    paragraphs_.copy(source, paragraph.rows);
    return true;
}

std::shared_ptr<const BidiRowLayout> SnapshotOrder::rowLayout(const CellArena& arena, std::int64_t row) {
    paragraphs_.read(0, arena);
    return paragraphs_.layout(row);
}

} // namespace cobaltine
