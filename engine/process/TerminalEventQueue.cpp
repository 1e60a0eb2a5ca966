#include "engine/process/TerminalEventQueue.h"

#include "engine/model/Locked.h"
#include "platform/Check.h"

namespace cobaltine {

struct TerminalEventQueue::Core : std::enable_shared_from_this<Core> {
    using Events = std::uint32_t; // one bit for each

    struct State {
        Events pending = 0;
        bool drainScheduled = false;
        bool configured = false;
        std::function<void(TerminalEvent)> onDrain = {};
        std::function<bool()> canDeliverInline = {};
    };

    const std::shared_ptr<platform::Queue> mainQueue;
    Locked<State> state;

    explicit Core(std::shared_ptr<platform::Queue> queue) : mainQueue(std::move(queue)) {}

    static Events bit(TerminalEvent event) { return Events{1} << static_cast<int>(event); }

    bool canDeliverNow() {
        if (!mainQueue->isCurrent()) return false;
        const auto canDeliverInline = state.withLock([](const State& held) { return held.canDeliverInline; });
        return canDeliverInline && canDeliverInline();
    }

    void scheduleDrain(TerminalEvent event) {
        const bool isScheduled = state.withLock([&](State& held) {
            held.pending |= bit(event);
            return std::exchange(held.drainScheduled, true);
        });
        if (isScheduled) return;
        mainQueue->async([self = weak_from_this()] {
            if (const auto core = self.lock()) core->deliver(core->takePending());
        });
    }

    Events takePending() {
        return state.withLock([](State& held) {
            held.drainScheduled = false;
            return std::exchange(held.pending, 0);
        });
    }

    void deliver(Events events) {
        if (events == 0) return;
        const auto onDrain = state.withLock([](const State& held) { return held.onDrain; });
        if (!onDrain) return;
        for (int event = 0; event < terminalEventCount; ++event)
            if ((events & bit(TerminalEvent(event))) != 0) onDrain(TerminalEvent(event));
    }
};

TerminalEventQueue::TerminalEventQueue(std::shared_ptr<platform::Queue> mainQueue)
    : core_(std::make_shared<Core>(std::move(mainQueue))) {}

void TerminalEventQueue::configure(std::function<void(TerminalEvent)> onDrain,
                                   std::function<bool()> canDeliverInline) {
    core_->state.withLock([&](Core::State& state) {
        CHECK(!std::exchange(state.configured, true));
        state.onDrain = std::move(onDrain);
        state.canDeliverInline = std::move(canDeliverInline);
    });
}

void TerminalEventQueue::post(TerminalEvent event) {
    if (core_->canDeliverNow()) {
        core_->deliver(core_->takePending() | Core::bit(event));
    } else {
        core_->scheduleDrain(event);
    }
}

} // namespace cobaltine
