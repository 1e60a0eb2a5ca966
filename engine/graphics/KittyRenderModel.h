#pragma once

#include "engine/graphics/KittyGraphicsRenderSnapshot.h"

#include <cstdint>
#include <functional>

namespace cobaltine {

class Terminal;

/// What painters need of the images on the screen that is shown. The caller holds the terminal's lock.
KittyGraphicsRenderSnapshot kittyGraphicsRenderSnapshot(Terminal& terminal);

/// Brings a snapshot up to date and tells the rows of the view that look different now, first and last. It
/// costs nothing when no image has changed; `viewMoved` says that the rows may be others than before.
void updateKittyGraphicsRenderSnapshot(KittyGraphicsRenderSnapshot& snapshot, Terminal& terminal,
                                       bool viewMoved,
                                       const std::function<void(std::int64_t, std::int64_t)>& rowsChanged);

} // namespace cobaltine
