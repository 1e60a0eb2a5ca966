/*
 * Decides when a view draws. Events are gathered in the signal under a lock and delivered to the
 * driver on the main queue, with one delivery standing for whatever arrives until it takes them.
 * The driver then starts its clock, ticks at once or shuts down. While the clock runs, its beats
 * fetch the events and draw if something is dirty; after enough idle beats, or when the window is
 * hidden, it stops. Invalidation is final: no tick, clock start or window is accepted afterwards.
 */
#include "engine/frames/FrameDriver.h"

#include "engine/model/Locked.h"
#include "platform/Check.h"
#include "platform/SerialQueue.h"

#include <algorithm>
#include <cstdlib>
#include <optional>
#include <string_view>
#include <utility>

namespace cobaltine {

namespace {

constexpr platform::Duration shortestResumePause = std::chrono::milliseconds(16);
// At 60 Hz the clock runs on for about 133 ms after the last drawn frame, which spares restarts
// between frames that follow closely.
constexpr std::int64_t idleTicksBeforePause = 8;

/// A screen that names no sensible rate counts as one of 60 Hz.
platform::Duration framePeriod(platform::Duration refreshPeriod) {
    using namespace std::chrono_literals;
    constexpr platform::Duration slowest = 1'000'000'000ns / 24;
    constexpr platform::Duration usual = 1'000'000'000ns / 60;
    constexpr platform::Duration fastest = 1'000'000'000ns / 240;
    // 50 ms is slower than 24 Hz and counts as 60 Hz, while 2 ms is held at the 4.17 ms of 240 Hz.
    return refreshPeriod <= 0ns || refreshPeriod > slowest ? usual : std::max(refreshPeriod, fastest);
}

/// Frames may be clocked by another thread, as some screens do it.
bool usesClockThread() {
    const char* value = std::getenv("COBALTINE_FORCE_CVDISPLAYLINK");
    return value && std::string_view(value) == "1";
}

std::shared_ptr<FrameClock> defaultClock(const std::shared_ptr<platform::Queue>& mainQueue) {
    if (!usesClockThread()) return makeTimerFrameClock(mainQueue);
    return makeTimerFrameClock(std::make_shared<platform::SerialQueue>("cobaltine.frame-clock"));
}

} // namespace

// ---- The signal

struct FrameDriverSignal::State : std::enable_shared_from_this<State> {
    using Sink = std::function<void()>;
    struct Values {
        FrameEvents pending;
        bool deliveryScheduled = false;
        bool linkRunning = false;
        bool shutdownRequested = false;
        bool sinkConfigured = false;
        std::shared_ptr<const Sink> sink;
    };

    explicit State(std::shared_ptr<platform::Queue> queue) : queue(std::move(queue)) {}

    const std::shared_ptr<platform::Queue> queue;
    Locked<Values> values;

    /// Runs the body, which says whether the events need a delivery of their own.
    template <typename Body>
    void change(Body&& body) {
        // The flag is set under the same lock as the events, so two threads can't both schedule a
        // delivery. It stays set until takePending fetches the events. Without a sink nothing is
        // scheduled, and the events wait for configureSink.
        const bool schedules = values.withLock([&](Values& current) {
            if (!body(current) || current.deliveryScheduled || !current.sink) return false;
            return current.deliveryScheduled = true;
        });
        if (!schedules) return;
        queue->async([weak = weak_from_this()] { // the queue may never get to it
            if (const auto self = weak.lock()) self->deliver();
        });
    }

    void post(FrameEvents events) {
        change([&](Values& current) {
            if (current.shutdownRequested) return false;
            current.pending.insert(events);
            // The next beat of the clock takes these along.
            return !(current.linkRunning && events == FrameEvent::dirty);
        });
    }
    void requestShutdown() {
        change([](Values& current) {
            if (std::exchange(current.shutdownRequested, true)) return false;
            // Replaces whatever was pending, and post refuses events from here on, so the shutdown
            // is delivered alone.
            current.pending = FrameEvent::shutdown;
            return true;
        });
    }

    void deliver() {
        // Copied out and called without the lock, because the sink comes back through takePending,
        // which takes it again. The copy also keeps the sink alive if it is removed meanwhile.
        const auto sink = values.withLock([](Values& current) { return current.sink; });
        if (sink) (*sink)();
    }

