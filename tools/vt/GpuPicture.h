#pragma once

#include "engine/frames/TerminalRenderOwner.h"
#include "engine/gpu/FrameRenderer.h"
#include "platform/canvas/Bitmap.h"

#include <QJsonObject>
#include <memory>

namespace vt {

/// How far what a renderer drew last is from what the painter painted.
QJsonObject comparison(cobaltine::FrameRenderer& renderer, const platform::Bitmap* drawn,
                       const platform::Bitmap& painted);

/// Lets the GPU draw the frames of a view, and compares them with the painter's.
class GpuPicture {
  public:
    /// Stops with a message when there is no device.
    explicit GpuPicture(cobaltine::TerminalRenderOwner& owner);

    void draw() { owner_.drawWithRenderer(); }
    std::shared_ptr<const platform::Bitmap> shown() { return surface_->newest(); }
    QJsonObject comparedWith(const platform::Bitmap& painted) {
        return comparison(*renderer_, shown().get(), painted);
    }

  private:
    cobaltine::TerminalRenderOwner& owner_;
    std::shared_ptr<cobaltine::GpuSurface> surface_ = std::make_shared<cobaltine::GpuSurface>();
    std::shared_ptr<cobaltine::FrameRenderer> renderer_;
};

} // namespace vt
