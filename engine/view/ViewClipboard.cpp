#include "engine/view/ViewClipboard.h"

#include "engine/reports/OscServices.h"
#include "engine/view/TerminalViewParts.h"

namespace cobaltine {

void ViewClipboard::requested(const Request& request) {
    if (permission_ == Permission::given) return send(request);
    if (permission_ != Permission::unknown || !parts_.owner) return;
    permission_ = Permission::asked;
    const auto answer = [weak = std::weak_ptr<const ViewToken>(parts_.token), request](bool isAllowed) {
        const auto token = weak.lock();
        if (token && token->view) token->view->parts().clipboard.answered(request, isAllowed);
    };
    parts_.owner->clipboardReadRequested(parts_.view, answer);
}

/// The first answer counts.
void ViewClipboard::answered(const Request& request, bool isAllowed) {
    if (permission_ != Permission::asked) return;
    permission_ = isAllowed ? Permission::given : Permission::refused;
    if (isAllowed) send(request);
}

void ViewClipboard::send(const Request& request) {
    const auto content = parts_.owner ? parts_.owner->clipboardRead(parts_.view) : std::nullopt;
    if (!content) return;
    parts_.locked([&](Terminal& terminal) {
        if (request.program == parts_.delegate.programNumber)
            completeClipboardRead(terminal, request.selection, *content);
    });
}

} // namespace cobaltine