    void configureSink(Sink sink) {
        change([&](Values& current) {
            // The flag outlasts removeSink, so a signal serves one driver in its whole life.
            CHECK(!current.sinkConfigured);
            current.sinkConfigured = true;
            current.sink = std::make_shared<const Sink>(std::move(sink));
            return !current.pending.isEmpty();
        });
    }
    void setLinkRunning(bool isRunning) {
        change([&](Values& current) {
            current.linkRunning = isRunning;
            // Dirty events that counted on the next beat have none to wait for once the clock
            // stops, so they need a delivery now.
            return !isRunning && !current.pending.isEmpty();
        });
    }
    FrameEvents takePending() {
        return values.withLock([](Values& current) {
            current.deliveryScheduled = false;
            return std::exchange(current.pending, {});
        });
    }
    void removeSink() {
        std::shared_ptr<const Sink> former; // dies after the lock is released
        values.withLock([&](Values& current) {
            current.pending = {};
            current.deliveryScheduled = current.linkRunning = false;
            former.swap(current.sink);
        });
    }
};

FrameDriverSignal::FrameDriverSignal(std::shared_ptr<platform::Queue> mainQueue)
    : state_(std::make_shared<State>(std::move(mainQueue))) {}

FrameDriverSignal::~FrameDriverSignal() = default;

void FrameDriverSignal::signal(FrameEvents events) {
    state_->post(events);
}

void FrameDriverSignal::requestShutdown() {
    state_->requestShutdown();
}

// ---- The driver

struct FrameDriver::State : std::enable_shared_from_this<State> {
    template <typename... Arguments>
    using Callback = std::shared_ptr<const std::function<void(Arguments...)>>;

    /// A callback may take itself away.
    template <typename... Arguments>
    static void call(Callback<Arguments...> callback, Arguments... arguments) {
        if (callback && *callback) (*callback)(arguments...);
    }

    std::shared_ptr<FrameDriverSignal::State> signal;
    std::shared_ptr<FrameClock> clock;
    Callback<> onTick;
    Callback<bool> onVisibilityChanged;

    bool dirty = false;
    bool running = false;
    bool invalidated = false;
    platform::Duration period{};
    std::optional<platform::Instant> lastResumeTick;
    std::int64_t idleTickCount = 0;
    FrameDriverCounters counters;

    std::shared_ptr<FrameWindow> window;
    bool windowAttached = true;
    bool lastReportedVisibility = true;
    bool effectivelyVisible = true;
    bool visibilitySuspensionEnabled = true;
    bool visibilitySuspended = false;

