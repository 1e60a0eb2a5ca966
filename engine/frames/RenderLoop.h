#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <mutex>

namespace cobaltine {

struct RenderLoopCounters {
    std::int64_t signals = 0; ///< requests
    std::int64_t frames = 0;
    std::int64_t coalesced = 0; ///< requests that found another one waiting

    bool operator==(const RenderLoopCounters&) const = default;
};

/// A thread that draws the frames of one view, one at a time. Usable from any thread.
///
/// It may be stopped, and even destroyed, by a frame of its own, which then comes to its end.
class RenderLoop {
  public:
    explicit RenderLoop(std::function<void()> onRender);
    ~RenderLoop();
    RenderLoop(const RenderLoop&) = delete;
    RenderLoop& operator=(const RenderLoop&) = delete;

    /// Isn't running then when the system has no room for another thread.
    void start();
    /// Any number of requests between two frames gives one frame.
    void requestFrame();
    /// For good. No frame runs any more when it returns, but for the one that calls it.
    void stop();
    bool isRunning() const;

    /// Runs the body while no frame is drawn. It comes before all other locks.
    template <typename Body>
    decltype(auto) withFrameLock(Body&& body) {
        const std::lock_guard guard(frameLock());
        return body();
    }

    RenderLoopCounters counters() const;
    void resetCounters();

  private:
    struct State;
    std::mutex& frameLock();

    const std::shared_ptr<State> state_; ///< shared with the thread
};

} // namespace cobaltine
