#pragma once

#include "platform/Queue.h"

#include <atomic>
#include <functional>
#include <memory>

namespace cobaltine {

/// Lets the caret of drawn frames come and go. Usable from any thread, and never waits for a frame.
class GpuCaretBlink {
  public:
    /// `changed` is called on the queue whenever the caret has to be drawn anew.
    GpuCaretBlink(std::shared_ptr<platform::Queue> queue, std::function<void()> changed);

    /// For the frame that is drawn now. A caret that doesn't blink is always seen.
    bool isSeen(bool blinks);
    /// A key was typed: the caret stays for a whole interval.
    void restart();
    void rest() { isSeen(false); }

  private:
    struct State;
    const std::shared_ptr<State> state_;
};

} // namespace cobaltine
