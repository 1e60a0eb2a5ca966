#pragma once

#include "app/tools/ConnectTime.h"
#include "app/tools/HostNumbers.h"

#include <chrono>
#include <memory>
#include <optional>
#include <set>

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
    /// The same, unless that was done within a day and the host has not been edited since.
    void probeAfterLogin(const HostEntry& host);

    /// At the last measurement, which may be of an earlier day; none when that failed.
    std::optional<std::chrono::milliseconds> connectTime(const platform::Uuid& host) const;
    /// Whether the last measurement of this run failed.
    bool isUnreachable(const platform::Uuid& host) const { return unreachable_.contains(host); }

    /// Tells the host after each measurement.
    platform::Notifier<const platform::Uuid&> changed;

  private:
    enum class Occasion { request, login };

    void measure(const HostEntry& host, Occasion occasion);
    void finish(const HostEntry& host, Occasion occasion, const ConnectTime& result);

    const std::shared_ptr<const void> self_ = std::make_shared<char>(); ///< expires with the monitor
    const VaultStore& store_;
    const std::shared_ptr<platform::Queue> mainQueue_;
    HostNumbers times_;
    HostNumbers measuredAt_; ///< milliseconds since 1970; none after a failure that a login may disprove
    std::set<platform::Uuid> running_;
    std::set<platform::Uuid> unreachable_;
};

} // namespace tidewell
