#pragma once

#include <QCursor>
#include <cstdint>

namespace cobaltine {

/// Pointers that the desktop doesn't have, each in black with a white edge.
enum class DrawnCursor : std::uint8_t { contextMenu, cell, verticalText, zoomIn, zoomOut };

QCursor drawnCursor(DrawnCursor cursor);

} // namespace cobaltine
