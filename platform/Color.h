#pragma once

namespace platform {

/// A colour in the sRGB colour space. Components run from 0 to 1 and are not premultiplied.
struct Color {
    double red = 0;
    double green = 0;
    double blue = 0;
    double alpha = 1;

    bool operator==(const Color&) const = default;
};

} // namespace platform
