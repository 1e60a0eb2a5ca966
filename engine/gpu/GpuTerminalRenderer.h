#pragma once

#include "engine/frames/TerminalSnapshot.h"

#include <cstdint>
#include <memory>
#include <semaphore>

namespace cobaltine {

struct GpuDrawableFrame;

/// What a render owner knows of a renderer that draws its frames on the GPU.
///
/// Frames are handed over and drawn under the owner's render-state lock.
class GpuTerminalRenderer {
  public:
    virtual ~GpuTerminalRenderer() = default;

    /// The frame to draw next. The drawing takes it; one that comes earlier takes its place.
    std::shared_ptr<const TerminalSnapshot> preparedSnapshot;

    /// Draws into the next frame of the renderer's own surface unless it gets one. With a frame still on the
    /// GPU, or nothing prepared, it does nothing yet.
    virtual void draw(GpuDrawableFrame* drawable) = 0;

    /// Free while no frame is on the GPU. Given back by the thread that hears of the frame's end, and which
    /// may outlive the renderer.
    const std::shared_ptr<std::binary_semaphore> frameSlot = std::make_shared<std::binary_semaphore>(1);

    /// Frames that went to the GPU. From any thread.
    virtual std::int64_t completedRenderCount() const = 0;
};

} // namespace cobaltine
