#pragma once

#include "engine/glyphs/TerminalPicture.h"
#include "engine/view/ProgressMotion.h"

namespace cobaltine {

/// The bar along the upper edge of a view, while a program is busy with a long task.
struct ProgressBar {
    static constexpr double height = 3; ///< in points

    const ProgressMotion& motion;
    platform::Duration now{};
    platform::Color color;
    double width = 0; ///< in points
    double viewHeight = 0;
    double scale = 1;

    TerminalPicture::LayerContent layer() const;
    /// Pauses and errors have colours of their own.
    static platform::Color colorOf(ProgressReportState state, const platform::Color& tint);
};

} // namespace cobaltine
