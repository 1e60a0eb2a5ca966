#pragma once

#include <algorithm>

namespace platform {

/// Whole device pixels of a picture, counted from its upper left corner.
struct PixelRect {
    int x = 0;
    int y = 0;
    int width = 0;
    int height = 0;

    int maxX() const { return x + width; }
    int maxY() const { return y + height; }
    bool isEmpty() const { return width <= 0 || height <= 0; }

    PixelRect united(const PixelRect& other) const {
        if (isEmpty()) return other;
        if (other.isEmpty()) return *this;
        const int left = std::min(x, other.x);
        const int top = std::min(y, other.y);
        return {left, top, std::max(maxX(), other.maxX()) - left, std::max(maxY(), other.maxY()) - top};
    }
    PixelRect intersected(const PixelRect& other) const {
        const int left = std::max(x, other.x);
        const int top = std::max(y, other.y);
        const PixelRect common{left, top, std::min(maxX(), other.maxX()) - left,
                               std::min(maxY(), other.maxY()) - top};
        return common.isEmpty() ? PixelRect{} : common;
    }

    bool operator==(const PixelRect&) const = default;
};

} // namespace platform
