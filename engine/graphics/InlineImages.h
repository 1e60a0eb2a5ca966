#pragma once

#include "engine/graphics/ImageConfiguration.h"
#include "engine/graphics/InlineImage.h"
#include "engine/model/Bytes.h"
#include "engine/terminal/TerminalDelegate.h"

#include <optional>

namespace cobaltine {

class Terminal;

/// Decodes a file within the limits; a large photo may come out smaller than it is. Needs no terminal.
std::optional<InlineImage> decodeInlineImage(Bytes file, const InlineImageConfiguration& limits);

/// The cells of whoever shows the terminal.
struct ImageScreen {
    TerminalDelegate::CellSize cell; ///< in device pixels
    double scale = 1;                ///< device pixels in a point

    double cellWidth() const { return static_cast<double>(cell.width) / scale; } ///< in points
    double cellHeight() const { return static_cast<double>(cell.height) / scale; }
};

/// Puts a picture at the cursor, which ends up below it. Hosts answer `createImage` with this, and
/// `createImageFromBitmap` with the other one. The caller holds the terminal's lock.
void insertInlineImage(Terminal& terminal, InlineImage image,
                       const TerminalDelegate::ImagePlacement& placement, const ImageScreen& screen);
void insertBitmap(Terminal& terminal, platform::Picture bitmap, const ImageScreen& screen);

} // namespace cobaltine
