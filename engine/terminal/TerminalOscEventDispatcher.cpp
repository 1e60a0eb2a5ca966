#include "engine/terminal/TerminalOscEventDispatcher.h"

#include <algorithm>

namespace cobaltine {

TerminalOscEventDispatcher::TerminalOscEventDispatcher()
    : shared_(std::make_shared<Shared>()), deliveryQueue_("cobaltine.osc-events") {}

std::unique_ptr<TerminalOscObservation>
TerminalOscEventDispatcher::observe(std::optional<std::set<std::int64_t>> codes, Handler handler) {
    auto registration = std::make_shared<const Registration>(std::move(codes), std::move(handler));
    auto observation =
        std::make_unique<TerminalOscObservation>([weak = std::weak_ptr(shared_), key = registration.get()] {
            if (const auto shared = weak.lock()) shared->remove(key);
        });
    shared_->registrations.withLock([&](Registrations& registrations) {
        registrations.push_back(std::move(registration));
        shared_->count.setValue(std::ssize(registrations));
    });
    return observation;
}

void TerminalOscEventDispatcher::publish(std::int64_t code, Bytes payload, Position cursor) {
    if (shared_->count.value() == 0) return;
    Registrations matched = shared_->registrations.withLock([](const auto& all) { return all; });
    std::erase_if(matched, [&](const auto& each) { return each->codes && !each->codes->contains(code); });
    if (matched.empty()) return;
    deliveryQueue_.async([shared = shared_, matched = std::move(matched),
                          event = TerminalOscEvent{code, {payload.begin(), payload.end()}, cursor}] {
        for (const auto& registration : matched)
            if (shared->has(registration)) registration->handler(event);
    });
}

void TerminalOscEventDispatcher::Shared::remove(const Registration* registration) {
    std::shared_ptr<const Registration> removed; // its handler may own anything, so it dies outside the lock
    registrations.withLock([&](Registrations& all) {
        const auto found = std::ranges::find(all, registration, &std::shared_ptr<const Registration>::get);
        if (found == all.end()) return;
        removed = std::move(*found);
        all.erase(found);
        count.setValue(std::ssize(all));
    });
}

bool TerminalOscEventDispatcher::Shared::has(const std::shared_ptr<const Registration>& registration) {
    return registrations.withLock(
        [&](const Registrations& all) { return std::ranges::find(all, registration) != all.end(); });
}

} // namespace cobaltine
