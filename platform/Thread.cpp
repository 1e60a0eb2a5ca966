#include "platform/Thread.h"

#include <atomic>
#include <chrono>
#include <memory>
#include <pthread.h>
#include <sys/resource.h>
#include <thread>
#include <unistd.h>
#include <utility>

namespace platform {

namespace {

std::string& threadName() {
    thread_local std::string name;
    return name;
}

} // namespace

ThreadId currentThreadId() {
    static std::atomic<std::uint64_t> last{0};
    thread_local const ThreadId id{last.fetch_add(1, std::memory_order_relaxed) + 1};
    return id;
}

const std::string& currentThreadName() {
    return threadName();
}

void nameCurrentThread(std::string name) {
    pthread_setname_np(pthread_self(), kernelThreadName(name).c_str());
    threadName() = std::move(name);
}

/// Linux keeps this value for each thread.
void yieldToOtherThreads() {
    constexpr int niceness = 10;
    setpriority(PRIO_PROCESS, 0, niceness);
}

bool isMainThread() {
    thread_local const bool isMain = gettid() == getpid();
    return isMain;
}

void startThread(std::move_only_function<void()> body) {
    using Body = std::move_only_function<void()>;
    auto waiting = std::make_unique<Body>(std::move(body));
    const auto run = [](void* given) -> void* {
        const std::unique_ptr<Body> owned(static_cast<Body*>(given));
        (*owned)();
        return nullptr;
    };
    pthread_t thread{};
    while (pthread_create(&thread, nullptr, run, waiting.get()) != 0)
        std::this_thread::sleep_for(std::chrono::milliseconds(10));
    static_cast<void>(waiting.release()); // the thread has it
    pthread_detach(thread);
}

std::string kernelThreadName(const std::string& name) {
    constexpr std::size_t room = 15;
    if (name.size() <= room) return name;
    constexpr std::size_t head = 5;
    return name.substr(0, head) + "~" + name.substr(name.size() - (room - head - 1));
}

} // namespace platform
