#pragma once

#include "engine/model/Bytes.h"
#include "engine/model/Locked.h"
#include "engine/terminal/TerminalOscEvent.h"
#include "platform/SerialQueue.h"

#include <memory>
#include <optional>
#include <set>

namespace cobaltine {

/// Tells observers of operating system commands, in order and on a queue of its own, so that they never run
/// under the terminal's lock.
///
/// Once an observation is cancelled, its handler is not called for commands that still wait.
class TerminalOscEventDispatcher {
  public:
    using Handler = std::function<void(const TerminalOscEvent&)>;

    TerminalOscEventDispatcher();

    /// Without a set the handler hears of every code.
    [[nodiscard]] std::unique_ptr<TerminalOscObservation> observe(std::optional<std::set<std::int64_t>> codes,
                                                                  Handler handler);

    void publish(std::int64_t code, Bytes payload, Position cursor);

  private:
    struct Registration {
        std::optional<std::set<std::int64_t>> codes;
        Handler handler;
    };
    using Registrations = std::vector<std::shared_ptr<const Registration>>;

    /// Outlives the dispatcher as long as events wait.
    struct Shared {
        Locked<Registrations> registrations;
        LockedCount count; ///< the same number, to read without the lock

        void remove(const Registration* registration);
        bool has(const std::shared_ptr<const Registration>& registration);
    };

    std::shared_ptr<Shared> shared_;
    platform::SerialQueue deliveryQueue_;
};

} // namespace cobaltine
