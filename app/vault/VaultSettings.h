#pragma once

#include "platform/Settings.h"

#include <cstdint>
#include <string>

/// What the person may choose about the vault.
namespace tidewell::setting {

using platform::Setting;

inline const Setting<std::string> serverURL{"serverURL", "https://sync.tidewell.invalid/"};
inline constexpr Setting<bool> syncEnabled{"syncEnabled", true};
inline constexpr Setting<bool> touchIDEnabled{"touchIDEnabled", true};
inline constexpr Setting<std::int64_t> autoLockMinutes{"autoLockMinutes", 30}; ///< 0 or less: never
inline constexpr Setting<double> fontSize{"fontSize", 13.0};

} // namespace tidewell::setting
