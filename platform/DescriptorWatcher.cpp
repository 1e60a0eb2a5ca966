#include "platform/DescriptorWatcher.h"

#include "platform/Thread.h"

#include <atomic>
#include <mutex>
#include <poll.h>
#include <sys/eventfd.h>
#include <vector>

namespace platform {

struct DescriptorWatcher::Watch {
    std::shared_ptr<const Descriptor> descriptor;
    short events = 0;
    std::shared_ptr<Queue> queue;
    Job onReady;
    std::atomic<bool> isOver = false; // reported or called off, whichever came first

    static void report(const std::shared_ptr<Watch>& watch) {
        const auto queue = std::move(watch->queue); // or they would hold each other when it never runs
        queue->async([watch] {
            if (!watch->isOver.exchange(true)) watch->onReady();
        });
    }
};

/// One thread waits for all watched descriptors; it lives while there are any.
class DescriptorWatcher::Watches {
  public:
    static Watches& shared() {
        static auto& watches = *new Watches; // never destroyed: its thread may outlive the end of main
        return watches;
    }

    void add(std::shared_ptr<Watch> watch) {
        {
            std::lock_guard lock(mutex_);
            watches_.push_back(std::move(watch));
            if (std::exchange(hasThread_, true)) return wake();
        }
        startThread([this] { run(); });
    }

    void remove(const std::shared_ptr<Watch>& watch) {
        std::lock_guard lock(mutex_);
        if (std::erase(watches_, watch) > 0) wake();
    }

  private:
    void wake() { eventfd_write(wakeUp_.get(), 1); }

    void run() {
        nameCurrentThread("watcher");
        while (true) {
            const std::vector<std::shared_ptr<Watch>> watches = current();
            if (watches.empty()) return;
            std::vector<pollfd> polled{{wakeUp_.get(), POLLIN, 0}};
            for (const auto& watch : watches) polled.push_back({watch->descriptor->get(), watch->events, 0});
            if (poll(polled.data(), polled.size(), -1) < 0) continue;
            eventfd_t wakes = 0;
            if (polled[0].revents != 0) eventfd_read(wakeUp_.get(), &wakes);
            for (std::size_t i = 0; i < watches.size(); ++i) {
                if (polled[i + 1].revents == 0) continue;
                remove(watches[i]);
                Watch::report(watches[i]);
            }
        }
    }

    std::vector<std::shared_ptr<Watch>> current() {
        std::lock_guard lock(mutex_);
        hasThread_ = !watches_.empty();
        return watches_;
    }

    std::mutex mutex_;
    std::vector<std::shared_ptr<Watch>> watches_;
    bool hasThread_ = false;
    const Descriptor wakeUp_{eventfd(0, EFD_CLOEXEC | EFD_NONBLOCK)};
};

DescriptorWatcher::DescriptorWatcher(std::shared_ptr<const Descriptor> descriptor, short events,
                                     std::shared_ptr<Queue> queue, Job onReady)
    : watch_(std::make_shared<Watch>()) {
    watch_->descriptor = std::move(descriptor);
    watch_->events = events;
    watch_->queue = std::move(queue);
    watch_->onReady = std::move(onReady);
    if (*watch_->descriptor) {
        Watches::shared().add(watch_);
    } else {
        Watch::report(watch_);
    }
}

DescriptorWatcher::~DescriptorWatcher() {
    if (watch_->isOver.exchange(true)) return;
    watch_->onReady = nullptr;
    Watches::shared().remove(watch_);
}

} // namespace platform
