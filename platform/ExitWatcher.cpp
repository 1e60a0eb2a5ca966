#include "platform/ExitWatcher.h"

#include "platform/Descriptor.h"
#include "platform/Thread.h"

#include <atomic>
#include <mutex>
#include <poll.h>
#include <sys/eventfd.h>
#include <sys/syscall.h>
#include <thread>
#include <vector>

namespace platform {

struct ExitWatcher::Watch {
    Descriptor process; // readable when the process has ended
    std::shared_ptr<Queue> queue;
    Job onExit;
    std::atomic<bool> isOver = false; // reported or called off, whichever came first

    static void report(const std::shared_ptr<Watch>& watch) {
        watch->queue->async([watch] {
            if (!watch->isOver.exchange(true)) watch->onExit();
        });
    }
};

/// One thread waits for all watched processes; it lives while there are any.
class ExitWatcher::Watches {
  public:
    static Watches& shared() {
        static auto& watches = *new Watches; // never destroyed: its thread may outlive the end of main
        return watches;
    }

    void add(std::shared_ptr<Watch> watch) {
        std::lock_guard lock(mutex_);
        watches_.push_back(std::move(watch));
        if (std::exchange(hasThread_, true)) {
            wake();
        } else {
            std::thread([this] { run(); }).detach();
        }
    }

    void remove(const std::shared_ptr<Watch>& watch) {
        std::lock_guard lock(mutex_);
        if (std::erase(watches_, watch) > 0) wake();
    }

  private:
    void wake() { eventfd_write(wakeUp_.get(), 1); }

    void run() {
        nameCurrentThread("exit-watcher");
        while (true) {
            const std::vector<std::shared_ptr<Watch>> watches = current();
            if (watches.empty()) return;
            std::vector<pollfd> polled{{wakeUp_.get(), POLLIN, 0}};
            for (const auto& watch : watches) polled.push_back({watch->process.get(), POLLIN, 0});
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

ExitWatcher::ExitWatcher(pid_t child, std::shared_ptr<Queue> queue, Job onExit)
    : watch_(std::make_shared<Watch>()) {
    watch_->process = Descriptor(static_cast<int>(syscall(SYS_pidfd_open, child, 0)));
    watch_->queue = std::move(queue);
    watch_->onExit = std::move(onExit);
    if (watch_->process) {
        Watches::shared().add(watch_);
    } else {
        Watch::report(watch_); // no such process: it has ended and been reaped
    }
}

ExitWatcher::~ExitWatcher() {
    if (watch_->isOver.exchange(true)) return;
    watch_->onExit = nullptr;
    Watches::shared().remove(watch_);
}

} // namespace platform
