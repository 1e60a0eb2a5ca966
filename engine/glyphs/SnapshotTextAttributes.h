#pragma once

#include "engine/model/Attribute.h"
#include "platform/Color.h"
#include "platform/text/Font.h"

#include <optional>

namespace cobaltine {

/// How a cell's text is drawn.
struct SnapshotTextAttributes {
    platform::Font font;
    platform::Color foregroundColor; ///< after the contrast step
    platform::Color backgroundColor;
    platform::Color shapeColor;         ///< of box lines, blocks and the like: before the contrast step
    bool hasExplicitBackground = false; ///< anything but the view's own background
    UnderlineStyle underlineStyle = UnderlineStyle::none;
    platform::Color underlineColor;
    std::optional<platform::Color> strikethroughColor;
    /// Fills a selected cell or a match, over the background.
    std::optional<platform::Color> selectionBackgroundColor;

    bool operator==(const SnapshotTextAttributes&) const = default;
};

} // namespace cobaltine
