#pragma once

#include "engine/frames/FrameDriver.h"
#include "engine/frames/TerminalRenderOwner.h"
#include "engine/view/ViewCounters.h"
#include "platform/Time.h"

#include <atomic>
#include <memory>

namespace cobaltine {

/// The way of output into a view's terminal, for any thread. It may outlive the view.
class ViewOutput {
  public:
    ViewOutput(std::shared_ptr<TerminalRenderOwner> owner, std::shared_ptr<FrameDriverSignal> frames,
               std::shared_ptr<ViewCounters> counters)
        : owner_(std::move(owner)), frames_(std::move(frames)), counters_(std::move(counters)) {}

    void feed(Bytes bytes);
    /// A frame is being shown. The next one comes a period later, or at once when nothing happens until then.
    void frameBegins(platform::Duration period);
    /// The user waits to see what comes of a key: for a moment a flood gets more frames.
    void inputCame();

  private:
    const std::shared_ptr<TerminalRenderOwner> owner_;
    const std::shared_ptr<FrameDriverSignal> frames_;
    const std::shared_ptr<ViewCounters> counters_;
    std::atomic<platform::Instant> nextFrame_{platform::Instant::min()};
    platform::Instant hurryUntil_{}; ///< on the main thread
};

} // namespace cobaltine
