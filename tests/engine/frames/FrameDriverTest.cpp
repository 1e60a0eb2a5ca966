/*
 * Checks when a FrameDriver draws, using a clock, a window and a queue that move only when told.
 * Events go into the FrameDriverSignal from any thread, and the driver gets them on a turn of the
 * queue or with a beat of its running clock; then it calls the tick handler, which counts frames.
 * The window tells the driver of changes in visibility and refresh period through the handler set
 * on it. The last two tests run on real time instead.
 */
#include "engine/frames/FrameDriver.h"

#include "platform/ManualQueue.h"

#include <cstdlib>
#include <gtest/gtest.h>

#include <memory>
#include <optional>
#include <thread>

namespace cobaltine {

namespace {

using namespace std::chrono_literals;

/// Beats when told, and its time goes on with each beat only.
class ManualClock final : public FrameClock {
  public:
    platform::Instant now() const override { return now_; }
    // Just keeps the callback: the first beat comes with beat(), not from here. Starting again
    // replaces the period and the callback.
    void start(platform::Duration period, std::function<void()> beat) override {
        period_ = period;
        beat_ = std::move(beat);
    }
    void stop() override { beat_ = nullptr; }

    bool isOn() const { return beat_ != nullptr; }
    platform::Duration period() const { return period_; }
    // Time goes on even when the clock is stopped, but then nothing is called.
    void beat(platform::Duration later = 16ms) {
        now_ += later;
        // Calls a copy, because the callback may stop the clock, and stop() would otherwise
        // destroy the function while it runs.
        if (const auto beat = beat_) beat();
    }

  private:
    platform::Instant now_{1s};
    platform::Duration period_{};
    std::function<void()> beat_;
};

class ManualWindow final : public FrameWindow {
  public:
    bool isVisible() const override { return visible_; }
    platform::Duration refreshPeriod() const override { return period_; }
    void setChangeHandler(std::function<void()> handler) override { changed_ = std::move(handler); }

    // Calls the handler even if the value stays the same, so tests can check that the driver
    // ignores repeats. A driver must be attached first, since calling an empty std::function
    // throws.
    void show(bool visible) {
        visible_ = visible;
        changed_();
    }
    void setRefreshPeriod(platform::Duration period) {
        period_ = period;
        changed_();
    }

  private:
    bool visible_ = true;
    platform::Duration period_ = 16ms;
    std::function<void()> changed_;
};

class FrameDriverTest : public testing::Test {
  protected:
    FrameDriverTest() {
        driver->setOnTick([this] { ++frames; });
        driver->attach(window);
    }

    /// The driver works on what was posted, as the main loop would let it.
    void post(FrameEvents events) {
        signal->signal(events);
        queue->turn();
    }
    void beat(int times) {
        for (int i = 0; i < times; ++i) clock->beat();
    }

