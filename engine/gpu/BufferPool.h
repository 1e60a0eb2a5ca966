#pragma once

#include "platform/gpu/GpuContext.h"

#include <cstddef>
#include <map>
#include <memory>
#include <vector>

namespace cobaltine {

/// Buffers on the GPU for the records of rows and frames. Those that nobody needs any more are used again.
///
/// The GPU's thread works in order, so a new frame may write where the one before, still under way, has its
/// records.
class BufferPool {
  public:
    using Buffer = std::shared_ptr<platform::GpuBuffer>;

    explicit BufferPool(platform::GpuContext& gpu) : gpu_(gpu) {}

    /// With room for so many floats. Within a frame nobody else gets it.
    Buffer take(std::size_t floats);
    /// The same, for this frame alone.
    Buffer takeForFrame(std::size_t floats);
    /// What a former frame needed.
    void giveBack(Buffer buffer);
    /// Keeps a few buffers of each size for the frames to come.
    void endFrame();

  private:
    platform::GpuContext& gpu_;
    std::map<std::size_t, std::vector<Buffer>> idle_; ///< by capacity
    std::vector<Buffer> ofFrame_;
};

} // namespace cobaltine
