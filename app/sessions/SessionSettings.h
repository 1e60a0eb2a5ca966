#pragma once

#include "platform/Settings.h"

/// What the person may choose about sessions. Read anew at each use.
namespace tidewell::setting {

using platform::Setting;

inline constexpr Setting<bool> commandGuard{"commandGuard", true};
inline constexpr Setting<bool> soundOnLongCommands{"soundOnLongCommands", true};
inline constexpr Setting<double> longCommandSeconds{"longCommandSeconds", 10.0};

} // namespace tidewell::setting
