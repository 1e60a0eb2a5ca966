#pragma once

#include "platform/canvas/Bitmap.h"

#include <array>
#include <functional>
#include <memory>
#include <mutex>

namespace cobaltine {

/// A picture that a renderer draws next.
struct GpuDrawableFrame {
    std::shared_ptr<platform::Bitmap> picture;
};

/// Where a renderer's frames arrive: three bitmaps, of which one is shown, one is finished, and one is being
/// drawn. So no frame lacks one, and no one sees an unfinished one. Usable from any thread.
class GpuSurface {
  public:
    /// Only one frame at a time is drawn.
    GpuDrawableFrame nextFrame(int width, int height);
    /// It is the newest one now. Calls `onFinished` on the same thread.
    void finish();

    /// The newest finished picture, which stays as it is until the next call. None before the first frame.
    std::shared_ptr<const platform::Bitmap> newest();

    /// There is none until a later frame is finished: not the one that is being drawn.
    void forget();

    /// On the GPU's thread, so it may only post a job. Set before the first frame.
    std::function<void()> onFinished;

  private:
    std::mutex mutex_;
    std::shared_ptr<platform::Bitmap> shown_;
    std::shared_ptr<platform::Bitmap> finished_;
    std::shared_ptr<platform::Bitmap> drawn_;
    bool hasNewer_ = false;
};

} // namespace cobaltine
