#pragma once

#include "app/sessions/TerminalSession.h"
#include "app/vault/VaultStore.h"
#include "platform/Notifier.h"

#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <vector>

namespace tidewell {

/// The open SSH tabs of the running program, and which one is in front. For the main thread.
class TerminalSessions {
  public:
    /// A vault that is open must stay so while somebody types here: the store learns when that was.
    TerminalSessions(VaultStore& store, AgentManager& agent, std::shared_ptr<platform::Queue> mainQueue);
    ~TerminalSessions();
    TerminalSessions(const TerminalSessions&) = delete;
    TerminalSessions& operator=(const TerminalSessions&) = delete;

    struct Opening {
        std::optional<std::string> command = {}; ///< runs in place of a shell, once
        std::optional<std::string> title = {};   ///< until a program sets another one
    };
    /// Opens a tab in front and connects to the host.
    void open(const HostEntry& host, Opening opening);
    void open(const HostEntry& host) { open(host, Opening{}); }
    /// ssh ends with its tab.
    void close(const platform::Uuid& id);
    /// And forgets what was typed there.
    void closeAll();
    /// Closes the tab, but where something runs it leaves that to `askToClose`.
    void closeForUser(const platform::Uuid& id);
    std::function<void(const TerminalSession&)> askToClose;

    const std::vector<std::shared_ptr<TerminalSession>>& sessions() const { return sessions_; }
    /// None when no tab is open.
    const std::optional<platform::Uuid>& selected() const { return selected_; }
    void select(const platform::Uuid& id);
    /// The next tab is at 1, the one before at -1; both ends meet.
    void selectAdjacent(int by);
    /// The tab in front.
    std::shared_ptr<TerminalSession> current() const;

    /// After tabs have come or gone, another one is in front, or one has a new title or state.
    platform::Notifier<> changed;

    /// Told of each login without a command, once it has lasted for 4 seconds, and again when its shell shows
    /// later.
    std::function<void(const HostEntry&, bool hasShell)> onConnected;

    /// Told where a line is sent that may upgrade packages.
    std::function<void(const HostEntry&)> onUpgrade;

    void setFontSize(double points);
    /// Gives all terminals the colours of the present theme.
    void applyAppearance();

  private:
    TerminalSession::Start startFor(const HostEntry& host, const std::optional<std::string>& command) const;
    /// As the vault has the host by now; none when it was deleted.
    std::optional<TerminalSession::Login> loginTo(const platform::Uuid& id) const;

    VaultStore& store_;
    CommandGuard guard_;
    CommandCompleter completer_;
    const TerminalSession::Helpers helpers_;
    std::vector<std::shared_ptr<TerminalSession>> sessions_; ///< in the order of their chips
    std::map<platform::Uuid, platform::Subscription> subscriptions_;
    std::optional<platform::Uuid> selected_;
    platform::Subscription vaultChange_;
};

} // namespace tidewell
