#pragma once

#include "engine/view/TerminalViewDelegate.h"
#include "engine/view/ViewCalls.h"

#include <memory>

namespace cobaltine {

/// The owner of a view, who may run an event loop in any of its calls, for a question to the user perhaps.
///
/// When somebody deletes the view later meanwhile, it goes after the call: whoever made it goes on with the
/// view.
class ViewOwner {
  public:
    explicit ViewOwner(std::shared_ptr<ViewToken> token) : token_(std::move(token)) {}

    TerminalViewDelegate* get() const { return delegate_; }
    void set(TerminalViewDelegate* delegate) { delegate_ = delegate; }
    explicit operator bool() const { return delegate_ != nullptr; }

    /// Lasts as long as the expression that it is made in.
    class Call {
      public:
        Call(std::shared_ptr<ViewToken> token, TerminalViewDelegate* delegate)
            : token_(std::move(token)), delegate_(delegate) {
            ++token_->ownerCalls;
        }
        ~Call();
        Call(const Call&) = delete;
        Call& operator=(const Call&) = delete;

        TerminalViewDelegate* operator->() const { return delegate_; }

      private:
        const std::shared_ptr<ViewToken> token_;
        TerminalViewDelegate* const delegate_;
    };
    Call operator->() const { return {token_, delegate_}; }

    /// The view is to be deleted now. True when that has to wait for a call, and is done after it.
    bool postponesDeletion() const;

  private:
    const std::shared_ptr<ViewToken> token_;
    TerminalViewDelegate* delegate_ = nullptr;
};

} // namespace cobaltine
