// Putting an image onto the screen.

#include "engine/graphics/KittyGraphicsCommand.h"
#include "engine/terminal/ControlFunctions.h"
#include "engine/terminal/CursorMotion.h"
#include "engine/terminal/Terminal.h"

#include <algorithm>
#include <cmath>

namespace cobaltine {

void KittyGraphicsCommand::put() {
    std::optional<std::uint32_t> id = control_.imageId;
    const auto numbered = control_.imageNumber ? screen_.idOfNumber(*control_.imageNumber) : std::nullopt;
    // An image found by its number wins over the id. The answer names the number only in that
    // case.
    if (numbered) id = numbered;
    KittyGraphicsImage* const image = id ? screen_.findImage(*id) : nullptr;
    if (!image) return sendError("ENOENT: image not found");
    screen_.touch(*image);
    // On failure place() has already sent the error, so nothing is answered here.
    if (place(*id)) sendOK({id, numbered ? control_.imageNumber : std::nullopt, control_.placementId});
}

// All checks come before insertPlacement(), so a refused command neither adds nor replaces a
// placement.
bool KittyGraphicsCommand::place(std::uint32_t imageId) {
    const auto fail = [&](KittyGraphicsError text) {
        sendError(text);
        return false;
    };
    const bool isVirtual = control_.unicodePlaceholder != 0;
    if (isVirtual && (control_.parentImageId || control_.parentPlacementId))
        return fail("EINVAL: virtual placement cannot refer to a parent");
    const auto parent = resolveParent(imageId);
    // Having no parent is no error: the result then holds an empty optional, which is why it is
    // looked into twice.
    if (!parent) return fail(parent.error());

    const Buffer& buffer = terminal_.buffer();
    KittyPlacementRecord placement;
    placement.col = buffer.x();
    // The buffer's y counts from the top of the screen, a placement's row from the oldest line.
    placement.row = buffer.y() + buffer.yBase();
    placement.zIndex = control_.zIndex;
    placement.isVirtual = isVirtual;
    if (*parent) {
        placement.parent = (*parent)->key;
        placement.parentOffsetH = control_.offsetH;
        placement.parentOffsetV = control_.offsetV;
        // This origin already includes the offsets of the command.
        placement.col = (*parent)->origin.col;
        placement.row = (*parent)->origin.row;
    }
    const KittyGraphicsImage& image = *screen_.findImage(imageId);
    if (const auto error = fit(placement, image)) return fail(*error);
    // Named only after it fits, so that a refused placement uses up no name.
    placement.key = {.imageId = imageId,
                     .placementId =
                         control_.placementId ? *control_.placementId : screen_.nameForPlacement(imageId),
                     .isAnonymous = !control_.placementId};
    screen_.insertPlacement(placement);
    if (image.animation.isPlaying()) kittyGraphicsScheduleAnimationTimer(terminal_);
    // Neither a virtual placement nor a child moves the cursor.
    if (placement.isRooted() && control_.cursorPolicy != 1) moveCursorBehind(placement);
    terminal_.updateFullScreen();
    return true;
}

namespace {

/// A length in pixels along with the cells that it takes.
struct Extent {
    // The pixels are those of the picture alone, while the cells also take in the offset before
    // it.
    double pixels = 0;
    double cells = 0;
};

/// What lies in one direction of a placement, in pixels.
struct Axis {
    std::int64_t source = 0;
    std::int64_t offset = 0;
    std::int64_t cell = 0;
    std::int64_t cells = 0; ///< as asked for, or 0
};

// The picture fills the cells from the offset on: 3 cells of 10 pixels with an offset of 4 leave
// 26 pixels.
Extent given(const Axis& axis) {
    return {static_cast<double>(std::max<std::int64_t>(axis.cell * axis.cells - axis.offset, 1)),
            static_cast<double>(axis.cells)};
}

// The other way round: 25 pixels after an offset of 4 reach to 29, which takes 3 cells of 10.
Extent derived(const Axis& axis, double pixels) {
    pixels = std::max(std::ceil(pixels), 1.0);
    const double cells =
        std::ceil((pixels + static_cast<double>(axis.offset)) / static_cast<double>(axis.cell));
    return {pixels, std::max(cells, 1.0)};
}

/// A side that wasn't given follows from the other one, or from the image's own size.
std::pair<Extent, Extent> extents(const Axis& x, const Axis& y) {
    // The product comes first: it is exact, and a quotient a hair too large would take another cell.
    const auto following = [](const Axis& from, const Axis& to) {
        // A source of 200 by 100 shown 26 pixels wide becomes 13 high. The source is at least 1
        // here, as fit() has refused anything less, so the division holds.
        return given(from).pixels * static_cast<double>(to.source) / static_cast<double>(from.source);
    };
    // With both sides given the picture is stretched to them; with one, it keeps its proportions.
    if (x.cells > 0 && y.cells > 0) return {given(x), given(y)};
    if (x.cells > 0) return {given(x), derived(y, following(x, y))};
    if (y.cells > 0) return {derived(x, following(y, x)), given(y)};
    return {derived(x, static_cast<double>(x.source)), derived(y, static_cast<double>(y.source))};
}

} // namespace

/// Which part of the image is shown, and how large.
std::optional<KittyGraphicsError> KittyGraphicsCommand::fit(KittyPlacementRecord& placement,
                                                            const KittyGraphicsImage& image) {
    // A length of 0 means all that is left. Of 100 pixels from 80 on, both 0 and 50 give 20; from
    // 120 on nothing is left, and the placement is refused.
    const auto cut = [](std::int64_t from, std::int64_t length, std::int64_t whole) {
        const std::int64_t rest = whole - std::min(from, whole);
        return length > 0 ? std::min(length, rest) : rest;
    };
    placement.sourceX = std::min(control_.cropX, image.width);
    placement.sourceWidth = cut(control_.cropX, control_.cropWidth, image.width);
    const std::int64_t sourceY = std::min(control_.cropY, image.height);
    const std::int64_t sourceHeight = cut(control_.cropY, control_.cropHeight, image.height);
    if (placement.sourceWidth < 1 || sourceHeight < 1) return "EINVAL: invalid source rectangle";
    placement.sourceY = static_cast<double>(sourceY);
    placement.sourceHeight = static_cast<double>(sourceHeight);

    constexpr KittyGraphicsError tooLarge = "EINVAL: placement dimensions too large";
    const std::int64_t mostCells = terminal_.options().kittyGraphics.maximumPlacementCells;
    // Checked before the sizes are multiplied below. A limit under 1 refuses every placement.
    if (mostCells < 1 || std::max(control_.columns, control_.rows) > mostCells) return tooLarge;

    const TerminalDelegate::CellSize cell =
        (terminal_.delegate() ? terminal_.delegate()->cellSizeInPixels(terminal_) : std::nullopt)
            .value_or(TerminalDelegate::CellSize{});
    // Without a cell size, pixels can't be turned into cells. The picture then fills the cells
    // asked for, or one in each direction not given, and the pixel offsets stay 0.
    if (cell.width < 1 || cell.height < 1) {
        placement.cols = std::max<std::int64_t>(control_.columns, 1);
        placement.rows = std::max<std::int64_t>(control_.rows, 1);
        placement.drawnColumns = static_cast<double>(placement.cols);
        placement.drawnRows = static_cast<double>(placement.rows);
        return std::nullopt;
    }
    // The offset must stay inside the first cell, so at most one pixel less than its size.
    placement.pixelOffsetX = std::min(control_.pixelOffsetX, cell.width - 1);
    placement.pixelOffsetY = std::min(control_.pixelOffsetY, cell.height - 1);
    const auto [width, height] =
        extents({placement.sourceWidth, placement.pixelOffsetX, cell.width, control_.columns},
                {sourceHeight, placement.pixelOffsetY, cell.height, control_.rows});
    const double most = static_cast<double>(mostCells);
    // A derived side can be too large though the given one was not: a source of 1 by 10000 in one
    // column of 10 by 20 pixels takes 5000 rows. Checked before the conversion to integers, and
    // written so that a NaN is refused too.
    if (!(width.cells <= most && height.cells <= most)) return tooLarge;
    placement.cols = static_cast<std::int64_t>(width.cells);
    placement.rows = static_cast<std::int64_t>(height.cells);
    placement.rowOffset = static_cast<double>(placement.pixelOffsetY) / static_cast<double>(cell.height);
    // May end within a cell: 25 pixels in cells of 10 are 2.5 columns drawn, while cols is 3.
    placement.drawnColumns = width.pixels / static_cast<double>(cell.width);
    placement.drawnRows = height.pixels / static_cast<double>(cell.height);
    return std::nullopt;
}

// The placement must have been inserted before, since moving down may scroll, and it has to go
// along with the text.
void KittyGraphicsCommand::moveCursorBehind(const KittyPlacementRecord& placement) {
    const std::int64_t end = placement.col + placement.cols;
    const bool fits = end < terminal_.cols();
    // At column 5 with 10 columns and 3 rows on a screen of 80, the cursor goes down 2 rows to
    // column 15, beside the last row. From column 75 it would end at 85, so it goes down 3 rows to
    // column 0, below the picture.
    for (std::int64_t i = fits ? 1 : 0; i < placement.rows; ++i) cmdIndex(terminal_);
    terminal_.buffer().setX(fits ? end : 0);
    restrictCursor(terminal_);
}

auto KittyGraphicsCommand::resolveParent(std::uint32_t imageId)
    -> std::expected<std::optional<Parent>, KittyGraphicsError> {
    // A parent placement named without its image is ignored.
    if (!control_.parentImageId) return std::nullopt;
    if (!screen_.findImage(*control_.parentImageId))
        return std::unexpected("ENOPARENT: parent image not found");
    const KittyPlacementRecord* const parent = chooseParent();
    if (!parent) return std::unexpected("ENOPARENT: parent placement not found");
    if (const auto error = checkChain(*parent, imageId)) return std::unexpected(*error);

    auto origin = KittyPlacementOrigins(screen_.placements()).of(*parent);
    if (!origin) return std::unexpected("ENOPARENT: parent placement not found");
    // The sum is tested here because KittyPlacementOrigins gives none for one that overflows, and
    // removeOrphans() would then take the placement away.
    if (__builtin_add_overflow(origin->col, control_.offsetH, &origin->col) ||
        __builtin_add_overflow(origin->row, control_.offsetV, &origin->row))
        return std::unexpected("EINVAL: placement offset overflow");
    return Parent{parent->key, *origin};
}

/// The one that was named, else the one with the lowest name, else the oldest.
const KittyPlacementRecord* KittyGraphicsCommand::chooseParent() {
    const std::uint32_t image = *control_.parentImageId;
    if (control_.parentPlacementId)
        return screen_.findPlacement({.imageId = image, .placementId = *control_.parentPlacementId});
    const KittyPlacementRecord* chosen = nullptr;
    for (const KittyPlacementRecord& placement : screen_.placements()) {
        if (placement.key.imageId != image) continue;
        // Placements are kept from oldest to newest, so among those without a name the first one
        // met stays. With an anonymous one, then 7, then 3, the choice passes to 7 and ends at 3.
        const bool isBetter =
            !chosen || (!placement.key.isAnonymous &&
                        (chosen->key.isAnonymous || placement.key.placementId < chosen->key.placementId));
        if (isBetter) chosen = &placement;
    }
    return chosen;
}

std::optional<KittyGraphicsError> KittyGraphicsCommand::checkChain(const KittyPlacementRecord& parent,
                                                                   std::uint32_t imageId) {
    // Only a named placement can already be in the chain, as it may replace one with the same key.
    // An anonymous one gets a fresh name, and nothing can hang from it yet.
    const auto isThis = [&](const KittyPlacementKey& key) {
        return control_.placementId && key == KittyPlacementKey{imageId, *control_.placementId, false};
    };
    if (isThis(parent.key)) return "EINVAL: placement cannot be its own parent";
    // Each step up takes one, and the eighth fails: a parent with 7 placements above it is
    // accepted, one with 8 is not. This also ends the walk if the chain runs in a circle.
    int budget = 8;
    for (const KittyPlacementRecord* at = &parent; at->parent;) {
        if (--budget == 0) return "ETOODEEP: parent chain too deep";
        if (isThis(*at->parent)) return "ECYCLE: parent chain creates a cycle";
        at = screen_.findPlacement(*at->parent);
        if (!at) return "ENOENT: parent chain ancestor not found";
    }
    return std::nullopt;
}

} // namespace cobaltine
