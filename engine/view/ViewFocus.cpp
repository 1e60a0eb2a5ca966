#include "engine/view/ViewFocus.h"

#include "engine/view/TerminalViewParts.h"

namespace cobaltine {

void ViewFocus::set(bool hasFocus) {
    hasFocus_ = hasFocus;
    update();
}

void ViewFocus::lost(Qt::FocusReason reason) {
    parts_.keyboard.releaseAll();
    if (reason == Qt::ActiveWindowFocusReason) parts_.pointer.windowLost();
    // A menu only borrows the keyboard.
    if (reason == Qt::PopupFocusReason || reason == Qt::MenuBarFocusReason) return;
    set(false);
}

void ViewFocus::update() {
    if (!parts_.isActive()) return;
    if (!hasFocus_) parts_.keyboard.router.focusLost();
    parts_.locked([&](Terminal& terminal) {
        if (terminal.reportedFocus != hasFocus_) terminal.setTerminalFocus(hasFocus_);
    });
    parts_.frames.caret.setFocus(hasFocus_);
    parts_.frames.request();
}

} // namespace cobaltine
