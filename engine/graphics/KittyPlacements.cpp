// The placements of a screen: their names, their parents, and how they follow the text.

#include "engine/graphics/KittyGraphicsScreenState.h"
#include "engine/graphics/KittyPlacementOrigins.h"

#include <algorithm>

namespace cobaltine {

// Carries out a waiting scroll first, so that the record found has its present rows. The pointer
// leads into placements_ and must not be kept across changes to it.
const KittyPlacementRecord* KittyGraphicsScreenState::findPlacement(const KittyPlacementKey& key) {
    settle();
    const auto found = std::ranges::find(placements_, key, &KittyPlacementRecord::key);
    return found == placements_.end() ? nullptr : &*found;
}

std::uint32_t KittyGraphicsScreenState::nameForPlacement(std::uint32_t imageId) {
    while (true) {
        // The counter may wrap around, so 0 and names still in use are passed over. A placement
        // that the program named has another key even with the same number, and doesn't get in the
        // way.
        const KittyPlacementKey key{
            .imageId = imageId, .placementId = nextPlacementId_++, .isAnonymous = true};
        if (key.placementId != 0 && !findPlacement(key)) return key.placementId;
    }
}

// A scroll from before must be carried out first, or it would move the new placement too. One with
// the same key is replaced, and the new one goes to the back, which keeps the oldest in front.
void KittyGraphicsScreenState::insertPlacement(KittyPlacementRecord placement) {
    settle();
    std::erase_if(placements_, [&](const KittyPlacementRecord& other) { return other.key == placement.key; });
    if (std::ssize(placements_) >= mostOfEach) {
        const KittyPlacementKey oldest = placements_.front().key;
        placements_.pop_front();
        // The costly search for orphans is needed only if something hung from the one that was
        // dropped.
        const bool isMissed =
            std::ranges::find(placements_, oldest, &KittyPlacementRecord::parent) != placements_.end();
        if (isMissed) removeOrphans();
    }
    placement.insertionOrder = placement.token = nextToken_++;
    placements_.push_back(placement);
    noteChange();
}

// One pass finds whole branches, as the origin of a grandchild also depends on each placement
// above it. The keys are gathered before anything is removed, because origins refers to the
// placements while it works.
std::set<std::uint32_t> KittyGraphicsScreenState::removeOrphans() {
    std::set<KittyPlacementKey> orphans;
    KittyPlacementOrigins origins(placements());
    for (const KittyPlacementRecord& placement : placements_)
        if (placement.parent && !origins.of(placement)) orphans.insert(placement.key);
    if (orphans.empty()) return {};
    return removePlacements(
        [&](const KittyPlacementRecord& placement) { return orphans.contains(placement.key); });
}

void KittyGraphicsScreenState::scroll(const CellArea& area, std::int64_t distance, std::int64_t cols) {
    if (placements_.empty()) return;
    // Scrolls of the same area add up and are carried out as one: three by 1 become one by 3. The
    // direction must be the same, since up by 2 and down by 2 don't cancel out: the first may cut
    // rows off for good, and a sum of 0 would cut none.
    const bool isSame = pending_.kind == PendingScroll::Kind::region && pending_.area == area &&
                        pending_.cols == cols && (pending_.distance > 0) == (distance > 0);
    if (!isSame) {
        settle();
        pending_ = {.kind = PendingScroll::Kind::region, .area = area, .cols = cols};
    }
    pending_.distance += distance;
}

void KittyGraphicsScreenState::rowsMoved(std::span<const RowMove> moves, std::int64_t lineCount) {
    if (placements_.empty() || moves.empty()) return;
    // The oldest line falls out of a full buffer, and the others move up.
    const std::int64_t last = moves.back().last;
    const bool isHistory = moves[0] == RowMove{0, 0, {}} &&
                           (last == 0 || (moves.size() == 2 && moves[1] == RowMove{1, last, -1}));
    if (!isHistory) {
        settle();
        return moveRows(moves, lineCount);
    }
    if (pending_.kind != PendingScroll::Kind::history || pending_.area.bottom != last) {
        settle();
        pending_ = {.kind = PendingScroll::Kind::history, .area = {.bottom = last}};
    }
    ++pending_.distance;
}

void KittyGraphicsScreenState::carryOutScroll() {
    // Emptied before anything moves, so that calls made from here on don't meet the same scroll
    // again. Any kind but a region is taken for history.
    const PendingScroll scroll = std::exchange(pending_, {});
    scroll.kind == PendingScroll::Kind::region ? scrollRegion(scroll) : scrollHistory(scroll);
}

/// The same as one line after the other: a placement that stands on the first lines goes all the way with
/// them, also with rows that lie below the last one.
void KittyGraphicsScreenState::scrollHistory(const PendingScroll& scroll) {
    const std::int64_t last = scroll.area.bottom;
    bool hasMoved = false;
    for (KittyPlacementRecord& placement : placements_) {
        // Children are left out here and in the other moves: their origin is worked out from the
        // parent, so moving them as well would count twice.
        if (!placement.isRooted() || placement.row > last) continue;
        hasMoved = true;
        placement.row -= scroll.distance;
        // Nothing is cut here, and the first row may become negative. From row 2 with 4 rows, a
        // distance of 3 leads to rows -1 to 2, which stays; a distance of 6 ends at row -1, and
        // the placement goes.
        if (placement.lastRow() < 0) placement.rows = 0;
    }
    if (hasMoved) removeEmpty();
}

/// Those that were moved away, after any were moved.
void KittyGraphicsScreenState::removeEmpty() {
    // Noted even if nothing is removed, since the rows have changed. The empty ones go before the
    // orphans are looked for, so that their children are found too.
    noteChange();
    removePlacements([](const KittyPlacementRecord& placement) { return placement.rows < 1; });
    removeOrphans();
}

void KittyGraphicsScreenState::scrollRegion(const PendingScroll& scroll) {
    const CellArea& area = scroll.area;
    bool hasMoved = false;
    for (KittyPlacementRecord& placement : placements_) {
        // Only what lies wholly in the area moves. Columns beyond the screen don't count: with 80
        // columns, a placement on columns 78 to 81 is inside an area that ends at 79.
        const bool isInside = placement.row >= area.top && placement.lastRow() <= area.bottom &&
                              placement.col >= area.left &&
                              std::min(scroll.cols - 1, placement.lastCol()) <= area.right;
        if (!placement.isRooted() || !isInside) continue;
        hasMoved = true;
        placement.row -= scroll.distance;
        // In an area from row 5, a placement of 4 rows at row 6 that goes up by 3 lands on row 3;
        // 2 rows are cut, and 2 are left from row 5 on. No more than all its rows are cut, and 0
        // rows mark it for removal.
        const std::int64_t above = std::min(area.top - placement.row, placement.rows);
        if (above > 0) placement.cutTop(above);
        const std::int64_t below = std::min(placement.lastRow() - area.bottom, placement.rows);
        if (below > 0) placement.cutBottom(below);
    }
    if (hasMoved) removeEmpty();
}

namespace {

/// Where rows went.
class RowMap {
  public:
    RowMap(std::span<const RowMove> moves, std::int64_t lineCount) : moves_(moves), lineCount_(lineCount) {}

