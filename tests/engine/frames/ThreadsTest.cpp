#include "engine/frames/RenderLoop.h"
#include "engine/gpu/GpuTerminalRenderer.h"
#include "tests/engine/frames/FrameFixture.h"

#include <atomic>
#include <cstdlib>
#include <sys/resource.h>
#include <thread>
#include <unistd.h>

namespace cobaltine {

namespace {

/// Reads everything of a frame, and ends it on another thread, as a GPU does.
class StandInRenderer final : public GpuTerminalRenderer {
  public:
    ~StandInRenderer() override {
        // Destroying a thread that is still joinable ends the program, and the thread also uses
        // this object's `frameSlot`.
        if (completion_.joinable()) completion_.join();
    }

    void draw(GpuDrawableFrame*) override {
        // The snapshot is checked first, so that the slot isn't taken without a frame to draw. A
        // slot that can't be had means the previous frame isn't finished.
        if (!preparedSnapshot || !frameSlot->try_acquire()) return;
        // The old thread has released the slot, which is its last act, so this hardly waits. It is
        // needed because assigning to a joinable thread ends the program.
        if (completion_.joinable()) completion_.join();
        const std::shared_ptr<const TerminalSnapshot> snapshot = std::move(preparedSnapshot);
        for (const auto& row : snapshot->rows) FramedTerminal::textOf(*row, snapshot->cols);
        ++completed_;
        completion_ = std::thread([this] { frameSlot->release(); });
    }
    std::int64_t completedRenderCount() const override { return completed_; }

  private:
    std::atomic<std::int64_t> completed_ = 0;
    std::thread completion_;
};

/// Several threads at once do all that a view lets them do. What it finds are races and deadlocks.
TEST(FrameThreads, WorkOnOneTerminalTogether) {
    constexpr int rounds = 150;
    FramedTerminal framed({.cols = 20, .rows = 8});
    // A request taken without a view state comes back empty until one is stored, so it is stored
    // before the loop starts.
    framed.owner.mailbox.state.withLock([&](auto& state) { state.latestViewState = framed.view; });
    std::atomic<int> frames = 0;
    RenderLoop loop([&] {
        if (framed.owner.renderFrameOnRenderThread()) ++frames;
    });
    loop.start();

    // The body is copied into its thread, but the bodies hold `framed` and `loop` by reference.
    // Both must therefore outlive the threads, which the inner block ensures: each `jthread` joins
    // when the array goes out of scope, before the loop is stopped.
    const auto repeat = [&](auto body) {
        return std::jthread([=] {
            for (int i = 0; i < rounds; ++i) body(i);
        });
    };
    {
        const std::jthread threads[] = {
            repeat([&](int) {
                // The update is opened and closed within one feed, so this thread doesn't leave
                // the screen held back.
                framed.feed("text שלום \x1b[5mblink\x1b[m e\xCC\x81\r\n\x1b[?2026h\x1b[?2026l");
            }),
            repeat([&](int i) {
                framed.feed("\x1b[" + std::to_string(i % 8) + "H\x1b[3" + std::to_string(i % 8) + "mx");
            }),
            repeat([&](int i) {
                framed.owner.mailbox.state.withLock([&](auto& state) {
                    // Sizes run from 10 by 4 to 29 by 8, so the terminal both shrinks and grows
                    // while others read it.
                    state.pendingSize = FrameTerminalSize{.cols = 10 + i % 20, .rows = 4 + i % 5};
                });
                loop.requestFrame();
            }),
            repeat([&](int) { framed.frame(); }),
            repeat([&](int) {
                framed.owner.withSnapshot([](const TerminalSnapshot& snapshot) {
                    for (const auto& row : snapshot.rows) FramedTerminal::textOf(*row, snapshot.cols);
                });
                framed.owner.terminalStateSnapshot();
                framed.owner.rowLayout(1);
            }),
            repeat([&](int i) {
                // Nine rounds of ten replace the renderer, which may be while the old one still
                // has a completion running.
                if (i % 10 == 0)
                    framed.owner.removeRenderer();
                else
                    framed.owner.installRenderer(std::make_shared<StandInRenderer>(),
                                                 TerminalRenderOwner::RendererSurface::layer);
            }),
        };
        for (int i = 0; i < rounds; ++i) {
            framed.withTerminal([&](Terminal& terminal) {
                // The size is read under the same lock that guards the selection, as another
                // thread resizes the terminal. The remainders keep the end inside the current
                // grid.
                framed.selection->setSelection({0, 0}, {i % terminal.cols(), i % terminal.rows()});
            });
            if (i % 10 == 0) framed.owner.attach(framed.terminal, framed.selection, framed.search);
            // The last round is 149, an odd number, so the owner ends up potentially visible.
            framed.owner.setVisibility(i % 2 == 0 ? TerminalVisibility::notVisible
                                                  : TerminalVisibility::potentiallyVisible);
        }
    }
    while (loop.counters().frames == 0) std::this_thread::yield(); // its thread may not have run yet
    loop.stop();
    EXPECT_TRUE(framed.frame());
    framed.owner.removeRenderer();
}

TEST(RenderLoop, DrawsOneFrameForAllRequestsBeforeIt) {
    std::atomic<int> frames = 0;
    RenderLoop loop([&] { ++frames; });
    // Three requests before the start make one frame, so two count as coalesced. The second
    // `start` changes nothing. The request after `stop` still counts as the fourth signal but
    // draws nothing, and a stopped loop doesn't start again.
    for (int i = 0; i < 3; ++i) loop.requestFrame();
    loop.start();
    loop.start();
    while (frames == 0) std::this_thread::yield();
    loop.stop();
    loop.requestFrame();
    loop.start();
    EXPECT_EQ(loop.counters(), (RenderLoopCounters{.signals = 4, .frames = 1, .coalesced = 2}));
    EXPECT_FALSE(loop.isRunning());
}

TEST(RenderLoop, MayBeDestroyedByItsOwnFrame) {
    std::atomic<bool> isDone = false;
    std::unique_ptr<RenderLoop> loop;
    const auto kept = std::make_shared<int>(7);
    std::atomic<int> seen = 0;
    // The reset runs the loop's destructor on the loop's own thread, which can't wait for itself.
    // `kept` is captured by value and read after that, so the function object must survive the
    // loop it was given to.
    loop = std::make_unique<RenderLoop>([&isDone, &loop, &seen, kept] {
        loop.reset();
        seen = *kept;
        isDone = true;
    });
    loop->start();
    loop->requestFrame();
    while (!isDone) std::this_thread::yield();
    EXPECT_EQ(seen, 7);
}

/// Also root may start none then, who else may start as many as the machine holds.
void forbidThreads() {
    // The limit on processes doesn't bind root, so the user is changed first. Failure is ignored:
    // who isn't root is bound anyway. Neither change can be taken back, so this belongs in the
    // child process of a death test.
    [[maybe_unused]] const int ignored = setuid(65534);
    const rlimit none{};
    setrlimit(RLIMIT_NPROC, &none);
}

TEST(RenderLoop, StandsStillWhenTheSystemHasNoRoomForItsThread) {
    // This style runs the test program anew for the child instead of going on in a mere fork,
    // which matters once other threads exist.
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    // The exit code is the value of `isRunning`, so 0 means that the loop stands still. The
    // request must return as well, and the pattern demands that nothing was written to the error
    // output.
    EXPECT_EXIT(
        {
            forbidThreads();
            RenderLoop loop([] {});
            loop.start();
            loop.requestFrame();
            std::_Exit(loop.isRunning());
        },
        testing::ExitedWithCode(0), "^$");
}

} // namespace

} // namespace cobaltine
