#pragma once

#include "app/sessions/AgentManager.h"
#include "app/tools/HostNumbers.h"
#include "platform/HelperProgram.h"

#include <map>
#include <memory>
#include <optional>
#include <string>

namespace tidewell {

/// How many package updates wait on each server. For the main thread.
class UpdateChecker {
  public:
    UpdateChecker(const Surroundings& surroundings, VaultStore& store, const AgentManager& agent,
                  std::shared_ptr<platform::Queue> mainQueue);

    /// Counts over an ssh connection of its own that nobody sees, and returns at once. To a server with a
    /// password, or behind one, each try would look like a failed login, and a key on a hardware token wants
    /// a touch, so these are not asked.
    void check(const HostEntry& host);
    /// The same, unless that was done today and the host has not been edited since: a server learns of
    /// new packages once a day, and each login of ours is one more in its log, in its owner's mail ...
    void checkAfterLogin(const HostEntry& host);
    /// Somebody may upgrade the packages there now. For an hour each login counts again.
    void expectUpgrade(const platform::Uuid& host);

    /// None or 0 when it could not be counted, none when it never was.
    std::optional<std::int64_t> updates(const platform::Uuid& host) const;
    /// Tells the host whose number has changed.
    platform::Notifier<const platform::Uuid&>& changed() { return counts_.changed; }

    /// What a tab runs to install them, and its title. When it ends well, the host is to be checked again.
    static std::string upgradeCommand();
    static std::string upgradeTitle(const HostEntry& host);

    /// The ssh that counts. It and that of the jump host never ask for anything.
    static platform::HelperProgram::Command counting(const HostEntry& host, const VaultData& vault,
                                                     const AgentManager& agent);
    /// Without a number: whether the server lets nobody in who counts, or runs no commands. All else may have
    /// failed for once.
    static bool isRefusal(const platform::HelperProgram::Result& result);

  private:
    bool mayAsk(const HostEntry& host) const;

    const VaultStore& store_;
    const AgentManager& agent_;
    const std::shared_ptr<platform::Queue> mainQueue_;
    HostNumbers counts_; ///< 0 also where it can't be counted, and when that was found out
    /// For each host the latest one, which expires when another begins, or with the checker.
    std::map<platform::Uuid, std::shared_ptr<const void>> running_;
    std::map<platform::Uuid, Timestamp> upgradedAt_;
};

} // namespace tidewell
