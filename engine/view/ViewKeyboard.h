#pragma once

#include "engine/process/TerminalKeyboardRouter.h"
#include "engine/view/KeyboardSettings.h"
#include "engine/view/TerminalView.h"
#include "platform/qt/DeadKeys.h"
#include "platform/qt/KeyReader.h"

#include <QKeyEvent>
#include <optional>

namespace cobaltine {

/// A view's keys: from Qt's event to the bytes on the road of input.
class ViewKeyboard final : TerminalKeyboardHost {
  public:
    explicit ViewKeyboard(TerminalView::Parts& parts) : parts_(parts) {}

    KeyboardSettings settings;

    void keyEvent(const QKeyEvent& event);
    /// Whether the menus must not see the key.
    bool claims(const QKeyEvent& event) const;
    /// The releases of all keys that are down will go elsewhere.
    void releaseAll();

    TerminalKeyboardRouter router{*this};

  private:
    /// What the terminal says about keys, asked once for each of them.
    struct Facts {
        TerminalKeyboardModes modes;
        bool mayAskForSwappedArrows = false; ///< in a row that reads from right to left
        bool hasFullScreenProgram = false;
    };
    Facts readFacts(bool isPress) const;
    Facts facts() const;
    bool scrollsPage(const QKeyEvent& event) const;
    bool pastes(const QKeyEvent& event) const;
    void send(std::string_view bytes, std::optional<TerminalKeyEvent> event = {});

    TerminalKeyboardModes keyboardModes() const override { return facts().modes; }
    bool optionAsMetaKey() const override { return settings.optionAsMetaKey; }
    bool optionAsMetaKeyForFunctionalKeys() const override {
        return settings.optionAsMetaKeyForFunctionalKeys;
    }
    OptionMetaSide optionAsMetaSide() const override { return settings.optionAsMetaSide; }
    bool backspaceSendsControlH() const override { return settings.backspaceSendsControlH; }
    bool swapsHorizontalArrowKeys() const override;
    bool hasFullScreenProgram() const override { return facts().hasFullScreenProgram; }
    std::optional<std::string> textWithDeadKeys() override;

    void keyboardRouterSend(const TerminalKeyEvent& event, std::string_view bytes) override {
        send(bytes, event);
    }
    void keyboardRouterSend(std::string_view bytes) override { send(bytes); }
    void keyboardRouterSendText(std::string_view text) override { send(text); }
    void keyboardRouterScrollPage(PageDirection direction) override;

    /// The key that is being handled.
    struct Current {
        Facts facts;
        std::uint32_t symbol = 0; ///< X11's
        bool isRepeat = false;
        bool isPress = true;
        bool mayHaveAccent = false; ///< a dead key before it counts
    };

    TerminalView::Parts& parts_;
    platform::KeyReader reader_;
    platform::DeadKeys deadKeys_;
    std::optional<Current> current_;
};

} // namespace cobaltine
