#pragma once

#include "engine/view/TerminalView.h"

#include <QTimer>

namespace cobaltine {

/// Lets blinking text come and go, while there is any and somebody looks.
class TextBlink {
  public:
    explicit TextBlink(TerminalView::Parts& parts);

    void apply(bool hasBlinkingText);
    /// Whether there are eyes for it may have changed.
    void update();

  private:
    TerminalView::Parts& parts_;
    QTimer timer_;
    bool hasBlinkingText_ = false;
};

} // namespace cobaltine
