#pragma once

#include "engine/view/BellPolicy.h"
#include "engine/view/TerminalView.h"

#include <QTimer>

namespace cobaltine {

/// Answers a program's bell with light. Sound is the owner's business.
class ViewBell {
  public:
    explicit ViewBell(TerminalView::Parts& parts);

    BellPolicy policy;

    void ring();
    void flash();
    /// Shows as much of the light as the time says.
    void timePassed();

  private:
    TerminalView::Parts& parts_;
    BellFlashes flashes_;
    QTimer timer_;
};

} // namespace cobaltine
