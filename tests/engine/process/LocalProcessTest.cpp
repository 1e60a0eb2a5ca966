/*
 * Runs real child processes through LocalProcess and checks how they start, talk, take input and
 * end. An Owner records output and ends and lets a test hook into a start, a batch of data or an
 * end. Queued news arrives when the test turns the ManualQueue, so tests wait with turnUntil.
 * Direct delivery, and the last two tests, which pass no queue, reach the owner on other threads
 * and need semaphores.
 */
#include "engine/process/LocalProcess.h"

#include "platform/Log.h"
#include "platform/ManualQueue.h"

#include <cerrno>
#include <csignal>
#include <filesystem>
#include <fstream>
#include <future>
#include <gtest/gtest.h>
#include <semaphore>
#include <sys/resource.h>
#include <sys/stat.h>
#include <thread>

using namespace cobaltine;
using namespace std::chrono_literals;
using platform::Clock;
using platform::ManualQueue;
using Delivery = LocalProcess::Delivery;
using Kind = LocalProcessError::Kind;
using Ends = std::vector<std::optional<int>>;

namespace {

struct Owner : LocalProcessDelegate {
    void processTerminated(LocalProcess& source, std::optional<int> exitCode) override {
        ends.push_back(exitCode);
        // Taken out before the call, because the hook may start another child, whose end must not
        // run it again.
        if (onEnd) std::exchange(onEnd, nullptr)(source);
    }
    void processFailedToStart(LocalProcess& source, const LocalProcessError& error) override {
        // Calling the base class keeps its message about the failure, which the tests look for in
        // the output.
        LocalProcessDelegate::processFailedToStart(source, error);
        if (onEnd) std::exchange(onEnd, nullptr)(source);
    }
    void dataReceived(Bytes data) override {
        // Runs before the data is stored, so a hook that sleeps or blocks holds up the delivery.
        if (onData) onData();
        output.append(data.begin(), data.end());
    }
    // Asked for in the course of a start, before there is a child, so onStart can interfere at
    // that very moment.
    winsize getWindowSize() override {
        if (onStart) onStart();
        return {.ws_row = 25, .ws_col = 80, .ws_xpixel = 0, .ws_ypixel = 0};
    }

    std::function<void()> onStart;
    std::function<void()> onData;
    std::function<void(LocalProcess&)> onEnd;
    std::string output;
    Ends ends;
};

LocalProcess::Program shell(const std::string& script) {
    return {.executable = "/bin/sh", .args = {"-c", script}};
}

// Only points at the text, which has to live until the call that takes the bytes returns.
Bytes bytes(std::string_view text) {
    return {reinterpret_cast<const std::uint8_t*>(text.data()), text.size()};
}

/// A process whose owner hears everything when the test turns the queue.
struct LocalProcessTest : testing::Test {
    bool turnUntilEnds(std::size_t count) {
        return queue->turnUntil([&] { return owner->ends.size() >= count; });
    }
    bool turnUntilOutput(std::string_view text) {
        return queue->turnUntil([&] { return owner->output.find(text) != std::string::npos; });
    }

    const std::shared_ptr<ManualQueue> queue = std::make_shared<ManualQueue>();
    const std::shared_ptr<Owner> owner = std::make_shared<Owner>();
    // Declared last because it takes the owner and the queue, and so the first to go after a test.
    std::shared_ptr<LocalProcess> process = std::make_shared<LocalProcess>(owner, queue);
};

} // namespace

