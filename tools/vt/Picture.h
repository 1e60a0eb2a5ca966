#pragma once

#include "tools/vt/Command.h"

namespace vt {

/// Writes what a window would show, as a picture in a file.
extern const Command pictureCommand;

} // namespace vt
