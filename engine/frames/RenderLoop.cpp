#include "engine/frames/RenderLoop.h"

#include "platform/Thread.h"

#include <condition_variable>
#include <system_error>
#include <thread>
#include <utility>

namespace cobaltine {

struct RenderLoop::State {
    explicit State(std::function<void()> body) : onRender(std::move(body)) {}

    const std::function<void()> onRender;
    std::mutex frameLock; ///< comes before the other one

    std::mutex mutex;
    std::condition_variable woken;
    bool pending = false;
    bool stopped = false;
    std::thread thread;
    RenderLoopCounters counters;

    void run();
};

void RenderLoop::State::run() {
    platform::nameCurrentThread("cobaltine.render");
    while (true) {
        {
            std::unique_lock lock(mutex);
            woken.wait(lock, [&] { return pending || stopped; });
            if (stopped) return;
            pending = false;
        }
        const std::lock_guard frame(frameLock);
        {
            const std::lock_guard lock(mutex);
            if (stopped) return;
            ++counters.frames;
        }
        onRender();
    }
}

RenderLoop::RenderLoop(std::function<void()> onRender)
    : state_(std::make_shared<State>(std::move(onRender))) {}

RenderLoop::~RenderLoop() {
    stop();
}

void RenderLoop::start() {
    const std::lock_guard lock(state_->mutex);
    if (state_->stopped || state_->thread.joinable()) return;
    try {
        state_->thread = std::thread([state = state_] { state->run(); });
    } catch (const std::system_error&) { // there is no room for another thread
    }
}

void RenderLoop::requestFrame() {
    const std::shared_ptr<State> state = state_; // the frame may destroy this loop
    const std::lock_guard lock(state->mutex);
    ++state->counters.signals;
    if (state->stopped) return;
    if (std::exchange(state->pending, true))
        ++state->counters.coalesced;
    else
        state->woken.notify_one();
}

void RenderLoop::stop() {
    const std::shared_ptr<State> state = state_;
    std::unique_lock lock(state->mutex);
    if (std::exchange(state->stopped, true)) return;
    state->pending = false;
    state->woken.notify_one();
    std::thread thread = std::move(state->thread);
    lock.unlock();
    if (!thread.joinable()) return;
    if (thread.get_id() == std::this_thread::get_id())
        thread.detach(); // it ends with the frame that it is in
    else
        thread.join();
}

bool RenderLoop::isRunning() const {
    const std::lock_guard lock(state_->mutex);
    return !state_->stopped && state_->thread.joinable();
}

std::mutex& RenderLoop::frameLock() {
    return state_->frameLock;
}

RenderLoopCounters RenderLoop::counters() const {
    const std::lock_guard lock(state_->mutex);
    return state_->counters;
}

void RenderLoop::resetCounters() {
    const std::lock_guard lock(state_->mutex);
    state_->counters = {};
}

} // namespace cobaltine
