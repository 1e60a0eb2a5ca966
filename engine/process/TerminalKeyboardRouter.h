#pragma once

#include "engine/process/EditingCommand.h"
#include "engine/process/TerminalKeyboardHost.h"
#include "platform/KeyEvent.h"

#include <map>
#include <optional>
#include <string>
#include <string_view>

namespace cobaltine {

/// Decides for every key whether it is for the menus, for the input system, or straight for the program, and
/// what the program gets.
///
/// Lives on the main thread, inside its host.
class TerminalKeyboardRouter {
  public:
    explicit TerminalKeyboardRouter(TerminalKeyboardHost& host) : host_(host) {}

    void keyDown(const platform::KeyEvent& event);
    void keyUp(const platform::KeyEvent& event);
    void flagsChanged(const platform::KeyEvent& event);
    /// Comes before the menus see the key. True when it went to the program instead.
    bool performKeyEquivalent(const platform::KeyEvent& event);

    // What the input system answers.

    void insertText(std::string_view text);
    void doCommand(EditingCommand command);
    void markedTextChanged(bool composing);
    /// The answer where no input system is at work: the key's command or its text.
    void interpretKeyEvent(const platform::KeyEvent& event);

    bool isComposing() const { return isComposing_; }
    void textWillBePasted() { markedTextChanged(false); }
    /// The releases of keys that are down will go elsewhere.
    void focusLost() { reportedPresses_.clear(); }

  private:
    struct PendingKittyKeyEvent {
        platform::KeyEvent event;
        KittyKeyboardEventType eventType;
    };
    struct RepeatableTextKey {
        platform::KeyCode keyCode;
        std::string text;
    };

    void keyDownWithProtocol(const platform::KeyEvent& event);
    void keyDownWithoutProtocol(const platform::KeyEvent& event);

    void compose(const platform::KeyEvent& event);
    void interpret(const platform::KeyEvent& event);
    bool repeatTextIfPossible(const platform::KeyEvent& event);
    void sendFixedCommand(EditingCommand command, const TerminalKeyboardModes& modes);

    bool moveByOption(const platform::KeyEvent& event);
    bool scrollsPage(KittyFunctionalKey key);
    bool sendLegacyFunctionalKey(const platform::KeyEvent& event);
    void sendWithMeta(const platform::KeyEvent& event);
    void sendWithControl(const platform::KeyEvent& event);
    bool sendPlainFunctionKey(const platform::KeyEvent& event);

    bool optionActsAsMeta(const platform::KeyEvent& event) const;
    bool optionSideMatches(const platform::KeyEvent& event) const;
    bool typedWithOption(const platform::KeyEvent& event) const;
    bool sendOptionMetaSpecialKey(const platform::KeyEvent& event, KittyKeyboardEventType type);

    KittyKeyboardModifiers modifiers(const platform::KeyEvent& event) const;
    KittyFunctionalKey swapHorizontal(KittyFunctionalKey key) const;
    std::optional<KittyKeyEvent> kittyEvent(const platform::KeyEvent& event,
                                            KittyKeyboardEventType type) const;
    std::optional<KittyKeyEvent> textKeyEvent(const platform::KeyEvent& event, KittyKeyboardEventType type,
                                              std::string_view text = {}) const;

    bool sendFunctionalKey(const platform::KeyEvent& event, KittyKeyboardEventType type);
    bool sendKittyEvent(const std::optional<KittyKeyEvent>& event);
    void sendBytes(std::string_view bytes, const platform::KeyEvent& event);
    void noteReportedPress(platform::KeyCode code, std::optional<KittyFunctionalKey> key = {});

    TerminalKeyboardHost& host_;
    /// The input system is about to deliver its text.
    std::optional<PendingKittyKeyEvent> pendingKittyKeyEvent_;
    bool isComposing_ = false;
    std::optional<platform::KeyCode> composingKeyCode_; ///< went to the input method while that was composing
    std::optional<platform::KeyCode> keyDownCode_;      ///< while `keyDown` runs
    std::optional<RepeatableTextKey> repeatableTextKey_;
    /// Keys whose release the program waits for, and as what it knows those without a character.
    std::map<platform::KeyCode, std::optional<KittyFunctionalKey>> reportedPresses_;
};

} // namespace cobaltine
