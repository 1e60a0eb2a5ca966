#pragma once

#include "engine/process/TerminalKeyEvent.h"
#include "engine/process/TerminalKeyboardModes.h"
#include "platform/KeyEvent.h"

#include <cstdint>
#include <string_view>

namespace cobaltine {

/// Which of the two Option keys is Meta; the other one types what the layout says.
enum class OptionMetaSide : std::uint8_t { both, left, right };

enum class PageDirection : std::uint8_t { up, down };

/// Whoever owns a keyboard router: it knows the terminal's modes and the user's settings, and takes the
/// bytes.
class TerminalKeyboardHost {
  public:
    virtual ~TerminalKeyboardHost() = default;

    virtual TerminalKeyboardModes keyboardModes() const = 0;

    virtual bool optionAsMetaKey() const = 0;
    /// Option is Meta at least for Return, Tab, Backspace, Escape and the keys that type nothing.
    virtual bool optionAsMetaKeyForFunctionalKeys() const { return false; }
    virtual OptionMetaSide optionAsMetaSide() const { return OptionMetaSide::both; }
    /// Leaves a text key that is held down to the input system.
    virtual bool pressAndHoldShowsAccentMenu() const { return false; }
    virtual bool backspaceSendsControlH() const = 0;
    /// Whether a chord with Command is for the program, where that asked for the kitty keyboard protocol.
    virtual bool shouldSendCommandKeyToTerminal(const platform::KeyEvent&) const { return false; }
    virtual bool swapsHorizontalArrowKeys() const = 0;

    /// A key is about to be handled.
    virtual void keyboardRouterKeyDown(const platform::KeyEvent& event) = 0;
    virtual void keyboardRouterSend(const TerminalKeyEvent& event, std::string_view bytes) = 0;
    virtual void keyboardRouterSend(std::string_view bytes) = 0;
    virtual void keyboardRouterSendText(std::string_view text) = 0;
    virtual void keyboardRouterScrollPage(PageDirection direction) = 0;

    // What the window system does for its owner.

    virtual bool hasKeyboardFocus() const = 0;
    /// Offers a chord with Command to the menus. True when one took it.
    virtual bool performMenuKeyEquivalent(const platform::KeyEvent& event) = 0;
    /// Hands the key to the input system, which answers through the router's `insertText` and `doCommand`
    /// before this returns. A host without one calls the router's `interpretKeyEvent`.
    virtual void interpretKeyEvents(const platform::KeyEvent& event) = 0;
};

} // namespace cobaltine
