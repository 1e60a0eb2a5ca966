#pragma once

#include <QColor>

namespace cobaltine {
class TerminalView;
}

namespace tidewell {

/// The colours that a terminal begins with, in the program's present theme.
struct TerminalColors {
    QColor background;
    QColor foreground;
    QColor caret;

    static const TerminalColors& present();

    /// The program that runs there is told of them, too.
    void applyTo(cobaltine::TerminalView& view) const;
};

} // namespace tidewell