    std::shared_ptr<platform::ManualQueue> queue = std::make_shared<platform::ManualQueue>();
    std::shared_ptr<ManualClock> clock = std::make_shared<ManualClock>();
    std::shared_ptr<ManualWindow> window = std::make_shared<ManualWindow>();
    std::shared_ptr<FrameDriverSignal> signal = std::make_shared<FrameDriverSignal>(queue);
    // Held in an optional so that a test can destroy the driver from inside its own callback.
    std::optional<FrameDriver> driver{std::in_place, signal, clock};
    int frames = 0;
};

TEST_F(FrameDriverTest, FoldsAFloodOfChangesIntoOneFrame) {
    // The thread is joined before the queue turns, so all hundred signals are waiting when the
    // driver first looks.
    std::thread([&] {
        for (int i = 0; i < 100; ++i) signal->signal(FrameEvent::dirty);
    }).join();
    queue->turn();
    EXPECT_EQ(driver->counters().deliveries, 1);
    EXPECT_EQ(frames, 1) << "the clock that starts draws at once";

    // While it runs, its beats take changes along.
    post(FrameEvent::dirty);
    EXPECT_EQ(driver->counters().deliveries, 1);
    EXPECT_EQ(frames, 1);
    beat(1);
    EXPECT_EQ(frames, 2);
    // An immediate event doesn't wait for the next beat: it costs a delivery of its own and draws
    // on this turn.
    post({FrameEvent::dirty, FrameEvent::immediate});
    EXPECT_EQ(driver->counters().deliveries, 2);
    EXPECT_EQ(frames, 3);
}

// The frame drawn at the start isn't a beat, so the eighth beat after it stops the clock. By then
// 8 times 16 ms have passed, and the next change may start the clock with a frame at once.
TEST_F(FrameDriverTest, RestsAfterEightBeatsWithoutAChange) {
    post(FrameEvent::dirty);
    beat(7);
    EXPECT_TRUE(clock->isOn());
    beat(1);
    EXPECT_FALSE(clock->isOn());
    EXPECT_EQ(driver->counters().pauses, 1);
    EXPECT_EQ(driver->counters().idleTicks, 8);

    post(FrameEvent::dirty);
    EXPECT_TRUE(clock->isOn());
    EXPECT_EQ(frames, 2);
}

TEST_F(FrameDriverTest, StartsAtMostOnceInSixteenMillisecondsWithAFrame) {
    post(FrameEvent::dirty);
    // Eight short beats bring the clock to rest only 8 ms after it started with a frame. A second
    // frame at once would come too early, so the restart leaves it to the first beat.
    for (int i = 0; i < 8; ++i) clock->beat(1ms);
    ASSERT_FALSE(clock->isOn());
    post(FrameEvent::dirty);
    EXPECT_TRUE(clock->isOn());
    EXPECT_EQ(frames, 1) << "the frame waits for the clock";
    clock->beat();
    EXPECT_EQ(frames, 2);
}

TEST_F(FrameDriverTest, DeliversWhatWasPostedBehindTheLastBeat) {
    post(FrameEvent::dirty);
    driver->setOnTick([&] {
        ++frames;
        // Hides the window in the middle of a beat, which stops the clock that is just calling.
        window->show(false);
    });
    signal->signal({FrameEvent::dirty});
    beat(1);
    EXPECT_FALSE(clock->isOn());
    window->show(true);
    // The signal must notice that no beat will fetch this change any more and wake the driver
    // through the queue. The three frames are the first post, the beat, and this post.
    post(FrameEvent::dirty);
    EXPECT_EQ(frames, 3);
}

TEST_F(FrameDriverTest, LeavesAnUnseenWindowAlone) {
    std::vector<bool> reported;
    driver->setOnVisibilityChanged([&](bool isVisible) { reported.push_back(isVisible); });
    post(FrameEvent::dirty);
    window->show(false);
    EXPECT_TRUE(driver->isVisibilitySuspended());
    post(FrameEvent::dirty);
    beat(3);
    EXPECT_EQ(frames, 1);
    // Nothing changes here, so the visibility handler must not hear of it a second time.
    window->show(false);
    window->show(true);
    EXPECT_EQ(frames, 2) << "what waited is drawn at once";
    EXPECT_EQ(reported, (std::vector{false, true}));

    // Without suspension a hidden window is drawn like any other, which gives the third frame.
    driver->setVisibilitySuspensionEnabled(false);
    window->show(false);
    post({FrameEvent::dirty, FrameEvent::immediate});
    EXPECT_EQ(frames, 3);
    driver->setVisibilitySuspensionEnabled(true);
    // Having no window counts as being unseen.
    driver->attach(nullptr);
    EXPECT_TRUE(driver->isVisibilitySuspended());
    EXPECT_FALSE(driver->isRunning());
}

TEST_F(FrameDriverTest, KeepsToTheScreensPace) {
    // A period of 8 ms is used as it is, and 1 ms is held to a 240th of a second. Zero and 100 ms
    // both give way to a 60th.
    const std::pair<platform::Duration, platform::Duration> periods[] = {
        {8ms, 8ms}, {1ms, 1'000'000'000ns / 240}, {0ms, 1'000'000'000ns / 60}, {100ms, 1'000'000'000ns / 60}};
    // The clock has to run first. ManualClock learns its period only from start(), so the driver
    // must start it again for each new period.
    post(FrameEvent::dirty);
    for (const auto& [named, used] : periods) {
        window->setRefreshPeriod(named);
        EXPECT_EQ(clock->period(), used);
    }
}

// The change signalled before the shutdown is dropped too, and neither attaching a window nor an
// immediate event brings the driver back.
TEST_F(FrameDriverTest, EndsForGood) {
    signal->signal(FrameEvent::dirty);
    signal->requestShutdown();
    post(FrameEvent::dirty);
    driver->attach(window);
    post({FrameEvent::dirty, FrameEvent::immediate});
    EXPECT_EQ(frames, 0);
    EXPECT_FALSE(clock->isOn());
}

TEST_F(FrameDriverTest, OutlivesTheCallThatEndsIt) {
    const auto kept = std::make_shared<int>(0);
    // The handler goes on using its captures after it has destroyed the driver, so it must stay
    // alive until it returns. The use count of 1 shows that it is released afterwards.
    driver->setOnTick([this, kept] {
        driver.reset();
        ++*kept;
    });
    post({FrameEvent::dirty, FrameEvent::immediate});
    EXPECT_EQ(*kept, 1);
    EXPECT_EQ(kept.use_count(), 1);
}

TEST(FrameDriver, TakesBeatsFromAThreadOfTheClock) {
    // The variable is set just while the driver is built without a clock of its own, and removed
    // before other tests could see it.
    setenv("COBALTINE_FORCE_CVDISPLAYLINK", "1", 1);
    const auto queue = std::make_shared<platform::ManualQueue>();
    const auto signal = std::make_shared<FrameDriverSignal>(queue);
    FrameDriver driver(signal);
    unsetenv("COBALTINE_FORCE_CVDISPLAYLINK");
    int frames = 0;
    driver.setOnTick([&] {
        // The first two frames ask for another one, so there are three in all, and then the clock
        // runs idle until it rests.
        if (++frames < 3) signal->signal(FrameEvent::dirty);
    });
    driver.attach(std::make_shared<ManualWindow>());
    signal->signal(FrameEvent::dirty);
    EXPECT_TRUE(queue->turnUntil([&] { return frames == 3 && !driver.isRunning(); }));
    EXPECT_GE(driver.counters().deliveries, 8) << "each beat comes as an event of its own";
}

TEST(TimerFrameClock, DropsBeatsThatComeTooLate) {
    const auto queue = std::make_shared<platform::ManualQueue>();
    const std::shared_ptr<FrameClock> clock = makeTimerFrameClock(queue);
    const platform::Duration period = 5ms;
    std::vector<platform::Instant> beats;
    const platform::Instant start = clock->now();
    clock->start(period, [&] { beats.push_back(clock->now()); });
    // Ten periods pass without a turn of the queue, so about ten beats fall due before one can be
    // delivered.
    std::this_thread::sleep_until(start + 10 * period);
    const platform::Instant late = clock->now();
    queue->turn();
    // Each whole period that the turn itself takes allows one more beat: after 12 ms the limit is
    // 2 + 12 / 5 = 4.
    const auto due = 2 + (clock->now() - late) / period; // a busy machine is late for more meanwhile
    EXPECT_LE(std::ssize(beats), due) << "nine more lie behind the first";
    // Dropping late beats must not end the clock, so further ones have to arrive. After stop()
    // none may come for four periods.
    EXPECT_TRUE(queue->turnUntil([&] { return beats.size() >= 3; }));
    clock->stop();
    const std::size_t before = beats.size();
    EXPECT_FALSE(queue->turnUntil([&] { return beats.size() > before; }, 4 * period));
}

} // namespace

} // namespace cobaltine
