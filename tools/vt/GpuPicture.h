#pragma once

#include "engine/frames/TerminalRenderOwner.h"
#include "engine/gpu/FrameRenderer.h"
#include "platform/canvas/Bitmap.h"

#include <QJsonObject>
#include <memory>

namespace vt {

/// Lets the GPU draw the frames of a view, and compares them with the painter's.
class GpuPicture {
  public:
    /// Stops with a message when there is no device.
    explicit GpuPicture(cobaltine::TerminalRenderOwner& owner);

    void draw() { owner_.drawWithRenderer(); }
    std::shared_ptr<const platform::Bitmap> shown() { return surface_->newest(); }
    /// How far the last frame is from what the painter painted.
    QJsonObject comparedWith(const platform::Bitmap& painted);

  private:
    cobaltine::TerminalRenderOwner& owner_;
    std::shared_ptr<cobaltine::GpuSurface> surface_ = std::make_shared<cobaltine::GpuSurface>();
    std::shared_ptr<cobaltine::FrameRenderer> renderer_;
};

} // namespace vt
