/*
 * Keeps the images of one screen within a quota of bytes and a highest count, and names, finds and
 * deletes them. insertImage makes room first, then removes the older image of that name, and only
 * then books the new one. Deleting goes through deleteImages, which takes the placements along and
 * keeps the byte total and the numbers in step. Whatever asks which images are placed must settle
 * the waiting scroll first, since that may still remove placements.
 */
#include "engine/graphics/KittyGraphicsScreenState.h"

#include <algorithm>
#include <functional>
#include <iterator>
#include <tuple>

namespace cobaltine {

void KittyGraphicsScreenState::reset() {
    images_.clear();
    imageNumbers_.clear();
    placements_.clear();
    // A scroll still waiting must not move placements that come later. Tokens and placement names
    // count on.
    pending_ = {};
    totalImageBytes_ = 0;
    nextImageAccessTick_ = 1;
    nextImplicitImageId_ = firstImplicitImageId;
    noteChange();
}

KittyGraphicsImage* KittyGraphicsScreenState::findImage(std::uint32_t id) {
    const auto found = images_.find(id);
    return found == images_.end() ? nullptr : &found->second;
}

std::optional<std::uint32_t> KittyGraphicsScreenState::idOfNumber(std::uint32_t number) const {
    const auto found = imageNumbers_.find(number);
    return found == imageNumbers_.end() ? std::nullopt : std::optional(found->second);
}

std::optional<std::uint32_t> KittyGraphicsScreenState::findImage(const KittyGraphicsControl& control) {
    // A name that no image has falls back to the number, if there is one.
    if (control.imageId && findImage(*control.imageId)) return control.imageId;
    return control.imageNumber ? idOfNumber(*control.imageNumber) : std::nullopt;
}

/// Images with a number get low names, those without any high ones.
std::uint32_t KittyGraphicsScreenState::nameForImage(const KittyGraphicsControl& control) {
    if (control.imageId) return *control.imageId;
    if (control.imageNumber) {
        std::uint32_t free = 1;
        // The names come in order, so the first gap ends the walk: with 1, 2 and 4 taken it is 3.
        for (auto image = images_.begin(); image != images_.end() && image->first == free; ++image) ++free;
        return std::max(free, 1u);
    }
    while (nextImplicitImageId_ == 0 || images_.contains(nextImplicitImageId_)) ++nextImplicitImageId_;
    return nextImplicitImageId_++;
}

bool KittyGraphicsScreenState::insertImage(std::uint32_t id, KittyGraphicsImage image, std::int64_t quota) {
    // Nothing has changed yet when this fails, so the older image stays.
    if (!makeRoom(image.byteSize(), quota, id)) return false;
    deleteImage(id);
    touch(image);
    image.contentGeneration = noteChange();
    // Read before the image is moved away. The number is entered after deleteImage, which would
    // have erased it.
    totalImageBytes_ += image.byteSize();
    if (image.imageNumber) imageNumbers_[*image.imageNumber] = id;
    images_.emplace(id, std::move(image));
    return true;
}

bool KittyGraphicsScreenState::makeRoom(std::int64_t bytes, std::int64_t quota, std::uint32_t spared) {
    std::int64_t total = totalImageBytes_;
    std::int64_t count = std::ssize(images_) + (images_.contains(spared) ? 0 : 1);
    // Subtracting from the quota avoids an overflowing sum: with a quota of 100 and 30 bytes to
    // come, at most 70 may be in use.
    const auto isEnough = [&] { return quota - bytes >= total && count <= mostOfEach; };
    if (bytes <= quota && isEnough()) return true;

    settle();
    const std::vector<std::uint32_t> placed = placedImages();
    using Candidate = std::tuple<bool, bool, std::uint64_t, std::uint32_t>;
    std::vector<Candidate> candidates;
    candidates.reserve(images_.size());
    for (const auto& [id, image] : images_)
        if (id != spared)
            candidates.emplace_back(!image.transient, std::ranges::binary_search(placed, id),
                                    image.lastAccessTick, id);

    std::set<std::uint32_t> leaving;
    // The smallest tuple is on top, and false sorts before true: a transient image goes before a
    // lasting one, even if it is placed and was used later.
    std::ranges::make_heap(candidates, std::greater());
    while (!candidates.empty() && !isEnough()) {
        std::ranges::pop_heap(candidates, std::greater());
        const std::uint32_t id = std::get<3>(candidates.back());
        candidates.pop_back();
        total -= images_.at(id).byteSize();
        --count;
        leaving.insert(id);
    }
    // The images were only noted so far, so a failure deletes none.
    if (!isEnough()) return false;
    deleteImages(leaving);
    return true;
}

void KittyGraphicsScreenState::changeBytes(std::int64_t difference) {
    totalImageBytes_ = std::max<std::int64_t>(0, totalImageBytes_ + difference);
}

std::int64_t KittyGraphicsScreenState::frameCount() const {
    std::int64_t count = 0;
    for (const auto& [id, image] : images_)
        if (image.isAnimated()) count += std::ssize(image.animation.frames);
    return count;
}

void KittyGraphicsScreenState::deleteImages(const std::set<std::uint32_t>& ids) {
    removePlacements(
        [&](const KittyPlacementRecord& placement) { return ids.contains(placement.key.imageId); });
    for (const std::uint32_t id : ids) {
        const auto image = images_.find(id);
        if (image == images_.end()) continue;
        changeBytes(-image->second.byteSize());
        const std::optional<std::uint32_t> number = image->second.imageNumber;
        // The number may belong to a newer image by now, which keeps it.
        if (number && idOfNumber(*number) == id) imageNumbers_.erase(*number);
        images_.erase(image);
        noteChange();
    }
}

std::vector<std::uint32_t> KittyGraphicsScreenState::placedImages() const {
    std::vector<std::uint32_t> ids;
    ids.reserve(placements_.size());
    for (const KittyPlacementRecord& placement : placements_) ids.push_back(placement.key.imageId);
    // Sorted and without duplicates, as the binary search and the set difference need it.
    std::ranges::sort(ids);
    ids.erase(std::ranges::unique(ids).begin(), ids.end());
    return ids;
}

void KittyGraphicsScreenState::deleteUnplaced(const std::set<std::uint32_t>& ids) {
    settle();
    std::set<std::uint32_t> leaving;
    std::ranges::set_difference(ids, placedImages(), std::inserter(leaving, leaving.end()));
    deleteImages(leaving);
}

void KittyGraphicsScreenState::deleteUnplacedImages() {
    std::set<std::uint32_t> all;
    // The names are copied because deleting changes the map.
    for (const auto& [id, image] : images_) all.insert(id);
    deleteUnplaced(all);
}

} // namespace cobaltine
