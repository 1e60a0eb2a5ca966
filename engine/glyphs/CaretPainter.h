#pragma once

#include "engine/glyphs/FramePainter.h"
#include "engine/glyphs/TerminalPicture.h"

#include <memory>
#include <optional>

namespace cobaltine {

struct PaintedCaret {
    platform::PixelRect place;
    std::shared_ptr<const platform::Bitmap> picture;
};

/// The cells under a snapshot's cursor, in its picture; nothing while that is out of view.
platform::PixelRect caretCells(const TerminalSnapshot& snapshot);

/// Draws the caret at a snapshot's cursor. A block shows, in its own colours, just what the row shows there.
/// None where there is no cursor to be seen.
std::optional<PaintedCaret> paintCaret(const TerminalSnapshot& snapshot, const TerminalPicture::Caret& caret,
                                       FramePainter& painter);

} // namespace cobaltine
