#pragma once

#include "platform/PixelRect.h"
#include "platform/canvas/Bitmap.h"

#include <cstdint>
#include <map>
#include <memory>
#include <tuple>
#include <variant>
#include <vector>

namespace cobaltine {

/// Pixels that somebody else owns: straight RGBA, so many in a row, or a bitmap.
struct PicturePixels {
    using Rgba = std::shared_ptr<const std::vector<std::uint8_t>>;
    std::variant<Rgba, std::shared_ptr<const platform::Bitmap>> pixels;
    int width = 0;

    std::shared_ptr<const void> owner() const;
};

/// Keeps pictures at the size at which they are shown, however often. What was shown longest ago makes room
/// for others.
class ScaledPictures {
  public:
    struct Request {
        PicturePixels from;
        platform::PixelRect part; ///< of these pixels; nothing beyond its edges is seen
        int width = 0;            ///< at which the part is shown
        int height = 0;
        /// What is wanted of it at least. More than a few million pixels are never made at once.
        platform::PixelRect shown;
    };
    struct Picture {
        std::shared_ptr<const platform::Bitmap> bitmap;
        int x = 0; ///< of its upper left corner within the whole
        int y = 0;
    };
    Picture scaled(const Request& request);

  private:
    using Key = std::tuple<const void*, int, int, int, int, int, int, int, int, int, int>;
    struct Entry {
        std::weak_ptr<const void> owner;
        std::shared_ptr<const platform::Bitmap> bitmap;
        std::uint64_t lastUse = 0;

        std::size_t bytes() const { return bitmap->pixels().size_bytes(); }
    };

    void makeRoom();

    std::map<Key, Entry> entries_;
    std::size_t bytes_ = 0;
    std::uint64_t uses_ = 0;
};

} // namespace cobaltine
