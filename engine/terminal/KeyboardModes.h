#pragma once

#include "engine/process/KittyKeyboardFlags.h"

#include <vector>

namespace cobaltine {

/// The kitty keyboard flags of one screen, and those that programs pushed away.
struct KeyboardModes {
    KittyKeyboardFlags flags;
    std::vector<KittyKeyboardFlags> stack;
};

} // namespace cobaltine
