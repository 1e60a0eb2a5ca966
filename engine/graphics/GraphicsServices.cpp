#include "engine/graphics/GraphicsServices.h"

namespace cobaltine {

void GraphicsServices::handleCommand(Terminal&, Bytes) {}
std::unique_ptr<DcsHandler> GraphicsServices::sixelHandler(Terminal&) {
    return nullptr;
}
void GraphicsServices::handleClipboard(Terminal&, Bytes) {}
void GraphicsServices::resetClipboard(Terminal&) {}
void GraphicsServices::clearAll(Terminal&) {}
void GraphicsServices::clearAlternateScreen(Terminal&) {}
void GraphicsServices::screenSwitched(Terminal&) {}
void GraphicsServices::removePlacements(Terminal&, std::int64_t, std::int64_t) {}
bool GraphicsServices::hasPlacements(const Terminal&) {
    return false;
}
void GraphicsServices::scrollPlacements(Terminal&, const CellArea&, std::int64_t) {}
void GraphicsServices::rowsMoved(Terminal&, const Buffer&, std::span<const RowMove>) {}

} // namespace cobaltine
