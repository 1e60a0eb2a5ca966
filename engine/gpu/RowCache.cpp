/*
 * Hands rows of the last frame on to the next, so that unchanged ones need no new recording.
 * `begin` makes the current entries the old ones, `take` and `keep` then run in pairs from the top
 * row down, and what `end` still finds among the old ones is no longer shown.
 */
#include "engine/gpu/RowCache.h"

#include <algorithm>
#include <utility>

namespace cobaltine {

void RowCache::begin(const TerminalSnapshot& snapshot) {
    before_.swap(now_);
    now_.clear();
    now_.reserve(snapshot.rows.size());
    const Appearance appearance = appearanceOf(*snapshot.renderContext);
    if (std::exchange(appearance_, appearance) != appearance) before_.clear();
}

std::optional<GpuRow> RowCache::take(const TerminalSnapshot& snapshot, std::size_t index) {
    // The entry is added on a miss, too, since `keep` writes to the last one.
    const Entry& wanted = now_.emplace_back(entryOf(snapshot, index));
    const auto isIt = [&](const Entry& entry) { return entry.row && entry.looksLike(wanted); };
    // The same place is tried first, which spares a still screen the search; after scrolling, the
    // search finds rows elsewhere. A row that was taken leaves its entry empty, and `isIt` then
    // passes that over.
    if (index < before_.size() && isIt(before_[index])) return std::exchange(before_[index].row, {});
    const auto found = std::ranges::find_if(before_, isIt);
    return found == before_.end() ? std::nullopt : std::exchange(found->row, {});
}

void RowCache::clear() {
    before_.clear();
    now_.clear();
}

bool RowCache::Entry::looksLike(const Entry& other) const {
    if (line != other.line || generation != other.generation) return false; // or another terminal's revision
    // Revision 7 still serves for revision 9 when both are only text with equal marks. With equal
    // revisions the marks are not compared.
    return revision == other.revision || (hasOnlyText && other.hasOnlyText && marks == other.marks);
}

RowCache::Appearance RowCache::appearanceOf(const SnapshotRenderContext& context) {
    const SnapshotStyle& style = context.style;
    // In the other modes the key is left out, so pressing it does not throw the rows away.
    const bool needsLinkKey = style.linkHighlightMode == LinkHighlightMode::hoverWithModifier ||
                              style.linkHighlightMode == LinkHighlightMode::alwaysWithModifier;
    return {.identity = context.identity,
            .cols = context.cols,
            .customBlockGlyphs = context.customBlockGlyphs,
            .antiAliasCustomBlockGlyphs = context.antiAliasCustomBlockGlyphs,
            .enableOsc8Hyperlinks = style.enableOsc8Hyperlinks,
            .isLinkKeyDown = needsLinkKey && style.commandActive,
            .linkHighlightMode = style.linkHighlightMode};
}

RowCache::Marks RowCache::marksOf(const TerminalSnapshot& snapshot, std::size_t index) {
    const std::int64_t row = snapshot.firstRow + std::int64_t(index);
    Marks marks{.selection = snapshot.renderContext->selection.columns(row),
                .link = {},
                .matches = {},
                .blinkIsHidden = snapshot.rows[index]->hasBlinkingText && !snapshot.style.textBlinkVisible};
    if (const auto& link = snapshot.style.linkHighlightRange)
        for (const LinkMatch::RowRange& part : *link)
            if (part.row == row) marks.link.push_back(part.range);
    if (index < snapshot.searchMatchRows.size()) marks.matches = snapshot.searchMatchRows[index];
    return marks;
}

RowCache::Entry RowCache::entryOf(const TerminalSnapshot& snapshot, std::size_t index) {
    const TerminalSnapshot::Row& row = *snapshot.rows[index];
    // One kitty placement anywhere in the snapshot makes `hasOnlyText` false for its every row.
    return {.line = row.sourceIdentity,
            .generation = row.sourceGeneration,
            .revision = row.revision,
            .hasOnlyText = !row.bidiLayout && row.images.empty() && snapshot.kitty.placements.empty(),
            .marks = marksOf(snapshot, index),
            .row = {}};
}

} // namespace cobaltine
