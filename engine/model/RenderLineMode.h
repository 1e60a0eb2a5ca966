#pragma once

#include <cstdint>

namespace cobaltine {

/// How large a line is drawn: as usual, twice as wide, or as one half of a line twice as high.
enum class RenderLineMode : std::uint8_t { single, doubleWidth, doubledTop, doubledDown };

} // namespace cobaltine
