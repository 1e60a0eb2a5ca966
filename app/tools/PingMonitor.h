#pragma once

#include "app/tools/ConnectTime.h"
#include "app/tools/HostNumbers.h"

#include <chrono>
#include <memory>
#include <optional>
#include <set>
#include <utility>

namespace tidewell {

/// How long it takes to connect to each server. For the main thread.
///
/// Measured only by hand, and after a login once a day: servers punish those who connect without logging in,
/// some after a handful of times.
class PingMonitor {
  public:
    PingMonitor(const Surroundings& surroundings, VaultStore& store,
                std::shared_ptr<platform::Queue> mainQueue);

    /// Whether the host is reached directly, for what lies behind a jump host can't be measured.
    bool canProbe(const HostEntry& host) const;
    /// Returns at once. While the vault is locked nobody knows the way, and nothing is measured.
    void probe(const HostEntry& host) { measure(host, Occasion::request); }
    /// The same, unless that was done today and the host has not been edited since.
    void probeAfterLogin(const HostEntry& host);

    /// At the last measurement, which may be of an earlier day; none when that failed.
    std::optional<std::chrono::milliseconds> connectTime(const platform::Uuid& host) const;
    /// Whether the last measurement of this run failed, and the host has not been edited since.
    bool isUnreachable(const HostEntry& host) const {
        return unreachable_.contains({host.id, host.updatedAt});
    }

    /// Tells the host after each measurement.
    platform::Notifier<const platform::Uuid&> changed;

  private:
    enum class Occasion { request, login };

    void measure(const HostEntry& host, Occasion occasion);
    void finish(const HostEntry& host, Occasion occasion, const ConnectTime& result);

    const std::shared_ptr<const void> self_ = std::make_shared<char>(); ///< expires with the monitor
    const VaultStore& store_;
    const std::shared_ptr<platform::Queue> mainQueue_;
    /// How many milliseconds it took, 0 when it failed, and when that was. None after a failure that a login
    /// may disprove.
    HostNumbers measured_;
    std::set<platform::Uuid> running_;
    std::set<std::pair<platform::Uuid, Timestamp>> unreachable_; ///< hosts as they were then
};

} // namespace tidewell
