#pragma once

#include <QColor>

namespace tidewell {

/// The colours that a terminal begins with, in the program's present theme.
struct TerminalColors {
    QColor background;
    QColor foreground;
    QColor caret;

    static const TerminalColors& present();
};

} // namespace tidewell
