#pragma once

#include "engine/model/BufferOwner.h"
#include "engine/model/Bytes.h"
#include "engine/terminal/DcsHandler.h"
#include "engine/terminal/SelectionRegistry.h"

#include <cstdint>
#include <memory>
#include <span>

namespace cobaltine {

class Terminal;

/// What a terminal asks of its images and of the kitty clipboard.
struct GraphicsServices {
    /// An APC string without its "G".
    static void handleCommand(Terminal& terminal, Bytes command);
    static std::unique_ptr<DcsHandler> sixelHandler(Terminal& terminal);
    /// The payload of OSC 5522.
    static void handleClipboard(Terminal& terminal, Bytes payload);
    static void resetClipboard(Terminal& terminal);

    static void clearAll(Terminal& terminal);
    /// Drops what stood on the alternate screen, and the images that nothing shows any more.
    static void clearAlternateScreen(Terminal& terminal);
    static void screenSwitched(Terminal& terminal);
    static void removePlacements(Terminal& terminal, std::int64_t firstRow, std::int64_t lastRow);

    static bool hasPlacements(const Terminal& terminal);
    /// The cells of the area moved up by `delta`, or down when it is negative.
    static void scrollPlacements(Terminal& terminal, const CellArea& area, std::int64_t delta);
    static void rowsMoved(Terminal& terminal, const Buffer& buffer, std::span<const RowMove> moves);
};

} // namespace cobaltine