TEST_F(LocalProcessTest, tellsHowAChildEnded) {
    // A child killed by a signal has no exit code. An executable that does not exist is no failed
    // start: the child is there and ends with 127, as in a shell.
    const struct {
        LocalProcess::Program program;
        std::optional<int> exitCode;
    } cases[] = {
        {shell("exit 3"), 3},
        {shell("kill -KILL $$"), std::nullopt},
        {{.executable = "/does/not/exist"}, 127},
    };
    // One LocalProcess serves all three cases, so it must be fit for a new start after each end.
    for (const auto& [program, exitCode] : cases) {
        owner->ends.clear();
        ASSERT_TRUE(process->startProcessChecked(program));
        EXPECT_TRUE(process->running());
        EXPECT_EQ(process->startProcessChecked(program),
                  std::unexpected(LocalProcessError{Kind::alreadyRunning}));
        ASSERT_TRUE(turnUntilEnds(1));
        EXPECT_EQ(owner->ends, Ends{exitCode});
        EXPECT_FALSE(process->running());
        EXPECT_EQ(process->childfd(), -1);
    }
}

TEST_F(LocalProcessTest, deliversAllThatAChildSaidBeforeItsEnd) {
    // The slow owner falls far behind the child, which is gone long before its output is
    // delivered. The drain timeout of 20 seconds leaves time for the rest.
    owner->onData = [] { std::this_thread::sleep_for(5ms); };
    process->setDrainTimeout(20s);
    // Without output processing "\n" is not turned into "\r\n", so the expected text, 1,078,895
    // bytes, can be compared as it is.
    process->startProcess(shell("stty -opost; seq 1 170000"));
    std::string expected;
    for (int i = 1; i <= 170'000; ++i) expected += std::to_string(i) + '\n';
    ASSERT_GT(expected.size(), 1'000'000);
    ASSERT_TRUE(queue->turnUntil([&] { return !owner->ends.empty(); }, 60s));
    // Not EXPECT_EQ, which would print both texts in full on a failure.
    EXPECT_TRUE(owner->output == expected) << owner->output.size() << " of " << expected.size();
}

TEST_F(LocalProcessTest, endsWithTheChildThoughAGrandchildKeepsTheTerminal) {
    // So long that the end cannot come from this timeout.
    process->setDrainTimeout(1000s);
    // The background sleep inherits the ignored HUP and keeps the terminal open, so waiting for
    // the end of the output would take as long as it sleeps.
    process->startProcess(shell("trap '' HUP; sleep 1000 & echo $!; exit 4"));
    ASSERT_TRUE(turnUntilEnds(1));
    EXPECT_EQ(owner->ends, Ends{4});
    ASSERT_TRUE(owner->output.ends_with("\r\n"));
    // The output is the grandchild's process number. That kill succeeds shows that it was still
    // alive, and it cleans up as well.
    EXPECT_EQ(kill(std::stoi(owner->output), SIGKILL), 0);
}

TEST_F(LocalProcessTest, waitsForABusyOwnerNoLongerThanAllowed) {
    process = std::make_shared<LocalProcess>(owner, queue, Delivery::direct);
    process->setDrainTimeout(0s);
    // Shared with the hook, because the delivering thread may still be using it when the test
    // returns.
    const auto isFree = std::make_shared<std::binary_semaphore>(0);
    owner->onData = [isFree] { isFree->acquire(); };
    process->startProcess(shell("echo said"));
    // The end is told although the owner is still stuck in dataReceived, as the drain timeout is
    // zero.
    ASSERT_TRUE(turnUntilEnds(1));
    EXPECT_EQ(owner->ends, Ends{0});
    isFree->release();
}

TEST_F(LocalProcessTest, mayStartAgainFromTheNewsOfAnEnd) {
    // By the time the end is told, the process has to be ready for a new start. The hook runs
    // once, so the second end, 2, is the last.
    owner->onEnd = [](LocalProcess& source) { source.startProcess(shell("exit 2")); };
    process->startProcess(shell("exit 1"));
    ASSERT_TRUE(turnUntilEnds(2));
    EXPECT_EQ(owner->ends, (Ends{1, 2}));
}

TEST_F(LocalProcessTest, tellsWhyAStartFailedAndMayStartAgainFromThere) {
    rlimit files{};
    getrlimit(RLIMIT_NOFILE, &files);
    const rlimit none{.rlim_cur = 0, .rlim_max = files.rlim_max};
    // Set from within the start, so that the failure strikes when the start is already under way.
    owner->onStart = [&] { setrlimit(RLIMIT_NOFILE, &none); };
    process->startProcess(shell("echo again"));
    setrlimit(RLIMIT_NOFILE, &files);
    owner->onStart = nullptr;

    // The failure is told later, through the queue. Until then the process is winding down and
    // refuses another start as if a child were running.
    EXPECT_TRUE(process->windingDown());
    EXPECT_EQ(process->startProcessChecked(shell("")),
              std::unexpected(LocalProcessError{Kind::alreadyRunning}));
    owner->onEnd = [](LocalProcess& source) { source.startProcess(shell("echo again")); };
    // The failed start does not count as an end; the one awaited belongs to the child that the
    // hook starts.
    ASSERT_TRUE(turnUntilEnds(1));
    EXPECT_EQ(owner->output, "\r\nProcess launch failed: forkFailed(24)\r\nagain\r\n");
}

TEST_F(LocalProcessTest, endsAChildThatWasUnwantedBeforeItStarted) {
    // There is no child yet to receive a signal, so the wish has to be remembered until there is
    // one. An end without an exit code shows that a signal did it.
    owner->onStart = [&] { process->terminate(); };
    process->startProcess(shell("sleep 60"));
    ASSERT_TRUE(turnUntilEnds(1));
    EXPECT_EQ(owner->ends, Ends{std::nullopt});
}

TEST_F(LocalProcessTest, killsAChildThatIsLeftBehindAndDoesNotListen) {
    process->setKillEscalationDelay(50ms);
    // The child ignores TERM and HUP, which leaves KILL, sent after the shortened delay.
    process->startProcess(shell("trap '' TERM HUP; echo ready; while :; do sleep 1; done"));
    ASSERT_TRUE(turnUntilOutput("ready"));
    const pid_t child = process->shellPid();
    process.reset();
    // Signal 0 only asks whether the process exists. A zombie still does, so this waits until the
    // child has been reaped too.
    EXPECT_TRUE(queue->turnUntil([&] { return kill(child, 0) != 0; }));
    // With its process gone, the owner hears no end.
    EXPECT_TRUE(owner->ends.empty());
}

TEST_F(LocalProcessTest, sendsInputToTheChildThatRuns) {
    using Result = std::expected<std::size_t, LocalProcessError>;
    const Result notRunning = std::unexpected(LocalProcessError{Kind::notRunning});
    // Gives nullopt if send has not answered by the time it returns. The callback refers to a
    // local variable, so this is only for sends that are answered at once.
    const auto resultAtOnce = [&](std::string_view text) {
        std::optional<Result> result;
        process->send(bytes(text), [&](Result given) { result = given; });
        return result;
    };
    EXPECT_EQ(resultAtOnce("early"), notRunning);
    // Without a child even empty input is refused; with one it succeeds with zero bytes.
    EXPECT_EQ(resultAtOnce(""), notRunning);

    process->startProcess(shell("read line; echo got $line; read line"));
    EXPECT_EQ(resultAtOnce(""), Result(0));
    std::promise<Result> written;
    process->send(bytes("hello\r"), [&](Result given) { written.set_value(given); });
    // Blocks the thread that turns the queue, so the answer to a write must not depend on the
    // queue. The six bytes are "hello" and the CR.
    EXPECT_EQ(written.get_future().get(), Result(6));
    ASSERT_TRUE(turnUntilOutput("got hello"));
    process->send(bytes("\r"));
    ASSERT_TRUE(turnUntilEnds(1));
    EXPECT_EQ(resultAtOnce("late"), notRunning);
}

TEST_F(LocalProcessTest, saysOnceThatAChildTakesNoInput) {
    std::vector<std::string> lines;
    std::atomic<int> reports = 0;
    platform::setPrintedLines([&](std::string_view line) { lines.emplace_back(line); });
    process->startProcess(shell("stty raw -echo; echo ready; sleep 60"));
    ASSERT_TRUE(turnUntilOutput("ready"));
    // One MiB more than the channel lets wait, for a child that reads nothing. The write at the
    // end of this test is then refused with ENOBUFS, 105 on Linux.
    process->send(bytes(std::string(platform::WriteChannel::maximumWaiting + (1 << 20), 'x')));
    for (int i = 0; i < 3; ++i) process->send(bytes("x"));
    process->send(bytes("x"), [&](auto result) {
        EXPECT_EQ(result, std::unexpected(LocalProcessError{Kind::writeFailed, ENOBUFS, 0}));
        ++reports;
    });
    ASSERT_TRUE(queue->turnUntil([&] { return reports == 1; }));
    // Takes the listener away before lines, to which it refers, goes out of scope.
    platform::setPrintedLines({});
    // Several sends fail, but a single line is printed.
    EXPECT_EQ(lines, std::vector<std::string>{"Error writing data to the child, errno=105"});
}

TEST_F(LocalProcessTest, keepsQuietAboutInputThatNobodyIsLeftToRead) {
    std::vector<std::string> lines;
    std::atomic<int> reports = 0;
    platform::setPrintedLines([&](std::string_view line) { lines.emplace_back(line); });
    process->startProcess(shell("stty raw -echo; echo ready; sleep 60"));
    ASSERT_TRUE(turnUntilOutput("ready"));
    process->send(bytes(std::string(1 << 20, 'x')));
    process->send(bytes("x"), [&](auto) { ++reports; });
    // Drops the process with input still waiting. The callback has to be answered all the same,
    // and nothing is printed about the lost input.
    process.reset();
    ASSERT_TRUE(queue->turnUntil([&] { return reports == 1; }));
    platform::setPrintedLines({});
    EXPECT_EQ(lines, std::vector<std::string>{});
}

TEST_F(LocalProcessTest, passesNewSizesAndAnswersForTheTerminalWhileAChildRuns) {
    const winsize size{.ws_row = 31, .ws_col = 99, .ws_xpixel = 0, .ws_ypixel = 0};
    // Without a child there is nothing to resize and no terminal to ask. The descriptor's answer
    // is a value that is empty, not an error.
    EXPECT_FALSE(process->updateWindowSize(size));
    EXPECT_EQ(process->terminalControlBytesForPaste(), std::nullopt);
    EXPECT_FALSE(process->duplicatePrimaryDescriptor().value());

    process->startProcess(shell("stty size; read line; stty size"));
    ASSERT_TRUE(turnUntilOutput("25 80"));
    EXPECT_TRUE(process->updateWindowSize(size));
    // 0x03 is Control-C, the usual interrupt character of a terminal.
    EXPECT_TRUE(process->terminalControlBytesForPaste()->contains(0x03));
    EXPECT_TRUE(process->duplicatePrimaryDescriptor().value());
    process->send(bytes("\r"));
    ASSERT_TRUE(turnUntilEnds(1));
    EXPECT_TRUE(owner->output.ends_with("31 99\r\n"));
    EXPECT_FALSE(process->updateWindowSize(size));
}

TEST_F(LocalProcessTest, dumpsEachBatchIntoAFileForItsOwnerOnly) {
    // An array, since mkdtemp writes the name it chose over the X's.
    char pattern[] = "/tmp/dumps-XXXXXX";
    const std::filesystem::path directory = mkdtemp(pattern);
    // Both the longer content and the wider permissions of this file must be gone once log-0 is
    // written anew.
    std::ofstream(directory / "log-0") << "an older and longer dump that anybody may read";
    process->setHostLogging(directory);
    // The read between the two words makes sure that they come in separate batches.
    process->startProcess(shell("echo one; read line; echo two"));
    ASSERT_TRUE(turnUntilOutput("one\r\n"));
    process->send(bytes("\r"));
    ASSERT_TRUE(turnUntilEnds(1));

    std::string dumped;
    // Reads the files by number until one is missing, so a gap would cut the text short and fail
    // the comparison below.
    for (int i = 0;; ++i) {
        const std::filesystem::path path = directory / ("log-" + std::to_string(i));
        std::ifstream file(path);
        if (!file) break;
        dumped.append(std::istreambuf_iterator(file), {});
        EXPECT_EQ(std::filesystem::status(path).permissions(), std::filesystem::perms(0600));
    }
    EXPECT_EQ(dumped, owner->output);
    std::filesystem::remove_all(directory);
}

namespace {

/// Starts its child again from every end, and lets go of the process at the last one.
struct RestlessOwner : LocalProcessDelegate {
    void processTerminated(LocalProcess& source, std::optional<int>) override {
        // The test starts the first child and this line seven more; the eighth end lets go.
        if (--left > 0) return source.startProcess(shell("echo again; exit 1"));
        // May destroy the source while it is still calling, so nothing touches it afterwards.
        process.reset();
        done.release();
    }
    void dataReceived(Bytes) override {}
    winsize getWindowSize() override { return {}; }

    std::shared_ptr<LocalProcess> process;
    int left = 8;
    std::binary_semaphore done{0};
};

/// Lets go of the process as soon as it says something.
struct ShortTemperedOwner : LocalProcessDelegate {
    // Once its owner has let go, a process must not report an end.
    void processTerminated(LocalProcess&, std::optional<int>) override { ADD_FAILURE(); }
    void dataReceived(Bytes) override {
        // Waits until the test has returned from startProcess, which it calls through the same
        // pointer that is reset here.
        isStarted.acquire();
        process.reset();
        done.release();
    }
    winsize getWindowSize() override { return {}; }

    std::shared_ptr<LocalProcess> process;
    std::binary_semaphore isStarted{0};
    std::binary_semaphore done{0};
};

} // namespace

TEST(LocalProcess, startsEndsAndAnswersOnManyThreads) {
    std::vector<std::thread> users;
    for (int i = 0; i < 6; ++i)
        users.emplace_back([i] {
            const auto owner = std::make_shared<RestlessOwner>();
            owner->process = std::make_shared<LocalProcess>(owner, nullptr,
                                                            i % 2 == 0 ? Delivery::direct : Delivery::queued);
            // The owner resets its own pointer on another thread, so this thread must not read it
            // again after the start. Locking the weak pointer gives it a reference of its own,
            // which may turn out to be the last.
            const std::weak_ptr<LocalProcess> used = owner->process;
            used.lock()->startProcess(shell("echo first"));
            while (!owner->done.try_acquire_for(1ms)) {
                const auto process = used.lock();
                // The owner has let go, but its semaphore may not have been released yet.
                if (!process) continue;
                // Sending, resizing and terminating run against whichever child is there, or none,
                // while the owner restarts it. The results do not matter, only that nothing hangs
                // or breaks.
                process->send(bytes("x"));
                process->updateWindowSize({.ws_row = 10, .ws_col = 10, .ws_xpixel = 0, .ws_ypixel = 0});
                process->terminate();
            }
        });
    for (std::thread& user : users) user.join();
}

TEST(LocalProcess, mayBeDroppedFromItsOwnThreads) {
    for (const Delivery delivery : {Delivery::direct, Delivery::queued}) {
        const auto owner = std::make_shared<ShortTemperedOwner>();
        owner->process = std::make_shared<LocalProcess>(owner, nullptr, delivery);
        // Output without end, so that the owner is sure to be called.
        owner->process->startProcess(shell("while :; do echo again; done"));
        owner->isStarted.release();
        EXPECT_TRUE(owner->done.try_acquire_for(10s));
    }
}
