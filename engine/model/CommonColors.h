#pragma once

#include "engine/model/Attribute.h"

namespace cobaltine {

/// The attribute in colours that many cells share: those of the palette stay, and direct ones are rounded to
/// four steps a channel. A full arena may still have room for such attributes.
Attribute inCommonColors(Attribute attribute);

} // namespace cobaltine
