#pragma once

#include "platform/Color.h"
#include "platform/canvas/Bitmap.h"
#include "platform/text/Font.h"

#include <functional>
#include <memory>
#include <string>
#include <string_view>

namespace cobaltine {

/// An address with a mark behind it, cut until it fits. The end of the host, which says whose address it is,
/// and the mark always stay.
std::string shortenedAddress(std::string_view address, std::string_view mark, double room,
                             const std::function<double(char32_t)>& width);

/// The label that tells where a link leads.
struct LinkLabel {
    std::string address;
    std::string mark;
    double room = 0;  ///< in points
    double scale = 1; ///< device pixels in a point
    platform::Font font;
    platform::Color text;
    platform::Color ground;

    std::shared_ptr<const platform::Bitmap> paint() const;
};

} // namespace cobaltine
