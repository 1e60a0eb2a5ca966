#pragma once

#include "engine/process/TerminalKeyEvent.h"
#include "engine/process/TerminalKeyboardModes.h"

#include <cstdint>
#include <optional>
#include <string>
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
    virtual bool backspaceSendsControlH() const = 0;
    virtual bool swapsHorizontalArrowKeys() const = 0;
    /// Nobody edits a line of a shell then.
    virtual bool hasFullScreenProgram() const { return false; }
    /// What the key types together with the dead keys before it, which is nothing as long as they wait for
    /// more. None where no dead key is at work.
    virtual std::optional<std::string> textWithDeadKeys() { return std::nullopt; }

    virtual void keyboardRouterSend(const TerminalKeyEvent& event, std::string_view bytes) = 0;
    virtual void keyboardRouterSend(std::string_view bytes) = 0;
    virtual void keyboardRouterSendText(std::string_view text) = 0;
    virtual void keyboardRouterScrollPage(PageDirection direction) = 0;
};

} // namespace cobaltine
