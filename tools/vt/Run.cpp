#include "tools/vt/Run.h"

#include "engine/process/LocalProcess.h"
#include "engine/terminal/ChildEnvironment.h"
#include "platform/BackgroundJob.h"
#include "platform/ManualQueue.h"
#include "tools/vt/ScreenObject.h"

#include <array>
#include <cstdlib>
#include <future>
#include <unistd.h>

namespace vt {

namespace {

using namespace cobaltine;
using namespace std::chrono_literals;
using platform::ManualQueue;

std::string searchPath() {
    const char* path = std::getenv("PATH");
    return path ? path : "/usr/bin:/bin";
}

std::string findProgram(std::string_view name) {
    if (name.contains('/')) return std::string(name);
    const std::string path = searchPath();
    for (std::size_t at = 0; at <= path.size();) {
        const std::size_t end = std::min(path.find(':', at), path.size());
        const std::string candidate = path.substr(at, end - at) + "/" + std::string(name);
        if (access(candidate.c_str(), X_OK) == 0) return candidate;
        at = end + 1;
    }
    throw BadArguments("no program '" + std::string(name) + "' along PATH");
}

/// A terminal with a program on it. What one says, the other hears.
class Session : public TerminalDelegate, public LocalProcessDelegate {
  public:
    explicit Session(const ScreenOptions& options)
        : terminal_(std::make_shared<Terminal>(this, options.terminal())), withCells_(options.cells) {}
    ~Session() override { terminal_->setDelegate(nullptr); }

    void connect(std::weak_ptr<LocalProcess> process) { process_ = std::move(process); }

    QJsonObject screen() {
        return terminal_->terminalLock.withLock(
            [&] { return screenObject(*terminal_, replies_, withCells_); });
    }

    std::optional<std::optional<int>> ended; ///< with the exit code, if there is one

  private:
    void send(Terminal&, Bytes data) override {
        replies_.append(data.begin(), data.end());
        if (const auto process = process_.lock()) process->send(data);
    }
    void dataReceived(Bytes data) override {
        terminal_->terminalLock.withLock([&] { terminal_->parse(data); });
    }
    void processTerminated(LocalProcess&, std::optional<int> exitCode) override { ended = exitCode; }
    winsize getWindowSize() override {
        return terminal_->terminalLock.withLock([&] {
            return winsize{.ws_row = static_cast<unsigned short>(terminal_->rows()),
                           .ws_col = static_cast<unsigned short>(terminal_->cols()),
                           .ws_xpixel = 0,
                           .ws_ypixel = 0};
        });
    }

    const std::shared_ptr<Terminal> terminal_;
    const bool withCells_;
    std::weak_ptr<LocalProcess> process_;
    std::string replies_;
};

/// Types what can be read, each piece when the one before is written.
void type(int input, const std::weak_ptr<LocalProcess>& process) {
    std::array<std::uint8_t, 4096> piece;
    bool isTaken = true;
    while (isTaken) {
        const ssize_t count = read(input, piece.data(), piece.size());
        const auto typed = process.lock();
        if (count <= 0 || !typed) return;
        std::promise<bool> written;
        typed->send({piece.data(), static_cast<std::size_t>(count)},
                    [&](const auto& result) { written.set_value(result.has_value()); });
        isTaken = written.get_future().get();
    }
}

/// Returns when the program is gone, by its own will or not.
void end(std::shared_ptr<LocalProcess> process, const std::shared_ptr<ManualQueue>& queue) {
    bool isGone = false;
    const platform::ExitWatcher watcher(process->shellPid(), queue, [&] { isGone = true; });
    process.reset();
    queue->turnUntil([&] { return isGone; });
}

int runCommand(Arguments arguments) {
    ProgramRun program;
    OptionReader reader(arguments);
    while (const auto name = reader.next()) {
        if (name == "--timeout") {
            program.timeout = std::chrono::seconds(reader.number(1, 1'000'000));
        } else if (!program.screen.take(*name, reader)) {
            reader.refuse();
        }
    }
    program.command = reader.rest();
    if (program.command.empty()) throw BadArguments("which program?");
    printObject(runProgram(program));
    return 0;
}

} // namespace

const Command run{
    "run", "[--size COLSxROWS] [--scrollback N] [--cells] [--timeout SECONDS] -- COMMAND ARG...", runCommand};

QJsonObject runProgram(const ProgramRun& program) {
    const auto queue = std::make_shared<ManualQueue>();
    const auto session = std::make_shared<Session>(program.screen);
    auto process = std::make_shared<LocalProcess>(session, queue, LocalProcess::Delivery::direct);
    session->connect(process);
    process->setDrainTimeout(program.timeout);

    std::vector<std::string> environment = getEnvironmentVariables("xterm-256color", true);
    environment.push_back("PATH=" + searchPath());
    const auto started = process->startProcessChecked({
        .executable = findProgram(program.command[0]),
        .args = {program.command.begin() + 1, program.command.end()},
        .environment = std::move(environment),
        .execName = std::string(program.command[0]),
    });
    if (!started) throw BadArguments("the program did not start: " + description(started.error()));
    platform::runInBackground(
        "vt-input", [input = program.input, typed = std::weak_ptr(process)] { type(input, typed); });

    const bool hasEnded = queue->turnUntil([&] { return session->ended.has_value(); }, program.timeout);
    QJsonObject object = session->screen();
    const std::optional<int> exitCode = hasEnded ? *session->ended : std::nullopt;
    object["exit"] = exitCode ? QJsonValue(*exitCode) : QJsonValue::Null;
    if (!hasEnded) {
        object["timedOut"] = true;
        end(std::move(process), queue);
    }
    return object;
}

} // namespace vt
