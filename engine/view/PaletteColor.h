#pragma once

#include "platform/Color.h"

#include <QPalette>
#include <QWidget>

namespace cobaltine {

/// A colour of the desktop, as the widget has it.
inline platform::Color paletteColor(const QWidget& widget, QPalette::ColorRole role) {
    const QColor color = widget.palette().color(role);
    return {.red = color.redF(), .green = color.greenF(), .blue = color.blueF(), .alpha = color.alphaF()};
}

inline QColor qColor(const platform::Color& color) {
    return QColor::fromRgbF(static_cast<float>(color.red), static_cast<float>(color.green),
                            static_cast<float>(color.blue), static_cast<float>(color.alpha));
}

} // namespace cobaltine
