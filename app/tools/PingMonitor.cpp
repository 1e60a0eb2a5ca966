#include "app/tools/PingMonitor.h"

#include "app/tools/HostRoute.h"
#include "platform/BackgroundJob.h"

#include <algorithm>

namespace tidewell {

using std::chrono::milliseconds;

PingMonitor::PingMonitor(const Surroundings& surroundings, VaultStore& store,
                         std::shared_ptr<platform::Queue> mainQueue)
    : store_(store), mainQueue_(std::move(mainQueue)), measured_(surroundings, "pings.json", store) {}

bool PingMonitor::canProbe(const HostEntry& host) const {
    return store_.phase() == VaultStore::Phase::unlocked && !jumpHostOf(host, store_.data());
}

void PingMonitor::probeAfterLogin(const HostEntry& host) {
    if (!measured_.isFresh(host)) measure(host, Occasion::login);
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
    // What was edited meanwhile may be another server now.
    const HostEntry* const now = visibleEntry(store_.data().hosts, host.id);
    if (now && now->updatedAt > host.updatedAt && canProbe(*now)) return measure(*now, occasion);

    // Where somebody has just logged in, the server is there, whatever became of this.
    if (result.isDirect && !result.time && occasion == Occasion::request) {
        unreachable_.emplace(host.id, host.updatedAt);
        measured_.set(host.id, {});
    } else {
        unreachable_.erase({host.id, host.updatedAt});
        const auto time = std::chrono::round<milliseconds>(result.time.value_or(platform::Duration::zero()));
        measured_.note(host, result.time ? std::max<std::int64_t>(time.count(), 1) : 0);
    }
    changed.notify(host.id);
}

std::optional<milliseconds> PingMonitor::connectTime(const platform::Uuid& host) const {
    const auto measured = measured_[host];
    return measured.empty() || measured[0] == 0 ? std::nullopt : std::optional(milliseconds(measured[0]));
}

} // namespace tidewell
