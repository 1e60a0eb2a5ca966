#pragma once

#include "engine/process/TerminalKeyboardHost.h"
#include "platform/KeyEvent.h"

#include <map>
#include <optional>
#include <string_view>

namespace cobaltine {

/// Decides for every key what the program gets.
///
/// Lives on the main thread, inside its host.
class TerminalKeyboardRouter {
  public:
    explicit TerminalKeyboardRouter(TerminalKeyboardHost& host) : host_(host) {}

    void keyDown(const platform::KeyEvent& event);
    void keyUp(const platform::KeyEvent& event);
    void flagsChanged(const platform::KeyEvent& event);
    /// Text that an input method made, of whatever keys.
    void insertText(std::string_view text);
    /// The releases of keys that are down will go elsewhere.
    void focusLost() { reportedPresses_.clear(); }

  private:
    void keyDownWithProtocol(const platform::KeyEvent& event);
    void keyDownWithoutProtocol(const platform::KeyEvent& event);

    bool moveByOption(const platform::KeyEvent& event);
    bool scrollsPage(KittyFunctionalKey key);
    bool sendLegacyFunctionalKey(const platform::KeyEvent& event);
    void sendWithMeta(const platform::KeyEvent& event);
    void sendWithControl(const platform::KeyEvent& event);
    bool sendPlainFunctionKey(const platform::KeyEvent& event);

    void editOrType(const platform::KeyEvent& event);
    void edit(KittyFunctionalKey key, const platform::KeyEvent& event);
    void typeText(std::string_view text, const platform::KeyEvent& event);

    bool usesProtocol() const { return !host_.keyboardModes().kittyFlags.isEmpty(); }
    bool optionActsAsMeta(const platform::KeyEvent& event) const;
    bool optionSideMatches(const platform::KeyEvent& event) const;
    bool typedWithOption(const platform::KeyEvent& event) const;

    KittyKeyboardModifiers modifiers(const platform::KeyEvent& event) const;
    KittyFunctionalKey swapHorizontal(KittyFunctionalKey key) const;
    template <typename Name>
    std::optional<Name> heldName(platform::KeyCode code) const;
    std::optional<char32_t> keyName(const platform::KeyEvent& event, std::optional<char32_t> typed) const;
    std::optional<KittyKeyEvent> kittyEvent(const platform::KeyEvent& event,
                                            KittyKeyboardEventType type) const;
    std::optional<KittyKeyEvent> textKeyEvent(const platform::KeyEvent& event, KittyKeyboardEventType type,
                                              std::string_view text = {}) const;

    bool sendFunctionalKey(const platform::KeyEvent& event, KittyKeyboardEventType type);
    bool sendSpecialKey(const platform::KeyEvent& event, KittyKeyboardEventType type);
    bool sendPress(const std::optional<KittyKeyEvent>& key, const platform::KeyEvent& event);
    bool sendKittyEvent(const KittyKeyEvent& event);
    void sendBytes(std::string_view bytes, const platform::KeyEvent& event);

    TerminalKeyboardHost& host_;
    /// Keys whose release the program waits for, and as what it knows them.
    std::map<platform::KeyCode, KittyKey> reportedPresses_;
};

} // namespace cobaltine
