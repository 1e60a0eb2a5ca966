#pragma once

#include <cstdint>

namespace cobaltine {

/// How the records of a frame reach the GPU.
enum class GpuBufferingMode : std::uint8_t {
    perRowPersistent,   ///< each row keeps its own there, and only changed ones are written
    perFrameAggregated, ///< those of all rows are put together and written for each frame
};

/// How letters mix with what lies below them.
enum class GpuTextBlending : std::uint8_t {
    native,
    linearCorrected, ///< dark text a little bolder, light text a little finer
};

} // namespace cobaltine
