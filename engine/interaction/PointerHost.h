#pragma once

#include "engine/graphics/KittyClipboard.h"
#include "engine/interaction/PointerGrid.h"
#include "engine/interaction/TerminalHost.h"

#include <string_view>

namespace cobaltine {

/// The view around a pointer, as far as the pointer's rules need it.
class PointerHost : public TerminalHost {
  public:
    virtual PointerGrid grid() const = 0;

    /// Input on the road of what the user types.
    virtual void type(std::string_view keys) = 0;
    /// Sends a text in a form that can do no more than the user's own keys.
    virtual void paste(std::string_view text) = 0;
    /// Leaves a paste to a program that reads clipboards by itself. False when there is none.
    virtual bool sendPasteEvent(KittyClipboardLocation location) = 0;
    /// Straight to the program, behind all that the user did before.
    virtual void report(std::string_view bytes) = 0;
    /// Down, or up when there are fewer than none.
    virtual void scrollBy(std::int64_t rows) = 0;
    /// The pointer may need another shape.
    virtual void refreshPointer() = 0;
    /// The user has selected something.
    virtual void selectionFinished() = 0;
};

} // namespace cobaltine
