#pragma once

#include "tools/vt/Command.h"

namespace vt {

/// Measures how fast a view is painted while a terminal takes what stands in files.
int benchPainting(Arguments arguments);

} // namespace vt
