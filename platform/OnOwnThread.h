#pragma once

#include "platform/Queue.h"

#include <atomic>
#include <future>
#include <memory>
#include <optional>

namespace platform {

/// An object that only a thread of its own touches, for what it does may take for ever: a disk that was
/// switched off keeps whoever reads there waiting.
///
/// Who asks it waits for the patience at most, and no more at all until the object is free again, unless it
/// insists. For any thread; copies share the object.
template <typename Object>
class OnOwnThread {
  public:
    /// The queue serves nothing else.
    OnOwnThread(Object object, std::shared_ptr<Queue> queue, Duration patience)
        : shared_(std::make_shared<Shared>(std::move(object))),
          queue_(std::move(queue)),
          patience_(patience) {}

    /// What the call returns. None when that takes too long: what has begun still comes to its end.
    template <typename Call, typename... Arguments>
    auto ask(Call call, Arguments... arguments) const {
        std::promise<std::invoke_result_t<Call&, Object&, Arguments...>> promise;
        auto answer = promise.get_future();
        std::optional<decltype(answer.get())> result;
        const Instant now = Clock::now();
        const bool insists = now < insistsUntil_;
        if (isBusy() && !insists) return result;
        tell([=, promise = std::move(promise)](Object& object) mutable {
            promise.set_value(std::invoke(call, object, std::move(arguments)...));
        });
        if (answer.wait_until(insists ? insistsUntil_ : now + patience_) == std::future_status::ready) {
            result = answer.get();
        } else {
            ++shared_->left;
            queue_->async([shared = shared_] { --shared->left; });
        }
        return result;
    }

    /// Who asks during the next so many patiences waits until they are over, also for a busy object.
    void insist(int patiences) { insistsUntil_ = Clock::now() + patiences * patience_; }

    /// The same object for somebody with a quarter of the patience.
    OnOwnThread hurried() const {
        OnOwnThread copy = *this;
        copy.patience_ /= 4;
        return copy;
    }

    /// Waits for nothing; the call comes after all earlier ones.
    template <typename Call, typename... Arguments>
    void tell(Call call, Arguments... arguments) const {
        queue_->async(
            [shared = shared_, call = std::move(call), ... arguments = std::move(arguments)]() mutable {
                std::invoke(call, shared->object, std::move(arguments)...);
            });
    }

    /// For what may take long: until it is done nobody waits for the object. Then the handler gets what the
    /// call returns, on the object's thread.
    template <typename Call, typename Handler>
    void leave(Call call, Handler handler) const {
        ++shared_->left;
        queue_->async([shared = shared_, call = std::move(call), handler = std::move(handler)]() mutable {
            auto answer = std::invoke(call, shared->object);
            --shared->left;
            handler(std::move(answer));
        });
    }

    bool isBusy() const { return shared_->left > 0; }

  private:
    struct Shared {
        explicit Shared(Object given) : object(std::move(given)) {}

        Object object;
        std::atomic<int> left = 0; ///< calls that nobody waits for
    };

    std::shared_ptr<Shared> shared_;
    std::shared_ptr<Queue> queue_;
    Duration patience_;
    Instant insistsUntil_;
};

} // namespace platform
