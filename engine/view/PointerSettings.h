#pragma once

#include "engine/interaction/CopyAndPaste.h"

namespace cobaltine {

/// How a view's user wants the mouse.
struct PointerSettings {
    bool allowMouseReporting = true; ///< programs may have buttons and the wheel
    double scrollSensitivity = 1;    ///< times what the desktop says; at least 0.05
    CopyOnSelectMode copyOnSelect = CopyOnSelectMode::primarySelection;

    bool operator==(const PointerSettings&) const = default;
};

} // namespace cobaltine
