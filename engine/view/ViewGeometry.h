#pragma once

#include "engine/frames/FrameViewState.h"
#include "engine/frames/PreparedFrame.h"
#include "engine/terminal/TerminalDelegate.h"
#include "platform/Geometry.h"
#include "platform/text/Font.h"

namespace cobaltine {

/// The cells of a view. Whatever is counted in them is counted in device pixels, for which points are too
/// coarse at fractional scales.
struct ViewGeometry {
    double scale = 1;    ///< device pixels in a point
    platform::Size cell; ///< in points
    TerminalDelegate::CellSize cellPixels;

    static ViewGeometry of(const platform::Font& font, double lineSpacing, double scale);

    /// The whole cells in a view of this size in points, at least one each way.
    FrameTerminalSize wholeCells(platform::Size view) const;
    /// The same, but never less than a terminal has.
    FrameTerminalSize grid(platform::Size view) const;
    /// The smallest size that shows this grid.
    platform::Size sizeFor(FrameTerminalSize grid) const;
    /// View space: it ends at the edges of the picture, which has whole pixels.
    platform::Rect bounds(platform::Size view) const;
    /// Puts them into what a frame is drawn with.
    void fill(FrameViewState& state, platform::Size view) const;

    bool operator==(const ViewGeometry&) const = default;
};

} // namespace cobaltine
