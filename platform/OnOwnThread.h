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
/// Who asks it waits for the patience at most, and no more at all until the object is free again. For any
/// thread; copies share the object.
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
        if (isBusy()) return result;
        tell([=, promise = std::move(promise)](Object& object) mutable {
            promise.set_value(std::invoke(call, object, std::move(arguments)...));
        });
        if (answer.wait_for(patience_) == std::future_status::ready) {
            result = answer.get();
        } else {
            shared_->isBusy = true;
            queue_->async([shared = shared_] { shared->isBusy = false; });
        }
        return result;
    }

    /// Waits for nothing; the call comes after all earlier ones.
    template <typename Call, typename... Arguments>
    void tell(Call call, Arguments... arguments) const {
        queue_->async(
            [shared = shared_, call = std::move(call), ... arguments = std::move(arguments)]() mutable {
                std::invoke(call, shared->object, std::move(arguments)...);
            });
    }

    /// Whether somebody has waited in vain for what it still does.
    bool isBusy() const { return shared_->isBusy; }

  private:
    struct Shared {
        explicit Shared(Object given) : object(std::move(given)) {}

        Object object;
        std::atomic<bool> isBusy = false;
    };

    std::shared_ptr<Shared> shared_;
    std::shared_ptr<Queue> queue_;
    Duration patience_;
};

} // namespace platform
