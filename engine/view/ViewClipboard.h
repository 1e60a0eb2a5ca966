#pragma once

#include "engine/view/TerminalView.h"

#include <cstdint>
#include <string>

namespace cobaltine {

/// Lets programs read the clipboard, once the user has agreed.
///
/// Whoever runs there may ask, on any machine, and there may be a password in it. So the user is asked, and
/// only once for each view.
class ViewClipboard {
  public:
    explicit ViewClipboard(TerminalView::Parts& parts) : parts_(parts) {}

    struct Request {
        std::string selection;
        std::uint64_t program = 0; ///< it gets no answer to what another one asked
    };
    void requested(const Request& request);

  private:
    void answered(const Request& request, bool isAllowed);
    void send(const Request& request);

    enum class Permission : std::uint8_t { unknown, asked, given, refused };

    TerminalView::Parts& parts_;
    Permission permission_ = Permission::unknown;
};

} // namespace cobaltine
