#pragma once

#include "engine/model/Position.h"

#include <cstdint>
#include <functional>
#include <utility>
#include <vector>

namespace cobaltine {

/// An operating system command that a program sent to its terminal.
struct TerminalOscEvent {
    std::int64_t code = 0;
    std::vector<std::uint8_t> payload;
    Position cursor; ///< on the screen, when the command came

    bool operator==(const TerminalOscEvent&) const = default;
};

/// Somebody's wish to hear of such commands. Dropping it ends it, as `cancel` does.
class TerminalOscObservation {
  public:
    explicit TerminalOscObservation(std::function<void()> cancellation)
        : cancellation_(std::move(cancellation)) {}
    ~TerminalOscObservation() { cancel(); }
    TerminalOscObservation(const TerminalOscObservation&) = delete;
    TerminalOscObservation& operator=(const TerminalOscObservation&) = delete;

    void cancel() const { cancellation_(); }

  private:
    const std::function<void()> cancellation_;
};

} // namespace cobaltine