    void drainPendingEvents();
    void tick(bool isImmediate);
    bool startClockIfNeeded();
    void startClock();
    void beat();
    void stopClock();
    void tickIfIdleLongEnough();
    void attach(std::shared_ptr<FrameWindow> newWindow);
    void windowChanged();
    void updateVisibilitySuspension();
    void invalidate();
};

void FrameDriver::State::drainPendingEvents() {
    const FrameEvents events = signal->takePending();
    if (events.contains(FrameEvent::shutdown)) return invalidate();
    if (events.isEmpty() || invalidated) return;
    if (events.contains(FrameEvent::dirty)) {
        dirty = true;
        // If the clock already runs, the next beat draws this; if it was started just now, the
        // first frame needn't wait for a whole period.
        if (startClockIfNeeded()) tickIfIdleLongEnough();
    }
    if (events.contains(FrameEvent::immediate)) tick(true);
    if (events.contains(FrameEvent::displayLinkTick)) {
        // Fetches what was posted since the events were taken, so that this beat draws it too. The
        // set was emptied above, so the nested call returns at once if nothing new came.
        drainPendingEvents();
        tick(false);
    }
}

void FrameDriver::State::tick(bool isImmediate) {
    if (invalidated) return;
    if (isImmediate) ++counters.immediateTicks;
    ++counters.ticks;
    // Cleared before the callback, so that a dirty event drained while it runs still leads to
    // another frame.
    if (std::exchange(dirty, false)) {
        idleTickCount = 0;
        ++counters.frames;
        return call(onTick);
    }
    // An immediate tick with nothing to draw doesn't count as idle while the clock stands still.
    if (!running) return;
    ++counters.idleTicks;
    if (++idleTickCount < idleTicksBeforePause) return;
    idleTickCount = 0;
    ++counters.pauses;
    stopClock();
}

bool FrameDriver::State::startClockIfNeeded() {
    // When this refuses, dirty stays set, so that attaching a window or ending a suspension can
    // start the clock for it later.
    if (invalidated || !dirty || running || visibilitySuspended || !window) return false;
    running = true;
    idleTickCount = 0;
    signal->setLinkRunning(true);
    startClock();
    return true;
}

void FrameDriver::State::startClock() {
    period = framePeriod(window->refreshPeriod());
    clock->start(period, [weak = weak_from_this(), signal = signal] {
        // A clock on another thread posts its beat and leaves the driver's state alone, which has
        // no lock of its own. The signal is held firmly for that, the driver weakly, so that a
        // running clock doesn't keep it alive.
        if (!signal->queue->isCurrent()) return signal->post(FrameEvent::displayLinkTick);
        if (const auto driver = weak.lock()) driver->beat();
    });
}

void FrameDriver::State::beat() {
    drainPendingEvents();
    tick(false);
}

void FrameDriver::State::stopClock() {
    if (!std::exchange(running, false)) return;
    // Stopped before the signal is told, which may then schedule a delivery for events that were
    // left to the next beat.
    clock->stop();
    signal->setLinkRunning(false);
}

/// A clock that just started draws at once, but not faster than it would beat.
void FrameDriver::State::tickIfIdleLongEnough() {
    const platform::Instant now = clock->now();
    if (invalidated || !dirty || visibilitySuspended) return;
    // A clock that restarts 10 ms after the last such tick doesn't draw at once. Dirty stays set,
    // and its first beat draws instead.
    if (lastResumeTick && now - *lastResumeTick < shortestResumePause) return;
    lastResumeTick = now;
    tick(true);
}

void FrameDriver::State::attach(std::shared_ptr<FrameWindow> newWindow) {
    if (window) window->setChangeHandler({});
    stopClock();
    window.reset();
    windowAttached = newWindow != nullptr;
    if (newWindow) lastReportedVisibility = newWindow->isVisible();
    // Runs while no window is set, so it can't start the clock yet; that happens at the end, once
    // the handler is in place. It may call back into code that invalidates the driver, hence the
    // check that follows.
    updateVisibilitySuspension();
    if (!newWindow || invalidated) return;
    window = std::move(newWindow);
    window->setChangeHandler([weak = weak_from_this()] {
        if (const auto driver = weak.lock()) driver->windowChanged();
    });
    startClockIfNeeded();
}

void FrameDriver::State::windowChanged() {
    if (!window) return;
    lastReportedVisibility = window->isVisible();
    // It may be on another screen now.
    if (running && framePeriod(window->refreshPeriod()) != period) startClock();
    updateVisibilitySuspension();
}

void FrameDriver::State::updateVisibilitySuspension() {
    const bool isVisible = lastReportedVisibility && windowAttached;
    // Visibility is reported even if suspension is disabled; the setting decides just whether the
    // clock stops.
    if (std::exchange(effectivelyVisible, isVisible) != isVisible) call(onVisibilityChanged, isVisible);
    const bool wasSuspended = visibilitySuspended;
    visibilitySuspended = !effectivelyVisible && visibilitySuspensionEnabled;
    if (visibilitySuspended)
        stopClock();
    else if (wasSuspended && startClockIfNeeded())
        tickIfIdleLongEnough();
}

void FrameDriver::State::invalidate() {
    // Both a delivered shutdown and the destructor lead here, and the second call does nothing.
    if (std::exchange(invalidated, true)) return;
    dirty = false;
    stopClock();
    if (window) window->setChangeHandler({});
    window.reset();
    signal->removeSink();
    onTick.reset();
}

FrameDriver::FrameDriver(std::shared_ptr<FrameDriverSignal> signal, std::shared_ptr<FrameClock> clock)
    : state_(std::make_shared<State>()) {
    state_->signal = signal->state_;
    state_->clock = clock ? std::move(clock) : defaultClock(signal->state_->queue);
    // The driver's state owns the signal's, which keeps this sink. A firm reference back would be
    // a cycle that holds both.
    state_->signal->configureSink([weak = std::weak_ptr(state_)] {
        const std::shared_ptr<State> driver = weak.lock();
        if (!driver) return;
        ++driver->counters.deliveries;
        driver->drainPendingEvents();
    });
}

FrameDriver::~FrameDriver() {
    const std::shared_ptr<State> state = state_;
    // Refuses further events first, then cleans up without waiting for the delivery. If that still
    // comes, it finds the sink removed.
    state->signal->requestShutdown();
    state->invalidate();
}

namespace {

template <typename Function>
auto shared(std::function<Function> callback) {
    return std::make_shared<const std::function<Function>>(std::move(callback));
}

} // namespace

void FrameDriver::setOnTick(std::function<void()> onTick) {
    state_->onTick = shared(std::move(onTick));
}
void FrameDriver::setOnVisibilityChanged(std::function<void(bool isVisible)> onVisibilityChanged) {
    state_->onVisibilityChanged = shared(std::move(onVisibilityChanged));
}

void FrameDriver::attach(std::shared_ptr<FrameWindow> window) {
    CHECK(state_->signal->queue->isCurrent());
    // A callback may destroy the driver during the call; this copy keeps its state until the call
    // is done.
    const std::shared_ptr<State> state = state_;
    state->attach(std::move(window));
}

void FrameDriver::setVisibilitySuspensionEnabled(bool on) {
    const std::shared_ptr<State> state = state_;
    state->visibilitySuspensionEnabled = on;
    state->updateVisibilitySuspension();
}
bool FrameDriver::visibilitySuspensionEnabled() const {
    return state_->visibilitySuspensionEnabled;
}
bool FrameDriver::isVisibilitySuspended() const {
    return state_->visibilitySuspended;
}

void FrameDriver::drainPendingEvents() {
    CHECK(state_->signal->queue->isCurrent());
    const std::shared_ptr<State> state = state_;
    state->drainPendingEvents();
}

bool FrameDriver::isRunning() const {
    return state_->running;
}
const FrameDriverCounters& FrameDriver::counters() const {
    return state_->counters;
}
void FrameDriver::resetCounters() {
    state_->counters = {};
}

} // namespace cobaltine
