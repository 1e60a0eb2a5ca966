#pragma once

#include <functional>
#include <memory>
#include <vector>

namespace platform {

/// Keeps a listener listening for as long as it lives.
using Subscription = std::shared_ptr<void>;

/// Tells its listeners that something happened. For one thread; listeners may come and go while they are
/// told.
template <typename... Arguments>
class Notifier {
  public:
    [[nodiscard]] Subscription subscribe(std::function<void(Arguments...)> listener) {
        auto shared = std::make_shared<std::function<void(Arguments...)>>(std::move(listener));
        std::erase_if(listeners_, [](const auto& one) { return one.expired(); });
        listeners_.push_back(shared);
        return shared;
    }

    void notify(Arguments... arguments) const {
        const auto listeners = listeners_;
        for (const auto& one : listeners)
            if (const auto listener = one.lock()) (*listener)(arguments...);
    }

  private:
    std::vector<std::weak_ptr<std::function<void(Arguments...)>>> listeners_;
};

} // namespace platform
