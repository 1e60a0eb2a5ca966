#include "engine/process/TerminalIOPipeline.h"

#include <atomic>
#include <condition_variable>
#include <functional>
#include <gtest/gtest.h>
#include <mutex>
#include <poll.h>
#include <pty.h>
#include <string>
#include <termios.h>
#include <thread>
#include <unistd.h>

using namespace cobaltine;
using namespace std::chrono_literals;
using platform::Clock;
using platform::Descriptor;

namespace {

struct Recorder : TerminalIOPipelineDelegate {
    void ioPipelineDidRead(const TerminalIOPipeline&, Bytes batch) override {
        if (onBatch) onBatch();
        std::lock_guard lock(mutex);
        received.append(batch.begin(), batch.end());
        changed.notify_all();
    }
    void ioPipelineDidFinish(const TerminalIOPipeline&) override {
        std::lock_guard lock(mutex);
        ++finished;
        changed.notify_all();
    }
    bool waitUntil(const std::function<bool()>& condition) {
        std::unique_lock lock(mutex);
        return changed.wait_for(lock, 10s, condition);
    }

    std::function<void()> onBatch;
    std::mutex mutex;
    std::condition_variable changed;
    std::string received;
    int finished = 0;
};

/// A pseudo-terminal without a program: the test itself is on its other side.
struct BareTerminal {
    Descriptor primary;
    Descriptor secondary;

    BareTerminal() {
        termios raw{};
        cfmakeraw(&raw);
        int ends[2];
        EXPECT_EQ(openpty(&ends[0], &ends[1], nullptr, &raw, nullptr), 0);
        primary = Descriptor(ends[0]);
        secondary = Descriptor(ends[1]);
    }
    void write(std::string_view text) const {
        while (!text.empty()) {
            const ssize_t count = ::write(secondary.get(), text.data(), text.size());
            ASSERT_GT(count, 0);
            text.remove_prefix(static_cast<std::size_t>(count));
        }
    }
};

struct TerminalIOPipelineTest : testing::Test {
    BareTerminal terminal;
    const std::shared_ptr<Recorder> recorder = std::make_shared<Recorder>();
    std::shared_ptr<TerminalIOPipeline> pipeline =
        std::make_shared<TerminalIOPipeline>(std::move(terminal.primary), recorder);
};

std::string counted(int lines) {
    std::string text;
    for (int i = 0; i < lines; ++i) text += std::to_string(i) + '\n';
    return text;
}

} // namespace

TEST_F(TerminalIOPipelineTest, losesAndReordersNothingWhenItsDelegateIsBlocked) {
    std::mutex gate;
    recorder->onBatch = [&] { std::lock_guard lock(gate); };
    const std::string text = counted(100'000); // more than the ring holds
    std::unique_lock closed(gate);
    pipeline->start();
    std::thread writer([&] {
        terminal.write(text);
        terminal.secondary.reset();
    });
    std::this_thread::sleep_for(50ms);
    EXPECT_TRUE(recorder->received.empty());
    closed.unlock();
    writer.join();
    ASSERT_TRUE(recorder->waitUntil([&] { return recorder->finished > 0; }));
    EXPECT_TRUE(pipeline->waitForThreads());
    EXPECT_TRUE(recorder->received == text) << recorder->received.size() << " of " << text.size();
    EXPECT_EQ(recorder->finished, 1);
}

TEST(TerminalIOPipeline, drainsWhatWasWrittenBeforeTheRequestWhateverItIsDoing) {
    // With a busy delegate, a large batch is held back for some milliseconds. The request comes in there.
    for (int round = 0; round < 60; ++round) {
        const BareTerminal terminal;
        const auto recorder = std::make_shared<Recorder>();
        recorder->onBatch = [] { std::this_thread::sleep_for(3ms); };
        const auto pipeline =
            std::make_shared<TerminalIOPipeline>(Descriptor(dup(terminal.primary.get())), recorder);
        pipeline->start();
        terminal.write("x");
        std::this_thread::sleep_for(500us);
        terminal.write(std::string(2000, 'y'));
        std::this_thread::sleep_for(std::chrono::microseconds(50 * round));
        terminal.write(std::string(100, 'z'));
        pipeline->requestDrain(Clock::now() + 5s);
        ASSERT_TRUE(pipeline->waitForThreads(Clock::now() + 10s));
        ASSERT_EQ(recorder->received.size(), 2101) << "round " << round;
        ASSERT_EQ(recorder->finished, 0);
    }
}

TEST_F(TerminalIOPipelineTest, endsAtTheDeadlineOfADrainWhateverIsLeft) {
    std::atomic<bool> isBusy = false;
    std::atomic<bool> isDraining = false;
    recorder->onBatch = [&] {
        isBusy = true;
        while (!isDraining) std::this_thread::yield();
    };
    pipeline->start();
    terminal.write("first");
    while (!isBusy) std::this_thread::yield();
    terminal.write("second");
    pipeline->requestDrain(Clock::now());
    isDraining = true;
    EXPECT_TRUE(pipeline->waitForThreads(Clock::now() + 5s));
    EXPECT_EQ(recorder->received, "first");
}

TEST_F(TerminalIOPipelineTest, mayBeStoppedAndDroppedByItsDelegate) {
    bool couldWait = true;
    recorder->onBatch = [&] {
        pipeline->stop();
        couldWait = pipeline->waitForThreads();
        pipeline.reset();
    };
    pipeline->start();
    terminal.write("x");
    ASSERT_TRUE(recorder->waitUntil([&] { return recorder->received == "x"; }));
    EXPECT_FALSE(couldWait);
    pollfd hangUp{terminal.secondary.get(), 0, 0}; // comes when the pipeline has let go of the terminal
    EXPECT_EQ(poll(&hangUp, 1, 5000), 1);
}

TEST(TerminalIOPipeline, tellsAtOnceWhenThereIsNothingToRead) {
    const auto recorder = std::make_shared<Recorder>();
    const auto pipeline = std::make_shared<TerminalIOPipeline>(Descriptor(), recorder);
    pipeline->start();
    EXPECT_EQ(recorder->finished, 1);
    EXPECT_TRUE(pipeline->waitForThreads());
}
