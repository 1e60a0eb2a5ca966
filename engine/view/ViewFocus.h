#pragma once

#include "engine/view/TerminalView.h"

#include <Qt>

namespace cobaltine {

/// Whether the keyboard is the view's, and who must know.
class ViewFocus {
  public:
    explicit ViewFocus(TerminalView::Parts& parts) : parts_(parts) {}

    bool hasFocus() const { return hasFocus_; }
    void gained() { set(true); }
    void lost(Qt::FocusReason reason);
    /// Tells the program, if it wants to know, and the caret.
    void update();

  private:
    void set(bool hasFocus);

    TerminalView::Parts& parts_;
    bool hasFocus_ = false;
};

} // namespace cobaltine
