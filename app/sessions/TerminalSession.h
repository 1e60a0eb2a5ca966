#pragma once

#include "app/sessions/AgentManager.h"
#include "app/sessions/CommandTimer.h"
#include "app/sessions/InputFilter.h"
#include "app/sessions/OutputReaction.h"
#include "app/sessions/PasswordPrompts.h"
#include "app/sessions/SSHLaunch.h"
#include "app/sessions/SessionState.h"
#include "platform/BootClock.h"
#include "platform/Notifier.h"
#include "platform/Settings.h"

#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>

namespace tidewell {

class SSHTerminalView;

/// One SSH tab: the host, the terminal that runs ssh, and what the application does around it. For the main
/// thread.
class TerminalSession final : public std::enable_shared_from_this<TerminalSession> {
  public:
    /// What all tabs work with.
    struct Helpers {
        std::shared_ptr<platform::Queue> mainQueue;
        AgentManager& agent;
        platform::Settings& settings;
        CommandGuard& guard;
        CommandCompleter& completer;
        std::function<void(std::string)> playSound; ///< by its name in the desktop's theme
    };

    struct Start {
        SSHLaunch launch;
        SSHLaunch reconnectLaunch;            ///< for every later start
        std::optional<std::string> command{}; ///< that the first one runs in place of a shell
    };

    struct Login {
        HostEntry host;
        Start start;
    };

    TerminalSession(HostEntry host, Start start, const Helpers& helpers);
    ~TerminalSession();
    TerminalSession(const TerminalSession&) = delete;
    TerminalSession& operator=(const TerminalSession&) = delete;

    const platform::Uuid& id() const { return id_; }
    const HostEntry& host() const { return host_; }
    SSHTerminalView& view() const { return *view_; }

    /// What chips and the page call the tab.
    const std::string& name() const { return host_.label.empty() ? host_.hostname : host_.label; }
    /// The same until a program sets another one.
    const std::string& title() const { return title_; }
    void setTitle(std::string title);
    const SessionState& state() const { return state_; }
    /// After the title or the state has changed, or a question has come or gone.
    platform::Notifier<> changed;

    const CommandHints& hints() const { return input_.hints(); }
    /// After the hints have changed, or the line to which they belong has moved.
    platform::Notifier<> hintsChanged;

    /// A program wants to read the clipboard, and the user has yet to say whether it may.
    bool asksForClipboard() const { return clipboardAnswer_ != nullptr; }
    void answerClipboard(bool isAllowed);

    /// Something runs there that ends with the tab, and no shell waits for a command.
    bool isBusy() const;

    /// When something was last typed.
    platform::BootClock::time_point lastInput() const { return lastInput_; }

    /// Asked before the tab connects anew: its host may have been edited. None when it was deleted, and all
    /// stays as it was.
    std::function<std::optional<Login>()> latestLogin;

    /// The vault has changed. A password that was saved or corrected there counts at once for the same login.
    void hostChanged(const HostEntry& latest);

    /// Called when a login has lasted for a moment, unless the tab was opened for a command. A server may run
    /// something else in a shell's place, so this is called again when only later a shell is there for sure.
    std::function<void(bool hasShell)> onConnected;

    /// Called for each line that may upgrade the server's packages, right before ssh gets it.
    std::function<void()> onUpgrade;

    /// ssh starts in a later turn of the main queue: by then the view has its size, and the agent the key.
    void start();
    /// Starts ssh again below the old text. While one runs, nothing is started.
    void reconnect();
    /// Types the command and runs it, unless the tab is closed.
    void insertSnippet(std::string_view command);

  private:
    class Delegate;

    void launch();
    void askForClipboard(std::function<void(bool isAllowed)> answer);
    /// With all lines of the command at the cursor, up to so many rows.
    SessionScreen commandScreen(std::int64_t longest = SessionScreen::longestCommand) const;
    void handleOutput();
    void noteSent(const SentInput& sent, const SessionScreen& screen);
    void noteShell();
    void checkPromptReturned();
    void checkStillConnected();
    void tellOfLogin() const;
    void end(std::optional<int> exitCode);
    void setState(SessionState state);

    const platform::Uuid id_ = platform::Uuid::random();
    HostEntry host_;
    const Helpers helpers_;
    Start start_;
    const bool isForCommand_ = start_.command.has_value(); ///< for good, though only the first login runs it
    std::string title_ = name();
    SessionState state_;
    std::function<void(bool)> clipboardAnswer_;
    platform::BootClock::time_point lastInput_{};
    PasswordPrompts passwords_{host_};
    CommandTimer commandTimer_;
    platform::Timer promptCheck_;
    platform::Timer connectionCheck_;
    platform::Timer answerCheck_;
    bool hasSettled_ = false;  ///< the latest login has lasted for a moment
    bool hasShell_ = false;    ///< it is sure to have one
    bool marksPastes_ = false; ///< its prompt asks for that, and each command takes it back
    InputFilter input_;
    const std::unique_ptr<Delegate> delegate_;
    const std::unique_ptr<SSHTerminalView> view_; ///< the page shows it, but lets go of it first
};

} // namespace tidewell
