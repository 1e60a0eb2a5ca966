#pragma once

#include "platform/KeyEvent.h"

#include <QKeyEvent>
#include <cstdint>
#include <map>
#include <optional>

namespace platform {

/// Makes key events out of Qt's, which don't tell all that a terminal must know: which keys are down, what a
/// key types alone, and whether its press is a repeat. One for each widget, on the main thread.
class KeyReader {
  public:
    KeyReader();

    /// None for events that mean nothing: AltGr's own, and releases whose press went elsewhere.
    std::optional<KeyEvent> read(const QKeyEvent& event);
    /// The keyboard goes elsewhere, and with it the releases of all keys.
    void releaseAll() { held_.clear(); }

  private:
    struct Held {
        KeyCode code;
        KeyModifier kind{}; ///< of a modifier key
        bool capsLockWasOn = false;
    };
    struct Key; // what one event says of its key

    KeyModifiers modifiers(const QKeyEvent& event, const Key& key) const;
    std::optional<KeyEvent> readModifier(const QKeyEvent& event, const Key& key, const Held& held) const;

    std::map<std::uint32_t, Held> held_; ///< by place, or by Qt's name where no place is known
};

/// The chord as it reads on a US keyboard, for commands whose letter or bracket the layout lacks. None for a
/// key that types one of A to Z, and where the place of the key means nothing.
std::optional<QKeyCombination> chordByPlace(const QKeyEvent& event);

} // namespace platform
