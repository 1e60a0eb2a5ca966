#pragma once

#include "app/sessions/AgentManager.h"
#include "app/tools/HostNumbers.h"
#include "platform/HelperProgram.h"

#include <map>
#include <memory>
#include <optional>
#include <set>
#include <string>
#include <utility>

namespace tidewell {

/// How many package updates wait on each server. For the main thread.
class UpdateChecker {
  public:
    UpdateChecker(const Surroundings& surroundings, VaultStore& store, const AgentManager& agent,
                  std::shared_ptr<platform::Queue> mainQueue);

    /// Counts over an ssh connection of its own that nobody sees, and returns at once. To a server with a
    /// password, or behind one, each try would look like a failed login, and a key on a hardware token wants
    /// a touch, so these are not asked, nor is one that has refused it.
    void check(const HostEntry& host);

    /// None when it could not be counted, or never was.
    std::optional<std::int64_t> updates(const platform::Uuid& host) const;
    /// Tells the host whose number has changed.
    platform::Notifier<const platform::Uuid&>& changed() { return counts_.changed; }

    /// What a tab runs to install them, and its title. When it ends well, the host is to be checked again.
    static std::string upgradeCommand();
    static std::string upgradeTitle(const HostEntry& host);

    /// The ssh that counts. It and that of the jump host never ask for anything.
    static platform::HelperProgram::Command counting(const HostEntry& host, const VaultData& vault,
                                                     const AgentManager& agent);

  private:
    bool mayAsk(const HostEntry& host) const;

    const std::shared_ptr<const void> self_ = std::make_shared<char>(); ///< expires with the checker
    const VaultStore& store_;
    const AgentManager& agent_;
    const std::shared_ptr<platform::Queue> mainQueue_;
    HostNumbers counts_;
    std::map<platform::Uuid, int> checks_; ///< so many were begun; only the last one counts
    std::set<std::pair<platform::Uuid, Timestamp>> refusing_; ///< hosts as they were then
};

} // namespace tidewell
