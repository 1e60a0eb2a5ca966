#pragma once

#include "tools/vt/Command.h"

namespace vt {

/// Shows how links from a terminal's text are judged, one JSON object a line.
extern const Command link;

} // namespace vt