    /// The new first row of something that stands on the rows from `first` to `last`: it keeps its distance
    /// from the first of them that is left. None when all are gone.
    std::optional<std::int64_t> follow(std::int64_t first, std::int64_t last) const {
        // Starts at 0 at the earliest, because history may have moved the first row above the
        // oldest line.
        for (std::int64_t row = std::max<std::int64_t>(first, 0); row <= last;) {
            // Finds the first move that ends at or after the row, which needs moves in ascending
            // order without overlaps.
            const auto move = std::ranges::lower_bound(moves_, row, {}, &RowMove::last);
            if (move == moves_.end() && row >= lineCount_) return std::nullopt; // below the last line
            if (move == moves_.end() || row < move->first) return first;
            // If something stands on rows 5 to 8, rows 3 to 6 are gone and 7 to 20 move by -4, row
            // 7 is the first one left. It goes to 3, and the new first row is 3 - 2 = 1.
            if (move->movedBy) return newRow(move, row) - (row - first);
            row = move->last + 1;
        }
        return std::nullopt;
    }

  private:
    /// Lines that became fewer must not push what stood on the last of them onto the next text.
    std::int64_t newRow(std::span<const RowMove>::iterator move, std::int64_t row) const {
        const std::int64_t moved = row + *move->movedBy;
        const auto next = move + 1;
        if (next == moves_.end()) return moved;
        const bool isNeighbour = next->first == move->last + 1;
        if (isNeighbour && !next->movedBy) return moved;
        // If rows 4 to 6 move by -1 and those from 7 on by -3, the next text begins at 4. Row 6
        // would land on 5, inside that text, and is held at 3, the only row left to the first
        // range.
        const std::int64_t nextText = move->last + 1 + (isNeighbour ? *next->movedBy : 0);
        return std::min(moved, std::max(nextText - 1, move->first + *move->movedBy));
    }

    std::span<const RowMove> moves_;
    std::int64_t lineCount_;
};

} // namespace

void KittyGraphicsScreenState::moveRows(std::span<const RowMove> moves, std::int64_t lineCount) {
    const RowMap rows(moves, lineCount);
    bool hasMoved = false;
    for (KittyPlacementRecord& placement : placements_) {
        if (!placement.isRooted()) continue;
        const auto row = rows.follow(placement.row, placement.lastRow());
        // None differs from any row, so a placement whose rows are all gone counts as moved and
        // gets removed.
        hasMoved |= row != placement.row;
        if (row)
            placement.row = *row;
        else
            placement.rows = 0;
    }
    if (hasMoved) removeEmpty();
}

} // namespace cobaltine
