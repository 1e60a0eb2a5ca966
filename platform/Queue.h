#pragma once

#include "platform/Time.h"

#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <string>

namespace platform {

using Job = std::move_only_function<void()>;

/// Runs jobs one at a time, in the order given.
///
/// A job is destroyed right after it ran, so a queue keeps nothing alive that it has done with.
class Queue {
  public:
    /// Names a job that waits for its time.
    enum class Delayed : std::uint64_t {};

    virtual ~Queue() = default;

    virtual void async(Job job) = 0;

    /// Runs the job at its time, or as soon after it as the queue is free.
    virtual Delayed at(Instant time, Job job) = 0;
    Delayed after(Duration delay, Job job) { return at(Clock::now() + delay, std::move(job)); }

    /// Takes a waiting job back and destroys it; false when it has begun or is done.
    virtual bool cancel(Delayed job) = 0;

    /// Whether the caller runs in a job of this queue.
    virtual bool isCurrent() const = 0;

    /// Runs the body on the queue and returns its result. Must not be called from a job of the same queue.
    template <typename Body>
    auto sync(Body&& body) -> std::invoke_result_t<Body&> {
        using Result = std::invoke_result_t<Body&>;
        if constexpr (std::is_void_v<Result>) {
            runAndWait([&] { body(); });
        } else {
            std::optional<Result> result;
            runAndWait([&] { result.emplace(body()); });
            return std::move(*result);
        }
    }

  private:
    void runAndWait(Job job);
};

/// One moment on a queue that can be moved and called off, as often as wanted and from any thread.
///
/// After `cancel` or a new `arm` on the queue itself, the handler is not called for the earlier moment. From
/// another thread a call that has already begun may still be running.
class Timer {
  public:
    Timer(std::shared_ptr<Queue> queue, Job handler);
    ~Timer();
    Timer(const Timer&) = delete;
    Timer& operator=(const Timer&) = delete;

    void arm(Instant time);
    void cancel();

  private:
    struct Shared;
    std::shared_ptr<Queue> queue_;
    std::shared_ptr<Shared> shared_;
};

} // namespace platform
