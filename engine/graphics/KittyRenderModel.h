#pragma once

#include "engine/graphics/KittyGraphicsRenderSnapshot.h"

namespace cobaltine {

class Terminal;

/// What painters need of the images on the screen that is shown. The caller holds the terminal's lock.
KittyGraphicsRenderSnapshot kittyGraphicsRenderSnapshot(Terminal& terminal);

} // namespace cobaltine
