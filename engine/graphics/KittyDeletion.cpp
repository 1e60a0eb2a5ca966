// What programs delete.

#include "engine/graphics/KittyGraphicsCommand.h"
#include "engine/graphics/KittyPlacementOrigins.h"
#include "engine/terminal/Terminal.h"

namespace cobaltine {

// Picks the placements that the mode letter means, removes them, and collects the ids of the
// images concerned. A capital letter goes on to offer those images for deletion; a small one
// leaves their data alone.
void KittyGraphicsCommand::remove() {
    const char mode = control_.deleteMode.value_or('a');
    const bool freesImages = mode >= 'A' && mode <= 'Z';
    // Sets the bit that turns a capital into its small letter: 'A' (0x41) becomes 'a' (0x61).
    const char what = static_cast<char>(mode | 0x20);
    if (what == 'f') return removeFrame();

    using Record = KittyPlacementRecord;
    const Buffer& buffer = terminal_.buffer();
    const std::int64_t screenTop = buffer.yBase();
    const std::int64_t column = control_.cropX - 1;
    // Cells are counted from 1 on the screen, placements from 0 over the whole buffer. With yBase
    // 100, y=3 means row 102.
    const std::int64_t row = control_.cropY - 1 + screenTop;
    const bool hasColumn = control_.cropX >= 1;
    const bool hasRow = control_.cropY >= 1;
    const auto isAt = [&](const Record& it, std::int64_t x, std::int64_t y) {
        return it.coversColumn(x) && it.coversRow(y);
    };

    std::set<std::uint32_t> images;
    // The test sees a copy with its resolved position, as a placement may stand relative to
    // another. Keys are gathered first, so that no removal disturbs the origins still to be worked
    // out. Virtual placements and those without an origin are passed over.
    const auto removeVisible = [&](auto&& isMeant) {
        std::set<KittyPlacementKey> keys;
        KittyPlacementOrigins origins(screen_.placements());
        for (Record placement : screen_.placements()) {
            const auto origin = origins.of(placement);
            if (placement.isVirtual || !origin) continue;
            placement.col = origin->col;
            placement.row = origin->row;
            if (isMeant(placement)) keys.insert(placement.key);
        }
        images = screen_.removePlacements([&](const Record& it) { return keys.contains(it.key); });
    };
    const auto removeOfImage = [&](std::optional<std::uint32_t> id) {
        if (!id) return;
        screen_.removePlacements([&](const Record& it) {
            return it.key.imageId == *id &&
                   (!control_.placementId || it.clientPlacementId() == *control_.placementId);
        });
        // Even when no placement matched, so that a capital letter also reaches an image that has
        // none.
        images.insert(*id);
    };

    // Compared at the end, to redraw only after a change.
    const std::uint64_t before = screen_.generation();
    switch (what) {
    case 'a':
        // Anything that touches the screen counts, even if it begins left of column 0. With 24
        // rows and screenTop 100, the rows are 100 to 123.
        removeVisible([&](const Record& it) {
            return it.col < terminal_.cols() && it.lastCol() >= 0 &&
                   it.meetsRows(screenTop, screenTop + terminal_.rows() - 1);
        });
        break;
    case 'i':
        if (!control_.imageId) return;
        removeOfImage(control_.imageId);
        break;
    case 'n':
        removeOfImage(control_.imageNumber ? screen_.idOfNumber(*control_.imageNumber) : std::nullopt);
        break;
    case 'c':
        removeVisible([&](const Record& it) { return isAt(it, buffer.x(), buffer.y() + screenTop); });
        break;
    case 'p':
        if (!hasColumn || !hasRow) return;
        removeVisible([&](const Record& it) { return isAt(it, column, row); });
        break;
    case 'q':
        if (!hasColumn || !hasRow) return;
        removeVisible(
            [&](const Record& it) { return isAt(it, column, row) && it.zIndex == control_.zIndex; });
        break;
    case 'x':
        if (!hasColumn) return;
        removeVisible([&](const Record& it) { return it.coversColumn(column); });
        break;
    case 'y':
        if (!hasRow) return;
        removeVisible([&](const Record& it) { return it.coversRow(row); });
        break;
    case 'z': removeVisible([&](const Record& it) { return it.zIndex == control_.zIndex; }); break;
    case 'r': {
        // Here x and y are the first and last image id, not a cell. Without x the range starts at
        // 0, which is no image's name.
        if (!hasRow || control_.cropY < control_.cropX) return;
        const auto isInRange = [&](std::int64_t id) { return control_.cropX <= id && id <= control_.cropY; };
        images = screen_.removePlacements([&](const Record& it) { return isInRange(it.key.imageId); });
        // Images without a placement aren't found by the removal above.
        for (const auto& [id, image] : screen_.images())
            if (isInRange(id)) images.insert(id);
        break;
    }
    default: return;
    }
    // Merged before the deletion, so that the images of orphans are offered too.
    images.merge(screen_.removeOrphans());
    if (freesImages) screen_.deleteUnplaced(images);
    if (screen_.generation() != before) terminal_.updateFullScreen();
}

void KittyGraphicsCommand::removeFrame() {
    const std::optional<std::uint32_t> id = screen_.findImage(control_);
    if (!id) return;
    KittyGraphicsImage& image = *screen_.findImage(*id);
    KittyGraphicsAnimation& animation = image.animation;
    // With no separate frames to take away, only the capital letter does something: it deletes the
    // image itself.
    if (!image.isAnimated()) {
        if (control_.deleteMode != 'F') return;
        screen_.deleteImage(*id);
        return terminal_.updateFullScreen();
    }
    const std::int64_t count = std::ssize(animation.frames);
    // The frame number counts from 1 and is held within the frames there are: of 4 frames, r=9
    // removes index 3, and r=0 index 0.
    const std::int64_t removed = std::max<std::int64_t>(std::min(count, control_.rows), 1) - 1;
    animation.frames.erase(animation.frames.begin() + removed);
    screen_.changeBytes(-image.frameBytes());
    const auto current = static_cast<std::int64_t>(animation.currentIndex);
    // Keeps the same frame current if a later one was shown. If the current one went, its
    // successor takes over, or the new last one: with 4 frames, current 3 and removed 3 give 2.
    animation.currentIndex =
        static_cast<std::size_t>(current > removed ? current - 1 : std::min(current, count - 2));
    if (!image.isAnimated()) animation.becomeStill();
    image.contentGeneration = screen_.noteChange();
    terminal_.updateFullScreen();
}

} // namespace cobaltine
