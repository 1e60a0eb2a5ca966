#include "engine/view/ViewClipboard.h"

#include "engine/reports/OscServices.h"
#include "engine/view/TerminalViewParts.h"

namespace cobaltine {

void ViewClipboard::requested(const std::string& selection) {
    wanted_ = selection;
    if (*leave_ == Leave::given) return send();
    if (*leave_ != Leave::unknown || !parts_.owner) return;
    *leave_ = Leave::asked;
    const auto answer = [this, leave = std::weak_ptr(leave_)](bool isAllowed) {
        if (!leave.expired()) answered(isAllowed); // else the program is gone, or the view
    };
    parts_.owner->clipboardReadRequested(parts_.view, answer);
}

/// The first answer counts.
void ViewClipboard::answered(bool isAllowed) {
    if (*leave_ != Leave::asked) return;
    *leave_ = isAllowed ? Leave::given : Leave::refused;
    if (isAllowed) send();
}

/// The owner may take its time, and the program may end meanwhile.
void ViewClipboard::send() {
    const std::weak_ptr leave = leave_;
    const std::string selection = wanted_;
    const auto content =
        parts_.owner ? parts_.owner->clipboardRead(parts_.view, clipboardLocation(selection)) : std::nullopt;
    if (!content || leave.expired()) return;
    parts_.locked([&](Terminal& terminal) { completeClipboardRead(terminal, selection, *content); });
}

} // namespace cobaltine
