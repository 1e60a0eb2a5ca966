#include "engine/graphics/RasterPictures.h"

#include <algorithm>

namespace cobaltine {

namespace {

constexpr std::int64_t mostBytes = 128 << 20;

} // namespace

void RasterPictures::add(const std::shared_ptr<TerminalRasterImage>& picture) {
    if (picture->account_ || !picture->pixels()) return;
    if (byAge_.size() >= countToClean_) forgetTheDead();
    picture->account_ = bytes_;
    *bytes_ += picture->byteSize();
    byAge_.push_back(picture);
    while (*bytes_ > mostBytes && byAge_.size() > 1) {
        if (const auto oldest = byAge_.front().lock()) oldest->discardPixels();
        byAge_.pop_front();
    }
}

void RasterPictures::forgetTheDead() {
    std::erase_if(byAge_, [](const auto& picture) { return picture.expired(); });
    countToClean_ = std::max<std::size_t>(64, 2 * byAge_.size());
}

} // namespace cobaltine
