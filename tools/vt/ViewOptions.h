#pragma once

#include "engine/frames/FrameViewState.h"
#include "tools/vt/Options.h"

namespace vt {

/// What every command takes that paints a view.
struct ViewOptions {
    GridSize size;
    std::string font; ///< empty for what the system prefers for text in columns
    double points = 13;
    double scale = 1;

    /// False when the option is none of these.
    bool take(std::string_view name, OptionReader& options);
    /// White on black, and else with the settings of a new view.
    cobaltine::FrameViewState view() const;
    cobaltine::TerminalOptions terminal() const;
};

} // namespace vt
