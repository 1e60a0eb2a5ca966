#include "engine/gpu/RowCache.h"

#include <algorithm>
#include <utility>

namespace cobaltine {

namespace {

/// Whether the row looks the same wherever it stands: nothing but its own line decides about it.
bool hasOnlyText(const TerminalSnapshot& snapshot, std::size_t index) {
    const TerminalSnapshot::Row& row = *snapshot.rows[index];
    const std::int64_t absoluteRow = snapshot.firstRow + std::int64_t(index);
    const auto& link = snapshot.style.linkHighlightRange;
    const bool isFound = index < snapshot.searchMatchRows.size() && !snapshot.searchMatchRows[index].empty();
    return !row.bidiLayout && row.images.empty() && snapshot.kitty.placements.empty() && !isFound && !link &&
           !snapshot.renderContext->selection.columns(absoluteRow);
}

} // namespace

void RowCache::begin(const TerminalSnapshot& snapshot) {
    before_ = std::exchange(now_, {});
    if (std::exchange(appearance_, snapshot.appearanceRevision) != snapshot.appearanceRevision)
        before_.clear();
}

std::optional<GpuRow> RowCache::take(const TerminalSnapshot& snapshot, std::size_t index) {
    const Entry wanted = entryOf(snapshot, index);
    const auto isIt = [&](const Entry& entry) {
        if (!entry.row) return false;
        if (entry.revision == wanted.revision) return true;
        return entry.line == wanted.line && entry.generation == wanted.generation && entry.mayMove &&
               wanted.mayMove && entry.showsBlinkingText == wanted.showsBlinkingText;
    };
    if (index < before_.size() && isIt(before_[index])) return std::exchange(before_[index].row, {});
    const auto found = std::ranges::find_if(before_, isIt);
    return found == before_.end() ? std::nullopt : std::exchange(found->row, {});
}

void RowCache::keep(const TerminalSnapshot& snapshot, std::size_t index, GpuRow row) {
    Entry entry = entryOf(snapshot, index);
    entry.row = std::move(row);
    now_.push_back(std::move(entry));
}

void RowCache::clear() {
    before_.clear();
    now_.clear();
}

RowCache::Entry RowCache::entryOf(const TerminalSnapshot& snapshot, std::size_t index) {
    const TerminalSnapshot::Row& row = *snapshot.rows[index];
    return {.line = row.sourceIdentity,
            .generation = row.sourceGeneration,
            .revision = row.revision,
            .mayMove = hasOnlyText(snapshot, index),
            .showsBlinkingText = snapshot.style.textBlinkVisible,
            .row = {}};
}

} // namespace cobaltine
