#include "app/tools/PingMonitor.h"

#include "app/tools/ConnectTime.h"
#include "app/tools/HostRoute.h"
#include "platform/BackgroundJob.h"

#include <algorithm>

namespace tidewell {

using std::chrono::milliseconds;

PingMonitor::PingMonitor(const Surroundings& surroundings, VaultStore& store,
                         std::shared_ptr<platform::Queue> mainQueue)
    : store_(store), mainQueue_(std::move(mainQueue)), times_(surroundings, "pings.json", store) {}

bool PingMonitor::canProbe(const HostEntry& host) const {
    return !jumpHostOf(host, store_.data());
}

void PingMonitor::probe(const HostEntry& host) {
    if (!canProbe(host) || !running_.insert(host.id).second) return;
    platform::runInBackground("ping", [this, self = std::weak_ptr(self_), queue = mainQueue_, host] {
        const auto time = measuredConnect(host.hostname, host.port);
        queue->async([this, self, id = host.id, time] {
            if (self.expired()) return;
            finish(id, time
                           ? std::optional(std::max(std::chrono::round<milliseconds>(*time), milliseconds(1)))
                           : std::nullopt);
        });
    });
}

void PingMonitor::finish(const platform::Uuid& host, std::optional<milliseconds> time) {
    running_.erase(host);
    times_.set(host, time ? std::optional(time->count()) : std::nullopt);
    if (time) {
        unreachable_.erase(host);
    } else {
        unreachable_.insert(host);
    }
    changed.notify(host);
}

std::optional<milliseconds> PingMonitor::connectTime(const platform::Uuid& host) const {
    const auto time = times_[host];
    return time ? std::optional(milliseconds(*time)) : std::nullopt;
}

} // namespace tidewell
