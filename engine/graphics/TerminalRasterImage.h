#pragma once

#include "platform/canvas/Bitmap.h"

#include <atomic>
#include <cstdint>
#include <memory>
#include <mutex>
#include <span>

namespace cobaltine {

/// A picture that stands on lines, shared by all bands that were cut from it. It may lose its pixels while
/// somebody still refers to it.
class TerminalRasterImage {
  public:
    /// From straight RGBA. None unless the bytes fit the size and the size is within bounds.
    static std::shared_ptr<TerminalRasterImage> make(std::uint32_t id, std::int64_t width,
                                                     std::int64_t height, std::span<const std::uint8_t> rgba);
    TerminalRasterImage(std::uint32_t id, platform::Bitmap pixels);
    TerminalRasterImage(std::uint32_t id, std::shared_ptr<const platform::Bitmap> pixels);
    ~TerminalRasterImage();
    TerminalRasterImage(const TerminalRasterImage&) = delete;
    TerminalRasterImage& operator=(const TerminalRasterImage&) = delete;

    std::uint32_t id() const { return id_; }
    std::int64_t width() const { return width_; }
    std::int64_t height() const { return height_; }
    bool isOpaque() const { return isOpaque_; }

    /// None once they were discarded. Any thread may ask, and keep what it gets.
    std::shared_ptr<const platform::Bitmap> pixels() const;
    void discardPixels();

  private:
    friend class RasterPictures;

    std::int64_t byteSize() const { return width_ * height_ * 4; }

    const std::uint32_t id_;
    const std::int64_t width_;
    const std::int64_t height_;
    const bool isOpaque_;
    mutable std::mutex mutex_;
    std::shared_ptr<const platform::Bitmap> pixels_;
    std::shared_ptr<std::atomic<std::int64_t>> account_; ///< where the pixels are counted
};

} // namespace cobaltine
