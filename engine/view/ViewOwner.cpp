#include "engine/view/ViewOwner.h"

#include "engine/view/TerminalViewParts.h"

#include <utility>

namespace cobaltine {

ViewOwner::Call::~Call() {
    if (--token_->ownerCalls > 0 || !std::exchange(token_->isLeaving, false)) return;
    viewCallQueue()->async([token = token_] {
        if (token->view && !token->view->parts().owner.postponesDeletion()) delete token->view;
    });
}

bool ViewOwner::postponesDeletion() const {
    token_->isLeaving = token_->ownerCalls > 0;
    return token_->isLeaving;
}

} // namespace cobaltine
