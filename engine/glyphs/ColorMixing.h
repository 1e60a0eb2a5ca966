#pragma once

#include "platform/Color.h"

namespace cobaltine {

/// What one colour looks like over another.
platform::Color composited(const platform::Color& top, const platform::Color& bottom);

/// Half way between two colours, as opaque as the first.
platform::Color averaged(const platform::Color& color, const platform::Color& other);

} // namespace cobaltine
