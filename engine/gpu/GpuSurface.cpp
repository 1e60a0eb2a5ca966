/*
 * Passes bitmaps from the drawing to the showing side by swapping pointers under a lock, so no
 * pixels are copied. A bitmap is used again while its size fits.
 */
#include "engine/gpu/GpuSurface.h"

#include <utility>

namespace cobaltine {

GpuDrawableFrame GpuSurface::nextFrame(int width, int height) {
    const std::lock_guard lock(mutex_);
    if (!drawn_ || drawn_->width() != width || drawn_->height() != height)
        drawn_ = std::make_shared<platform::Bitmap>(width, height);
    return {drawn_};
}

void GpuSurface::finish() {
    {
        const std::lock_guard lock(mutex_);
        if (!drawn_) return; // it was forgotten meanwhile
        finished_.swap(drawn_);
        hasNewer_ = true;
    }
    // Called after the lock is released, so the callback may use this surface without a deadlock.
    if (onFinished) onFinished();
}

std::shared_ptr<const platform::Bitmap> GpuSurface::newest() {
    const std::lock_guard lock(mutex_);
    if (std::exchange(hasNewer_, false)) shown_.swap(finished_);
    return shown_;
}

void GpuSurface::forget() {
    const std::lock_guard lock(mutex_);
    shown_.reset();
    finished_.reset();
    drawn_.reset();
    hasNewer_ = false;
}

} // namespace cobaltine
