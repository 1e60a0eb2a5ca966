#pragma once

#include "engine/model/Locked.h"
#include "engine/process/LocalProcessChildReaper.h"
#include "engine/process/LocalProcessDelegate.h"
#include "engine/process/TerminalIOPipeline.h"
#include "platform/ExitWatcher.h"
#include "platform/WriteChannel.h"

#include <atomic>
#include <chrono>
#include <expected>
#include <functional>
#include <set>
#include <string>
#include <vector>

namespace cobaltine {

/// Runs programs on a pseudo-terminal for one owner, one at a time.
///
/// Every call may come from any thread. The last reference may go away anywhere too: a child that still runs
/// is then asked to end, and killed when it doesn't, and the owner hears nothing more.
class LocalProcess final : public std::enable_shared_from_this<LocalProcess>,
                           private TerminalIOPipelineDelegate {
  public:
    using Seconds = std::chrono::duration<double>;

    /// Where the owner receives output. Everything else comes on the delivery queue.
    enum class Delivery : std::uint8_t {
        queued, ///< on the delivery queue, in order with the end of the child
        direct, ///< on the thread that reads the terminal, without a detour
    };

    /// Without a queue it makes one of its own.
    explicit LocalProcess(std::weak_ptr<LocalProcessDelegate> delegate,
                          std::shared_ptr<platform::Queue> dispatchQueue = {},
                          Delivery delivery = Delivery::queued);
    ~LocalProcess();

    struct Program {
        std::string executable;             ///< a path; it is not looked up
        std::vector<std::string> args = {}; ///< those after argument 0
        /// Each "NAME=value"; by default what a program needs to recognise this terminal.
        std::optional<std::vector<std::string>> environment = {};
        std::optional<std::string> execName = {}; ///< argument 0; the executable by default
        std::optional<std::string> currentDirectory = {};
    };

    /// The owner hears of a failure, except when a child runs already: then nothing happens.
    void startProcess(const Program& program);
    /// The caller hears of a failure, and nobody else.
    std::expected<void, LocalProcessError> startProcessChecked(const Program& program);

    /// Asks the child to end. Its end is told as ever.
    void terminate();

    /// True until the output of an ended child has been delivered as well.
    bool running();
    /// The child has ended, but the owner has yet to hear of it.
    bool windingDown();
    /// The primary side of the terminal, or -1. It may be closed at any moment; a duplicate is not.
    int childfd();
    /// 0 when there is no child.
    pid_t shellPid();

    /// How long output may still be delivered after the child has ended.
    Seconds drainTimeout();
    void setDrainTimeout(Seconds timeout);
    /// How long a child that was left behind has to end before it is killed.
    Seconds killEscalationDelay();
    void setKillEscalationDelay(Seconds delay);

    /// Input for the child, in the order of the calls. The completion comes on a queue of its own, or at once
    /// when there is nothing to write, nobody to write to or too much that waits.
    using Completion = std::move_only_function<void(std::expected<std::size_t, LocalProcessError>)>;
    void send(Bytes data, Completion completion);
    void send(Bytes data);

    /// Writes each batch of output to a file of its own in this directory, as long as one is set.
    void setHostLogging(std::optional<std::string> directory);

    /// False when no child runs.
    bool updateWindowSize(const winsize& size);
    /// The bytes that a paste must not carry; none when no child runs.
    std::optional<std::set<std::uint8_t>> terminalControlBytesForPaste();
    /// The primary side of the terminal for the caller to keep; not open when no child runs.
    std::expected<platform::Descriptor, LocalProcessError> duplicatePrimaryDescriptor();

  private:
    enum class Phase : std::uint8_t { idle, starting, running, terminating, exited, windingDown };
    enum class Notify : bool { no, yes };

    /// Input that is on its way to one child.
    struct Input {
        Input(platform::Descriptor descriptor, std::shared_ptr<platform::Queue> queue)
            : channel(std::move(descriptor), std::move(queue)) {}

        platform::WriteChannel channel;
        std::atomic<bool> hasFailed = false; ///< and that was printed: once, or a program could fill the log
    };

    struct Session {
        int generation = 0; ///< counts the starts; work of an earlier run knows itself by it
        Phase phase = Phase::idle;
        int childfd = -1;
        pid_t shellPid = 0;
        bool terminateRequestedDuringStart = false;
        std::shared_ptr<LocalProcessChildReaper> reaper = {};
        std::shared_ptr<TerminalIOPipeline> pipeline = {};
        std::shared_ptr<Input> input = {};
        std::unique_ptr<platform::ExitWatcher> childMonitor = {};
        Seconds drainTimeout{0.5};
        Seconds killEscalationDelay{0.5};
        std::optional<std::string> loggingDirectory = {};
        int logFileCounter = 0;

        bool hasChild() const { return phase == Phase::running || phase == Phase::terminating; }
        bool hasTerminal() const { return hasChild() && childfd >= 0; }
    };

    std::expected<void, LocalProcessError> launch(const Program& program, Notify notify);
    std::unexpected<LocalProcessError> failStart(const LocalProcessError& error, Notify notify);
    void run(pid_t pid, platform::Descriptor primary, platform::Descriptor writable);
    void watch(pid_t pid, int generation, std::shared_ptr<LocalProcessChildReaper> reaper);
    void childExited(int generation, std::optional<int> status);

    /// Tells the owner on its queue how a run or a start has ended. By then a new one may start.
    using News = std::move_only_function<void(LocalProcess&, LocalProcessDelegate&)>;
    void windUp(int generation, News news);
    bool becomeIdle(int generation);

    std::shared_ptr<Input> currentInput();
    static void write(const std::shared_ptr<Input>& input, Bytes data, Completion completion);

    void ioPipelineDidRead(const TerminalIOPipeline& pipeline, Bytes batch) override;
    void ioPipelineDidFinish(const TerminalIOPipeline& pipeline) override;

    const std::weak_ptr<LocalProcessDelegate> delegate_;
    const std::shared_ptr<platform::Queue> dispatchQueue_;
    const Delivery delivery_;
    const std::shared_ptr<platform::Queue> writeQueue_;
    Locked<Session> session_;
};

} // namespace cobaltine
