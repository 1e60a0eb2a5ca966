#pragma once

#include "engine/frames/FrameClock.h"
#include "engine/frames/FrameWindow.h"
#include "platform/OptionSet.h"
#include "platform/Queue.h"

#include <cstdint>
#include <functional>
#include <memory>

namespace cobaltine {

enum class FrameEvent : std::uint8_t {
    dirty = 1,     ///< something changed: a frame is due
    immediate = 2, ///< don't wait for the clock
    displayLinkTick = 4,
    shutdown = 8, ///< for good
};
using FrameEvents = platform::OptionSet<FrameEvent>;

/// The letter box of a frame driver. Any thread posts; at most one delivery to the main queue is under way.
class FrameDriverSignal {
  public:
    explicit FrameDriverSignal(std::shared_ptr<platform::Queue> mainQueue);
    ~FrameDriverSignal();

    void signal(FrameEvents events);
    /// Whatever waits is forgotten, and whatever comes later, too.
    void requestShutdown();

  private:
    friend class FrameDriver;
    struct State;
    std::shared_ptr<State> state_;
};

struct FrameDriverCounters {
    std::int64_t ticks = 0;
    std::int64_t frames = 0;
    std::int64_t idleTicks = 0;
    std::int64_t pauses = 0;
    std::int64_t immediateTicks = 0;
    std::int64_t deliveries = 0;

    bool operator==(const FrameDriverCounters&) const = default;
};

/// Calls for frames at the screen's pace, and only while something changes. Lives on the main thread.
///
/// A callback may end the driver, which outlives the call that it is in.
class FrameDriver {
  public:
    /// Without a clock it takes one that beats on the main queue.
    explicit FrameDriver(std::shared_ptr<FrameDriverSignal> signal, std::shared_ptr<FrameClock> clock = {});
    ~FrameDriver();
    FrameDriver(const FrameDriver&) = delete;
    FrameDriver& operator=(const FrameDriver&) = delete;

    void setOnTick(std::function<void()> onTick);
    void setOnVisibilityChanged(std::function<void(bool isVisible)> onVisibilityChanged);

    /// None while the view is in no window.
    void attach(std::shared_ptr<FrameWindow> window);
    /// Whether an unseen window gets no frames; on at first.
    void setVisibilitySuspensionEnabled(bool on);
    bool visibilitySuspensionEnabled() const;
    bool isVisibilitySuspended() const;

    void drainPendingEvents();
    bool isRunning() const; ///< the clock is on
    const FrameDriverCounters& counters() const;
    void resetCounters();

  private:
    struct State;
    std::shared_ptr<State> state_;
};

} // namespace cobaltine
