#pragma once

#include "engine/graphics/KittyGraphicsControl.h"
#include "engine/graphics/KittyGraphicsImage.h"
#include "engine/graphics/KittyPlacementRecord.h"
#include "engine/model/BufferOwner.h"
#include "engine/terminal/SelectionRegistry.h"

#include <cstdint>
#include <deque>
#include <map>
#include <set>
#include <span>
#include <vector>

namespace cobaltine {

/// Numbers the states of a terminal's images, so that whoever shows them sees that something changed.
class KittyGenerations {
  public:
    /// Never 0.
    std::uint64_t next() {
        if (++last_ == 0) ++last_;
        return last_;
    }

  private:
    std::uint64_t last_ = 0;
};

/// The images that programs sent to one screen, and where they stand on it.
class KittyGraphicsScreenState {
  public:
    /// Of images, of placements, and of the frames of animations: everything walks through them.
    static constexpr std::int64_t mostOfEach = 4096;

    explicit KittyGraphicsScreenState(KittyGenerations& generations) : generations_(generations) {}

    /// Whoever changes anything says so. Returns the new generation.
    std::uint64_t noteChange() { return generation_ = generations_.next(); }
    std::uint64_t generation() const { return generation_; }
    /// Forgets everything but the names that must never come again.
    void reset();

    // Images

    std::map<std::uint32_t, KittyGraphicsImage>& images() { return images_; }
    KittyGraphicsImage* findImage(std::uint32_t id);
    std::optional<std::uint32_t> idOfNumber(std::uint32_t number) const;
    /// By name, or by number.
    std::optional<std::uint32_t> findImage(const KittyGraphicsControl& control);
    /// Counts as a use, which keeps the image longer.
    void touch(KittyGraphicsImage& image) { image.lastAccessTick = nextImageAccessTick_++; }

    std::uint32_t nameForImage(const KittyGraphicsControl& control);
    /// Takes the place of an older image of that name. False when the quota has no room for it.
    bool insertImage(std::uint32_t id, KittyGraphicsImage image, std::int64_t quota);
    /// Lets images go until so many bytes are free: first transient ones, then those that nothing shows, then
    /// the ones that were used least recently.
    bool makeRoom(std::int64_t bytes, std::int64_t quota, std::uint32_t spared);
    /// After frames came or went.
    void changeBytes(std::int64_t difference);
    std::int64_t frameCount() const;

    /// With their placements.
    void deleteImages(const std::set<std::uint32_t>& ids);
    void deleteImage(std::uint32_t id) { deleteImages({id}); }
    void deleteUnplaced(const std::set<std::uint32_t>& ids);
    void deleteUnplacedImages();

    // Placements. The oldest come first.

    const std::deque<KittyPlacementRecord>& placements() {
        settle();
        return placements_;
    }
    /// Without looking at what scrolled away just now.
    bool mayHavePlacements() const { return !placements_.empty(); }

    const KittyPlacementRecord* findPlacement(const KittyPlacementKey& key);
    std::uint32_t nameForPlacement(std::uint32_t imageId);
    void insertPlacement(KittyPlacementRecord placement);
    /// Returns the images that they showed.
    template <typename Predicate>
    std::set<std::uint32_t> removePlacements(Predicate&& isLeaving);
    /// Placements whose parents are gone, with all that hang from them.
    std::set<std::uint32_t> removeOrphans();

    // What moves with the text

    /// Lines of the area moved up by `distance`, or down when it is negative. Placements that lie inside it
    /// move with them and lose what leaves it.
    void scroll(const CellArea& area, std::int64_t distance, std::int64_t cols);
    /// `lineCount` is how many lines there are now.
    void rowsMoved(std::span<const RowMove> moves, std::int64_t lineCount);

  private:
    /// One and the same scroll, repeated. It is not carried out before somebody looks: a flood of line feeds
    /// must not walk through all placements for each of them.
    struct PendingScroll {
        enum class Kind { none, region, history };
        Kind kind = Kind::none;
        CellArea area;
        std::int64_t cols = 0;
        std::int64_t distance = 0;
    };
    void settle() {
        if (pending_.kind != PendingScroll::Kind::none) carryOutScroll();
    }
    void carryOutScroll();
    void scrollRegion(const PendingScroll& scroll);
    void scrollHistory(const PendingScroll& scroll);
    void removeEmpty();
    void moveRows(std::span<const RowMove> moves, std::int64_t lineCount);
    /// Their names in order, each once.
    std::vector<std::uint32_t> placedImages() const;

    KittyGenerations& generations_;
    std::uint64_t generation_ = 0;

    std::map<std::uint32_t, KittyGraphicsImage> images_;
    std::map<std::uint32_t, std::uint32_t> imageNumbers_; ///< the latest image of each number
    std::int64_t totalImageBytes_ = 0;
    std::uint32_t nextImplicitImageId_ = firstImplicitImageId;
    std::uint64_t nextImageAccessTick_ = 1;
    static constexpr std::uint32_t firstImplicitImageId = 0x8000'0000;

    std::deque<KittyPlacementRecord> placements_;
    std::uint32_t nextPlacementId_ = 1;
    std::uint64_t nextToken_ = 1;
    PendingScroll pending_;
};

template <typename Predicate>
std::set<std::uint32_t> KittyGraphicsScreenState::removePlacements(Predicate&& isLeaving) {
    settle();
    std::set<std::uint32_t> images;
    const auto leaves = [&](const KittyPlacementRecord& placement) {
        if (!isLeaving(placement)) return false;
        images.insert(placement.key.imageId);
        return true;
    };
    // The oldest mostly go first, and without them nothing has to move.
    while (!placements_.empty() && leaves(placements_.front())) placements_.pop_front();
    std::erase_if(placements_, leaves);
    if (!images.empty()) noteChange();
    return images;
}

} // namespace cobaltine
