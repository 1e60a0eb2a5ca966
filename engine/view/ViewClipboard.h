#pragma once

#include "engine/view/TerminalView.h"

#include <cstdint>
#include <memory>
#include <string>

namespace cobaltine {

/// Lets programs read the clipboard, once the user has agreed.
///
/// Whoever runs there may ask, on any machine, and there may be a password in it. So the user is asked, once
/// for each program that the view runs.
class ViewClipboard {
  public:
    explicit ViewClipboard(TerminalView::Parts& parts) : parts_(parts) {}

    /// A program asks for what it calls the selection.
    void requested(const std::string& selection);
    /// What the user said, or may still say, doesn't hold for the next one.
    void programEnded() { leave_ = std::make_shared<Leave>(); }
    /// A yes doesn't hold any longer. A no does.
    void takeBack() {
        if (*leave_ == Leave::given) *leave_ = Leave::unknown;
    }

  private:
    enum class Leave : std::uint8_t { unknown, asked, given, refused };

    void answered(bool isAllowed);
    void send();

    TerminalView::Parts& parts_;
    std::string wanted_; ///< last: while the user thinks, a program may give up and ask for something else
    /// Of the program that runs. Questions watch whether it is still the same one.
    std::shared_ptr<Leave> leave_ = std::make_shared<Leave>();
};

} // namespace cobaltine
