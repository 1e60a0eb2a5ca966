#include "app/tools/PingMonitor.h"

#include "app/tools/HostRoute.h"
#include "platform/BackgroundJob.h"

#include <algorithm>

namespace tidewell {

using std::chrono::milliseconds;

PingMonitor::PingMonitor(const Surroundings& surroundings, VaultStore& store,
                         std::shared_ptr<platform::Queue> mainQueue)
    : store_(store),
      mainQueue_(std::move(mainQueue)),
      times_(surroundings, "pings.json", store),
      measuredAt_(surroundings, "pinged.json", store) {}

bool PingMonitor::canProbe(const HostEntry& host) const {
    return store_.phase() == VaultStore::Phase::unlocked && !jumpHostOf(host, store_.data());
}

void PingMonitor::probeAfterLogin(const HostEntry& host) {
    const Timestamp last(milliseconds(measuredAt_[host.id].value_or(0)));
    const bool isFresh = last >= host.updatedAt && timestampNow() - last < std::chrono::days(1);
    if (!isFresh) measure(host, Occasion::login);
}

void PingMonitor::measure(const HostEntry& host, Occasion occasion) {
    if (!canProbe(host) || !running_.insert(host.id).second) return;
    platform::runInBackground("ping",
                              [this, self = std::weak_ptr(self_), queue = mainQueue_, host, occasion] {
                                  const ConnectTime result = ConnectTime::measure(host);
                                  queue->async([this, self, host, occasion, result] {
                                      if (!self.expired()) finish(host, occasion, result);
                                  });
                              });
}

void PingMonitor::finish(const HostEntry& host, Occasion occasion, const ConnectTime& result) {
    running_.erase(host.id);
    std::optional<std::int64_t> time;
    if (result.time) time = std::max(std::chrono::round<milliseconds>(*result.time), milliseconds(1)).count();
    times_.set(host.id, time);
    // Where somebody has just logged in, the server is there, whatever became of this.
    if (result.isDirect && !result.time && occasion == Occasion::request) {
        unreachable_.insert(host.id);
        measuredAt_.set(host.id, std::nullopt);
    } else {
        unreachable_.erase(host.id);
        // The clock of the machine that edited the host may run ahead.
        measuredAt_.set(host.id, std::max(timestampNow(), host.updatedAt).time_since_epoch().count());
    }
    changed.notify(host.id);
}

std::optional<milliseconds> PingMonitor::connectTime(const platform::Uuid& host) const {
    const auto time = times_[host];
    return time ? std::optional(milliseconds(*time)) : std::nullopt;
}

} // namespace tidewell
