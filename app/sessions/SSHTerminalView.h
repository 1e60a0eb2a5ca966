#pragma once

#include "app/sessions/PickList.h"
#include "app/sessions/ReconnectKey.h"
#include "app/sessions/SessionScreen.h"
#include "app/sessions/SshTerminalUse.h"
#include "app/sessions/TypedInput.h"
#include "engine/view/LocalProcessTerminalView.h"

#include <functional>
#include <optional>
#include <string>
#include <string_view>

namespace tidewell {

/// The terminal of an SSH tab. Everything that the user types or pastes passes the session's filter first;
/// once ssh has ended, Return connects again.
class SSHTerminalView final : public cobaltine::LocalProcessTerminalView {
  public:
    using LocalProcessTerminalView::LocalProcessTerminalView;
    using TerminalView::send;

    std::function<void()> onInput;       ///< the user did something, whatever becomes of it
    std::function<void()> onClosedEnter; ///< the user wants to connect again
    std::function<void()> onFindBarChanged;
    /// What ssh gets in place of the input, perhaps nothing; none when it goes on as it is.
    std::function<std::optional<std::string>(const TypedInput&)> keyFilter;

    bool isClosed() const { return closed_; }
    /// From the moment when it is open again, what is typed waits for ssh.
    void setClosed(bool closed);
    void startSsh(const cobaltine::LocalProcess::Program& program);

    SessionScreen screen(const SessionScreen::PromptTest& beginsWithPrompt = {},
                         std::int64_t longest = SessionScreen::longestCommand) const;
    bool showsPickList(CursorPlace cursor) const;
    /// Nothing stands below the cursor, but for a status that fills the last row, as in tmux.
    bool isCursorBelowText() const;
    /// Where the line at the cursor stands, in the widget. Empty where that can't be told.
    QRect linePlace() const;
    SshTerminalUse sshTerminalUse() const;
    /// Shows the text below all that the live screen holds: a program that is gone may have left the cursor
    /// higher up.
    void feedBelow(std::string_view text);
    /// The program there tells what is pasted from what is typed.
    bool knowsPastes() const;
    /// Straight to ssh: it passes no filter, and nobody takes it for the user's own.
    void answerSsh(std::string_view text) const;

    /// The paths that a server shows are its own: a file of the same name on this machine isn't meant.
    bool isLink(std::string_view link) const override;

  protected:
    void send(cobaltine::TerminalView& source, cobaltine::Bytes data) override;
    /// Empty while the user is in another tab or window: a password may be copied there.
    std::optional<std::vector<std::uint8_t>>
    clipboardRead(cobaltine::TerminalView& source, cobaltine::KittyClipboardLocation location) override;
    void findBarChanged(cobaltine::TerminalView&) override {
        if (onFindBarChanged) onFindBarChanged();
    }

  private:
    void sendOn(cobaltine::Bytes data);

    bool closed_ = false;
    std::optional<std::string> typedAhead_; ///< while ssh is still to start
    ReconnectKey reconnectKey_;
};

} // namespace tidewell
