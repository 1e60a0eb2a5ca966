#pragma once

#include <atomic>
#include <cstdint>
#include <functional>
#include <memory>
#include <mutex>
#include <utility>

namespace cobaltine {

/// A value that several threads share, behind a mutex of its own.
template <typename Value>
class Locked {
  public:
    explicit Locked(Value value = {}) : value_(std::move(value)) {}

    /// Runs the body with the value to read or change. The body must not use the same box again.
    template <typename Body>
    decltype(auto) withLock(Body&& body) {
        std::lock_guard guard(lock_);
        return body(value_);
    }

  private:
    std::mutex lock_;
    Value value_;
};

/// A callback that any thread may replace or call. It runs without a lock, so it may use its own box.
class LockedVoidCallback {
  public:
    using Callback = std::function<void()>;

    explicit LockedVoidCallback(Callback callback = {}) { set(std::move(callback)); }

    void set(Callback callback) {
        auto next = callback ? std::make_shared<const Callback>(std::move(callback)) : nullptr;
        callback_.withLock([&](auto& current) { current.swap(next); }); // the old one dies outside the lock
    }
    Callback get() {
        const auto current = held();
        return current ? *current : Callback();
    }
    void invoke() {
        if (const auto current = held()) (*current)();
    }

  private:
    std::shared_ptr<const Callback> held() {
        return callback_.withLock([](const auto& current) { return current; });
    }

    Locked<std::shared_ptr<const Callback>> callback_;
};

/// A number that any thread may read or write as a whole. It orders no other memory.
class LockedCount {
  public:
    std::int64_t value() const { return value_.load(std::memory_order_relaxed); }
    void setValue(std::int64_t value) { value_.store(value, std::memory_order_relaxed); }

  private:
    std::atomic<std::int64_t> value_ = 0;
};

} // namespace cobaltine
