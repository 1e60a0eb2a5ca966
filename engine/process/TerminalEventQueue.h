#pragma once

#include "platform/Queue.h"

#include <cstdint>
#include <functional>
#include <memory>

namespace cobaltine {

/// In the order in which they are delivered.
enum class TerminalEvent : std::uint8_t {
    bufferActivated,
    mouseModeChanged,
    bell,
    programStatusChanged,
    mousePointerShapeChanged,
};
inline constexpr int terminalEventCount = 5;

/// Carries events of a terminal from any thread to the main one.
///
/// An event is a flag, not a message: however often it is posted before it is delivered, it is delivered
/// once.
class TerminalEventQueue {
  public:
    explicit TerminalEventQueue(std::shared_ptr<platform::Queue> mainQueue);

    /// Names the receiver, once. Both are called on the main queue only; `canDeliverInline` tells there
    /// whether an event may be delivered before `post` returns.
    void configure(std::function<void(TerminalEvent)> onDrain, std::function<bool()> canDeliverInline);

    /// May be called from any thread, with the terminal's lock held too.
    void post(TerminalEvent event);

  private:
    struct Core;
    const std::shared_ptr<Core> core_;
};

} // namespace cobaltine
