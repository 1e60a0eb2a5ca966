#pragma once

#include "engine/interaction/PointerEvent.h"
#include "engine/reports/MouseReports.h"
#include "engine/terminal/TerminalDelegate.h"

namespace cobaltine {

/// Points from the upper left corner of the window.
struct WindowPoint {
    double x = 0;
    double y = 0;
};

/// Finds the cell under the pointer. It counts in the screen's own pixels: at fractional scales, points miss
/// the edges of cells by a hair.
struct PointerGrid {
    TerminalDelegate::CellSize cell;
    double scale = 1; ///< pixels in a point

    /// The view's corner has been painted at the nearest pixel, and the pointer is within one.
    PointerPlace place(WindowPoint pointer, WindowPoint corner = {}) const;
    /// How far the pointer moves, in pixels, before a press within one cell becomes a drag.
    double dragDistance() const;

    // The caller holds the terminal's lock.

    /// Where a program is told that the pointer is: always on the screen.
    MousePoint screenPoint(const Terminal& terminal, const PointerPlace& place) const;
};

/// The cell of the buffer's ring at a place, or the nearest one. Above the view there is the scrollback. The
/// caller holds the terminal's lock.
Position ringCell(const Terminal& terminal, const PointerPlace& place);

} // namespace cobaltine
