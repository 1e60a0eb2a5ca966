#include "platform/images/ScaledPicture.h"

#include <algorithm>
#include <cmath>

namespace platform {

namespace {

/// Red, green, blue and alpha, the colours multiplied with it.
using Sum [[gnu::vector_size(16)]] = float;

Sum weighted(const std::uint8_t* rgba, float weight) {
    const float alpha = rgba[3] * weight;
    const float factor = alpha / 255;
    return Sum{rgba[0] * factor, rgba[1] * factor, rgba[2] * factor, alpha};
}

std::uint32_t packed(Sum sum) {
    const auto channel = [&](int index) {
        return static_cast<std::uint32_t>(std::min(sum[index] + 0.5F, 255.0F));
    };
    return channel(3) << 24 | channel(0) << 16 | channel(1) << 8 | channel(2);
}

/// What the pixels of one side become: which part of each falls into which new one.
class Reduction {
  public:
    Reduction(std::int64_t from, std::int64_t to)
        : step_(static_cast<double>(to) / static_cast<double>(from)), last_(to - 1) {}

    /// Calls the body with the new pixel and the share of it that the old one makes up, at most twice.
    template <typename Body>
    void forEachPart(std::int64_t old, Body&& body) const {
        const double start = static_cast<double>(old) * step_;
        const double end = start + step_;
        const auto first = static_cast<std::int64_t>(start);
        const double edge = static_cast<double>(first + 1);
        if (end <= edge || first >= last_)
            return body(std::min(first, last_), static_cast<float>(end - start));
        body(first, static_cast<float>(edge - start));
        body(first + 1, static_cast<float>(end - edge));
    }

  private:
    double step_;
    std::int64_t last_;
};

Bitmap reduced(const Picture& picture, std::int64_t width, std::int64_t height) {
    const Reduction columns(picture.width, width);
    const Reduction rows(picture.height, height);
    Bitmap bitmap(static_cast<int>(width), static_cast<int>(height));
    std::vector<Sum> row(static_cast<std::size_t>(width));
    // Rows that are not complete yet. An old row reaches two new ones at most.
    std::vector<Sum> sums(static_cast<std::size_t>(width));
    std::int64_t current = 0;
    const auto finish = [&] {
        std::transform(sums.begin(), sums.end(), bitmap.row(static_cast<int>(current)), packed);
        std::ranges::fill(sums, Sum{});
    };
    for (std::int64_t y = 0; y < picture.height; ++y) {
        std::ranges::fill(row, Sum{});
        const std::uint8_t* pixel = picture.rgba.data() + y * picture.width * 4;
        for (std::int64_t x = 0; x < picture.width; ++x, pixel += 4)
            columns.forEachPart(x, [&](std::int64_t column, float share) {
                row[static_cast<std::size_t>(column)] += weighted(pixel, share);
            });
        rows.forEachPart(y, [&](std::int64_t into, float share) {
            if (into != current) finish();
            current = into;
            for (std::size_t x = 0; x < row.size(); ++x) sums[x] += row[x] * share;
        });
    }
    finish();
    return bitmap;
}

} // namespace

Bitmap bitmapOf(const Picture& picture, std::int64_t mostColumns, std::int64_t mostRows) {
    const std::int64_t width = std::clamp<std::int64_t>(mostColumns, 1, picture.width);
    const std::int64_t height = std::clamp<std::int64_t>(mostRows, 1, picture.height);
    if (width != picture.width || height != picture.height) return reduced(picture, width, height);
    return Bitmap::fromRgba(picture.rgba, static_cast<int>(width), static_cast<int>(height));
}

} // namespace platform
