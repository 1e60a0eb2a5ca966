#pragma once

#include "engine/interaction/PointerEvent.h"

namespace cobaltine {

/// The link under a view's pointer, as far as presses, keys and the pointer's shape ask for it. This one
/// knows none.
///
/// Never called with the terminal's lock held.
class LinkUnderPointer {
  public:
    LinkUnderPointer() = default;
    virtual ~LinkUnderPointer() = default;
    LinkUnderPointer(const LinkUnderPointer&) = delete;
    LinkUnderPointer& operator=(const LinkUnderPointer&) = delete;

    /// Whether links must hear of every motion with these modifiers. Other motions cost nothing then.
    virtual bool followsMotion(platform::KeyModifiers) const { return false; }
    /// The pointer has come here, the modifiers have changed, or the text under it may have. True when a hand
    /// shall show that a click opens a link.
    virtual bool pointsAt(const PointerPlace&, platform::KeyModifiers) { return false; }
    /// The pointer is elsewhere, or does something else.
    virtual void left() {}

    /// The left button went down. True when a click would open a link, as far as that is known by now; then a
    /// program hears nothing of it.
    virtual bool pressed(const PointerEvent&) { return false; }
    /// A single click has ended. True when it was the link's, whatever came of that; false also when the
    /// press met another link.
    virtual bool clicked(const PointerEvent&) { return false; }
};

} // namespace cobaltine
