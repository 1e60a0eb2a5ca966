#include "app/tools/PingMonitor.h"

#include "app/tools/HostRoute.h"
#include "platform/BackgroundJob.h"

#include <algorithm>

namespace tidewell {

using std::chrono::milliseconds;

PingMonitor::PingMonitor(const Surroundings& surroundings, VaultStore& store,
                         std::shared_ptr<platform::Queue> mainQueue)
    : store_(store), mainQueue_(std::move(mainQueue)), times_(surroundings, "pings.json", store) {}

bool PingMonitor::canProbe(const HostEntry& host) const {
    return store_.phase() == VaultStore::Phase::unlocked && !jumpHostOf(host, store_.data());
}

void PingMonitor::probe(const HostEntry& host) {
    if (!canProbe(host) || !running_.insert(host.id).second) return;
    platform::runInBackground("ping", [this, self = std::weak_ptr(self_), queue = mainQueue_, host] {
        const ConnectTime result = ConnectTime::measure(host);
        queue->async([this, self, id = host.id, result] {
            if (!self.expired()) finish(id, result);
        });
    });
}

void PingMonitor::finish(const platform::Uuid& host, const ConnectTime& result) {
    running_.erase(host);
    std::optional<std::int64_t> time;
    if (result.time) time = std::max(std::chrono::round<milliseconds>(*result.time), milliseconds(1)).count();
    times_.set(host, time);
    if (result.isDirect && !result.time) {
        unreachable_.insert(host);
    } else {
        unreachable_.erase(host);
    }
    changed.notify(host);
}

std::optional<milliseconds> PingMonitor::connectTime(const platform::Uuid& host) const {
    const auto time = times_[host];
    return time ? std::optional(milliseconds(*time)) : std::nullopt;
}

} // namespace tidewell
