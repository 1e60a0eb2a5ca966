#pragma once

#include <string>

namespace platform {

/// Plays a sound of the desktop's theme by its name there, like "dialog-warning". Returns at once; where
/// there is no sound, nothing happens.
void playEventSound(std::string name);

} // namespace platform
