#include "engine/process/LocalProcess.h"

#include "engine/model/TimerQueue.h"
#include "engine/process/PseudoTerminalHelpers.h"
#include "engine/terminal/ChildEnvironment.h"
#include "platform/BackgroundJob.h"
#include "platform/SerialQueue.h"

#include <cerrno>
#include <csignal>
#include <fcntl.h>
#include <sys/wait.h>

namespace cobaltine {

using platform::Clock;
using platform::Descriptor;
using platform::Duration;
using platform::Instant;
using platform::runInBackground;

namespace {

constexpr const char* reaperThread = "cobaltine-child-reaper";

/// A time that is not ahead is now; one too far ahead never comes.
Instant deadlineAfter(LocalProcess::Seconds time) {
    const Instant now = Clock::now();
    if (!(time > LocalProcess::Seconds::zero())) return now; // not a number either
    if (time >= Instant::max() - now) return Instant::max();
    return now + std::chrono::duration_cast<Duration>(time);
}

std::vector<std::string> argumentVector(const LocalProcess::Program& program) {
    std::vector<std::string> args{program.execName.value_or(program.executable)};
    args.insert(args.end(), program.args.begin(), program.args.end());
    return args;
}

std::optional<int> exitCode(std::optional<int> status) {
    if (!status || !WIFEXITED(*status)) return std::nullopt;
    return WEXITSTATUS(*status);
}

} // namespace

LocalProcess::LocalProcess(std::weak_ptr<LocalProcessDelegate> delegate,
                           std::shared_ptr<platform::Queue> dispatchQueue, Delivery delivery)
    : delegate_(std::move(delegate)),
      dispatchQueue_(dispatchQueue
                         ? std::move(dispatchQueue)
                         : std::make_shared<platform::SerialQueue>("org.cobaltine.local-process.delivery")),
      delivery_(delivery),
      writeQueue_(std::make_shared<platform::SerialQueue>("cobaltine-writer")) {}

LocalProcess::~LocalProcess() {
    Session last = session_.withLock([](Session& session) { return std::exchange(session, {}); });
    last.childMonitor.reset();
    if (last.pipeline) last.pipeline->stop();
    if (!last.reaper) return;
    last.reaper->signal(SIGTERM);
    ioTimerQueue()->at(deadlineAfter(last.killEscalationDelay),
                       [reaper = last.reaper] { reaper->signal(SIGKILL); });
    // The input keeps the terminal open until then: the child shall end by the signal, not by a hang-up.
    runInBackground(reaperThread, [reaper = last.reaper, input = last.input] {
        reaper->reap();
        input->channel.stop();
    });
}

void LocalProcess::startProcess(const Program& program) {
    static_cast<void>(launch(program, Notify::yes));
}

std::expected<void, LocalProcessError> LocalProcess::startProcessChecked(const Program& program) {
    return launch(program, Notify::no);
}

std::expected<void, LocalProcessError> LocalProcess::launch(const Program& program, Notify notify) {
    const bool isFree = session_.withLock([](Session& session) {
        if (session.phase != Phase::idle) return false;
        session.phase = Phase::starting;
        return true;
    });
    if (!isFree) return std::unexpected(LocalProcessError{LocalProcessError::Kind::alreadyRunning});

    const auto owner = delegate_.lock();
    auto child = PseudoTerminalHelpers::fork({
        .executable = program.executable,
        .args = argumentVector(program),
        .env = program.environment ? *program.environment : getEnvironmentVariables("xterm-256color", true),
        .currentDirectory = program.currentDirectory,
        .desiredWindowSize = owner ? owner->getWindowSize() : winsize{},
    });
    if (!child) return failStart({LocalProcessError::Kind::forkFailed, child.error()}, notify);

    Descriptor writable(fcntl(child->primary.get(), F_DUPFD_CLOEXEC, 0));
    if (!writable) {
        const int code = errno;
        const auto reaper = std::make_shared<LocalProcessChildReaper>(child->pid);
        reaper->signal(SIGKILL);
        runInBackground(reaperThread, [reaper] { reaper->reap(); });
        return failStart({LocalProcessError::Kind::writeChannelFailed, code}, notify);
    }
    run(child->pid, std::move(child->primary), std::move(writable));
    return {};
}

std::unexpected<LocalProcessError> LocalProcess::failStart(const LocalProcessError& error, Notify notify) {
    const int generation = session_.withLock([&](Session& session) {
        session.terminateRequestedDuringStart = false;
        session.phase = notify == Notify::yes ? Phase::windingDown : Phase::idle;
        return ++session.generation;
    });
    if (notify == Notify::yes)
        windUp(generation, [error](LocalProcess& process, LocalProcessDelegate& owner) {
            owner.processFailedToStart(process, error);
        });
    return std::unexpected(error);
}

void LocalProcess::run(pid_t pid, Descriptor primary, Descriptor writable) {
    const auto reaper = std::make_shared<LocalProcessChildReaper>(pid);
    const auto input = std::make_shared<Input>(std::move(writable), writeQueue_);
    const int childfd = primary.get();
    const auto pipeline = std::make_shared<TerminalIOPipeline>(
        std::move(primary), std::shared_ptr<TerminalIOPipelineDelegate>(shared_from_this(), this));

    int generation = 0;
    bool isUnwanted = false;
    session_.withLock([&](Session& session) {
        generation = ++session.generation;
        isUnwanted = std::exchange(session.terminateRequestedDuringStart, false);
        session.phase = isUnwanted ? Phase::terminating : Phase::running;
        session.childfd = childfd;
        session.shellPid = pid;
        session.reaper = reaper;
        session.input = input;
        session.pipeline = pipeline;
    });
    pipeline->start();
    watch(pid, generation, reaper);
    if (isUnwanted) reaper->signal(SIGTERM);
}

void LocalProcess::watch(pid_t pid, int generation, std::shared_ptr<LocalProcessChildReaper> reaper) {
    // Reaping and draining wait, and the owner's queue must not.
    auto monitor = std::make_unique<platform::ExitWatcher>(
        pid, dispatchQueue_, [self = weak_from_this(), generation, reaper = std::move(reaper)] {
            runInBackground(reaperThread, [=] {
                const std::optional<int> status = reaper->reap();
                if (const auto process = self.lock()) process->childExited(generation, status);
            });
        });
    session_.withLock([&](Session& session) {
        if (session.generation == generation && session.hasChild()) session.childMonitor.swap(monitor);
    });
}

void LocalProcess::childExited(int generation, std::optional<int> status) {
    std::unique_ptr<platform::ExitWatcher> monitor;
    std::shared_ptr<TerminalIOPipeline> pipeline;
    Seconds drainTimeout{};
    session_.withLock([&](Session& session) {
        if (session.generation != generation || !session.hasChild()) return;
        session.phase = Phase::exited;
        session.childfd = -1;
        session.shellPid = 0;
        monitor = std::move(session.childMonitor);
        pipeline = session.pipeline;
        drainTimeout = session.drainTimeout;
    });
    if (!pipeline) return;

    const Instant deadline = deadlineAfter(drainTimeout);
    pipeline->requestDrain(deadline);
    pipeline->waitForThreads(deadline);

    // No other thread leaves this phase, and without its pipeline the session takes no more output.
    const auto input = session_.withLock([](Session& session) {
        session.phase = Phase::windingDown;
        session.pipeline.reset();
        session.reaper.reset();
        return std::move(session.input);
    });
    input->channel.stop();
    windUp(generation, [code = exitCode(status)](LocalProcess& process, LocalProcessDelegate& owner) {
        owner.processTerminated(process, code);
    });
}

void LocalProcess::windUp(int generation, News news) {
    dispatchQueue_->async([self = weak_from_this(), generation, news = std::move(news)]() mutable {
        const auto process = self.lock();
        if (!process || !process->becomeIdle(generation)) return;
        if (const auto owner = process->delegate_.lock()) news(*process, *owner);
    });
}

bool LocalProcess::becomeIdle(int generation) {
    return session_.withLock([&](Session& session) {
        if (session.generation != generation || session.phase != Phase::windingDown) return false;
        session.phase = Phase::idle;
        return true;
    });
}

void LocalProcess::terminate() {
    const auto reaper = session_.withLock([](Session& session) -> std::shared_ptr<LocalProcessChildReaper> {
        if (session.phase == Phase::starting) session.terminateRequestedDuringStart = true;
        if (!session.hasChild()) return nullptr;
        session.phase = Phase::terminating;
        return session.reaper;
    });
    if (reaper) reaper->signal(SIGTERM);
}

bool LocalProcess::running() {
    return session_.withLock(
        [](const Session& session) { return session.hasChild() || session.phase == Phase::exited; });
}

bool LocalProcess::windingDown() {
    return session_.withLock([](const Session& session) { return session.phase == Phase::windingDown; });
}

int LocalProcess::childfd() {
    return session_.withLock([](const Session& session) { return session.childfd; });
}

pid_t LocalProcess::shellPid() {
    return session_.withLock([](const Session& session) { return session.shellPid; });
}

LocalProcess::Seconds LocalProcess::drainTimeout() {
    return session_.withLock([](const Session& session) { return session.drainTimeout; });
}

void LocalProcess::setDrainTimeout(Seconds timeout) {
    session_.withLock([&](Session& session) { session.drainTimeout = timeout; });
}

LocalProcess::Seconds LocalProcess::killEscalationDelay() {
    return session_.withLock([](const Session& session) { return session.killEscalationDelay; });
}

void LocalProcess::setKillEscalationDelay(Seconds delay) {
    session_.withLock([&](Session& session) { session.killEscalationDelay = delay; });
}

} // namespace cobaltine
