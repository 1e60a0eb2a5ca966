#include "engine/glyphs/ScaledPictures.h"

#include "platform/canvas/Canvas.h"

#include <algorithm>

namespace cobaltine {

namespace {

using platform::Bitmap;
using platform::PixelRect;

constexpr std::size_t byteLimit = 128 << 20;
constexpr std::int64_t largestWhole = 8 << 20; ///< in pixels

/// Every so many pixels of a part, across and down.
struct Steps {
    int x = 1;
    int y = 1;
};

Bitmap cutOut(const PicturePixels& from, const PixelRect& part, Steps steps) {
    if (const auto* const rgba = std::get_if<PicturePixels::Rgba>(&from.pixels)) {
        const Bitmap::Sampling sampling{.part = part, .stepX = steps.x, .stepY = steps.y};
        return Bitmap::fromRgba(**rgba, from.width, sampling);
    }
    const Bitmap& bitmap = *std::get<std::shared_ptr<const Bitmap>>(from.pixels);
    Bitmap cut(part.width / steps.x, part.height / steps.y);
    for (int y = 0; y < cut.height(); ++y)
        for (int x = 0; x < cut.width(); ++x)
            cut.row(y)[x] = bitmap.row(part.y + y * steps.y)[part.x + x * steps.x];
    return cut;
}

/// Four pixels for one, in both directions, are enough to mix it from. So a small copy of a large picture
/// costs what its own size costs, and thousands of them don't hold up the window.
int stepFor(int from, int to) {
    return std::max(1, from / (4 * to));
}

Bitmap drawn(const ScaledPictures::Request& request, const PixelRect& shown) {
    const PixelRect& part = request.part;
    if (request.width == part.width && request.height == part.height)
        return cutOut(request.from, {part.x + shown.x, part.y + shown.y, shown.width, shown.height}, {});
    const Steps steps{stepFor(part.width, request.width), stepFor(part.height, request.height)};
    Bitmap scaled(shown.width, shown.height);
    platform::Canvas canvas(scaled);
    canvas.draw(cutOut(request.from, part, steps), {.x = -double(shown.x),
                                                    .y = double(shown.maxY() - request.height),
                                                    .width = double(request.width),
                                                    .height = double(request.height)});
    return scaled;
}

} // namespace

std::shared_ptr<const void> PicturePixels::owner() const {
    return std::visit([](const auto& kept) { return std::shared_ptr<const void>(kept); }, pixels);
}

ScaledPictures::Picture ScaledPictures::scaled(const Request& request) {
    const PixelRect whole{0, 0, request.width, request.height};
    const bool isSmall = std::int64_t{request.width} * request.height <= largestWhole;
    const PixelRect shown = isSmall ? whole : request.shown.intersected(whole);
    const std::shared_ptr<const void> owner = request.from.owner();
    const PixelRect& part = request.part;
    const Key key{owner.get(),    part.x,  part.y,  part.width,  part.height, request.width,
                  request.height, shown.x, shown.y, shown.width, shown.height};
    Entry& entry = entries_[key];
    // Another picture may have got the memory of one that is gone.
    if (!entry.bitmap || entry.owner.expired()) {
        if (entry.bitmap) bytes_ -= entry.bytes();
        entry.owner = owner;
        entry.bitmap = std::make_shared<const Bitmap>(drawn(request, shown));
        bytes_ += entry.bytes();
    }
    entry.lastUse = ++uses_;
    const Picture picture{entry.bitmap, shown.x, shown.y};
    if (bytes_ > byteLimit) makeRoom();
    return picture;
}

/// For a good while, so that it isn't done for each picture.
void ScaledPictures::makeRoom() {
    std::vector<std::uint64_t> uses;
    uses.reserve(entries_.size());
    for (const auto& [key, entry] : entries_) uses.push_back(entry.lastUse);
    const auto middle = uses.begin() + std::ssize(uses) / 2;
    std::ranges::nth_element(uses, middle);
    std::erase_if(entries_, [&, oldest = *middle](const auto& item) {
        const Entry& entry = item.second;
        if (!entry.owner.expired() && entry.lastUse > oldest) return false;
        bytes_ -= entry.bytes();
        return true;
    });
}

} // namespace cobaltine
