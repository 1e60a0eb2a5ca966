#pragma once

#include <cstdint>

namespace cobaltine {

/// Which links stand out: the one under the pointer or all that programs made, always or only while the link
/// key is held.
enum class LinkHighlightMode : std::uint8_t { hover, hoverWithModifier, always, alwaysWithModifier };

} // namespace cobaltine
