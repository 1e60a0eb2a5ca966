#pragma once

#include "platform/images/Picture.h"

namespace cobaltine {

/// A decoded picture that a program wants to see in its text. Its size is that of its own pixels at 72 dots
/// per inch, however many it was decoded with.
struct InlineImage {
    platform::Picture picture;
    double width = 0;
    double height = 0;
};

} // namespace cobaltine
