#pragma once

#include "app/shell/SingleInstance.h"

class QWidget;

namespace tidewell {

/// Brings the window before those of other programs, for a person who started the program again.
void bringToFront(QWidget& window, const LaunchToken& token);

} // namespace tidewell
