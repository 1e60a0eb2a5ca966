/*
 * Passes what the terminal asks on to its kitty images, sixel handler and clipboard. The primary
 * and the alternate screen keep separate image states, so each call that touches images has to
 * reach the right one. Where placements are removed, the images left without one are deleted
 * afterwards.
 */
#include "engine/graphics/GraphicsServices.h"

#include "engine/graphics/KittyClipboardProtocol.h"
#include "engine/graphics/KittyGraphicsCommand.h"
#include "engine/graphics/SixelDcsHandler.h"
#include "engine/terminal/Terminal.h"

namespace cobaltine {

void GraphicsServices::handleCommand(Terminal& terminal, Bytes command) {
    handleKittyGraphics(terminal, command);
}

std::unique_ptr<DcsHandler> GraphicsServices::sixelHandler(Terminal& terminal) {
    return std::make_unique<SixelDcsHandler>(
        terminal, SixelLimits{.maximumDimension = terminal.options().inlineImages.maximumPixelDimension});
}

void GraphicsServices::handleClipboard(Terminal& terminal, Bytes payload) {
    terminal.clipboard->handle(payload);
}

void GraphicsServices::resetClipboard(Terminal& terminal) {
    terminal.clipboard->reset();
}

void GraphicsServices::clearAll(Terminal& terminal) {
    KittyGraphicsState& kitty = terminal.graphics->kitty;
    kitty.pending.reset();
    kitty.primary.reset();
    kitty.alternate.reset();
    terminal.markRowDirty(terminal.buffer().scrollTop());
    terminal.markRowDirty(terminal.buffer().scrollBottom());
}

void GraphicsServices::clearAlternateScreen(Terminal& terminal) {
    KittyGraphicsScreenState& screen = terminal.graphics->kitty.alternate;
    // Images count as unplaced only once their placements are gone, so this comes first.
    screen.removePlacements([](const KittyPlacementRecord&) { return true; });
    screen.deleteUnplacedImages();
}

void GraphicsServices::screenSwitched(Terminal& terminal) {
    // True when the switch led to the alternate screen, which so starts without old images. On the
    // way back no images are dropped, and only the timer is seen to.
    if (terminal.isCurrentBufferAlternate()) clearAlternateScreen(terminal);
    kittyGraphicsScheduleAnimationTimer(terminal);
}

void GraphicsServices::removePlacements(Terminal& terminal, std::int64_t firstRow, std::int64_t lastRow) {
    KittyGraphicsScreenState& screen = terminal.graphics->screen(terminal);
    screen.removePlacements([&](const KittyPlacementRecord& placement) {
        // Placements that are not rooted are passed over here even if they lie in these rows.
        // `removeOrphans` then drops those whose parent went, before unplaced images are looked
        // for.
        return placement.isRooted() && placement.meetsRows(firstRow, lastRow);
    });
    screen.removeOrphans();
    screen.deleteUnplacedImages();
}

bool GraphicsServices::hasPlacements(const Terminal& terminal) {
    return terminal.graphics->screen(terminal).mayHavePlacements();
}

void GraphicsServices::scrollPlacements(Terminal& terminal, const CellArea& area, std::int64_t delta) {
    terminal.graphics->screen(terminal).scroll(area, delta, terminal.cols());
}

void GraphicsServices::rowsMoved(Terminal& terminal, const Buffer& buffer, std::span<const RowMove> moves) {
    // The buffer's address decides, not the screen in use, so moves in a hidden buffer reach its
    // own images.
    KittyGraphicsState& kitty = terminal.graphics->kitty;
    (&buffer == &terminal.altBuffer() ? kitty.alternate : kitty.primary)
        .rowsMoved(moves, buffer.lines().count());
}

} // namespace cobaltine
