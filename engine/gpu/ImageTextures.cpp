/*
 * Gives each bitmap one GPU texture, found by the bitmap's address, and queues its pixels with the
 * frame that first asks for it.
 */
#include "engine/gpu/ImageTextures.h"

namespace cobaltine {

const std::shared_ptr<platform::GpuTexture>&
ImageTextures::of(const std::shared_ptr<const platform::Bitmap>& bitmap, platform::GpuFrame& frame) {
    Entry& entry = entries_[bitmap.get()];
    // Another bitmap may have got the memory of one that is gone.
    if (entry.texture && !entry.bitmap.expired()) return entry.texture;
    const int width = bitmap->width();
    const int height = bitmap->height();
    entry = {bitmap, gpu_.makeTexture(platform::GpuTexture::Format::color, width, height)};
    // The copy starts at row 0 and takes as many bytes as `pixels()` spans, so the rows have to
    // follow one another in memory.
    const auto* const bytes = reinterpret_cast<const std::uint8_t*>(bitmap->row(0));
    frame.uploads.push_back({.texture = entry.texture,
                             .place = {0, 0, width, height},
                             .pixels = {bytes, bytes + bitmap->pixels().size_bytes()}});
    return entry.texture;
}

void ImageTextures::forgetOld() {
    std::erase_if(entries_, [](const auto& item) { return item.second.bitmap.expired(); });
}

} // namespace cobaltine
