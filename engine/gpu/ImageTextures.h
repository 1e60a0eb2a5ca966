#pragma once

#include "platform/canvas/Bitmap.h"
#include "platform/gpu/GpuContext.h"

#include <map>
#include <memory>

namespace cobaltine {

/// Bitmaps that the GPU has, too, as long as somebody keeps them.
class ImageTextures {
  public:
    explicit ImageTextures(platform::GpuContext& gpu) : gpu_(gpu) {}

    /// A new one is written with the frame.
    const std::shared_ptr<platform::GpuTexture>& of(const std::shared_ptr<const platform::Bitmap>& bitmap,
                                                    platform::GpuFrame& frame);
    void forgetOld();

  private:
    struct Entry {
        std::weak_ptr<const platform::Bitmap> bitmap;
        std::shared_ptr<platform::GpuTexture> texture;
    };
    platform::GpuContext& gpu_;
    std::map<const platform::Bitmap*, Entry> entries_;
};

} // namespace cobaltine
