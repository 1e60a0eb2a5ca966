/*
 * Runs a program on a terminal without a window until it ends or its time is up, then takes a
 * picture of the screen. The calling thread turns the queue and waits for the end, while a
 * background thread passes input on to the program. The picture comes before a slow program is
 * ended, so it shows the screen as it stood at the timeout.
 */
#include "tools/vt/Run.h"

#include "engine/process/HeadlessTerminal.h"
#include "platform/BackgroundJob.h"
#include "platform/ManualQueue.h"
#include "tools/vt/Listening.h"
#include "tools/vt/Program.h"

#include <array>
#include <future>
#include <unistd.h>

namespace vt {

namespace {

using namespace cobaltine;
using namespace std::chrono_literals;
using platform::ManualQueue;

/// Types what can be read, each piece when the one before is written.
void type(int input, const std::weak_ptr<HeadlessTerminal>& terminal) {
    std::array<std::uint8_t, 4096> piece;
    bool isTaken = true;
    while (isTaken) {
        // The end of input gives 0 and an error gives -1: both stop the typing, as does a terminal
        // that is gone.
        const ssize_t count = read(input, piece.data(), piece.size());
        std::promise<bool> written;
        if (const auto typed = terminal.lock(); typed && count > 0) {
            // The callback refers to `written` in this round of the loop, so the round must not
            // end before the answer is there.
            typed->send({piece.data(), static_cast<std::size_t>(count)},
                        [&](const auto& result) { written.set_value(result.has_value()); });
        } else {
            return;
        }
        isTaken = written.get_future().get(); // holds no terminal, which may have to end meanwhile
    }
}

/// Returns when the program is gone, by its own will or not.
void end(std::shared_ptr<HeadlessTerminal> terminal, const std::shared_ptr<ManualQueue>& queue) {
    bool isGone = false;
    // The watcher takes the process id from the terminal, so it has to be made before the terminal
    // is let go.
    const platform::ExitWatcher watcher(terminal->process().shellPid(), queue, [&] { isGone = true; });
    terminal.reset();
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
    print(runProgram(program));
    return 0;
}

} // namespace

const Command run{"run",
                  "[--size COLSxROWS] [--scrollback N] [--cells] [--cell WIDTHxHEIGHT] [--images FOLDER] "
                  "[--as text|ansi] [--timeout SECONDS] -- COMMAND ARG...",
                  runCommand};

Picture runProgram(const ProgramRun& program) {
    const auto queue = std::make_shared<ManualQueue>();
    // The outer level is empty while the program runs, the inner one if it ended without a code.
    // Declared before the session, it outlives this function's hold on it.
    std::optional<std::optional<int>> ended; // with the exit code, if there is one
    auto session = HeadlessTerminal::make<Listening<HeadlessTerminal>>(HeadlessTerminal::Setup{
        .options = program.screen.terminal(),
        .queue = queue,
        .delivery = LocalProcess::Delivery::direct,
        .onEnd = [&](std::optional<int> exitCode) { ended = exitCode; },
    });
    session->screen = program.screen.screen();
    session->process().setDrainTimeout(program.timeout);

    const auto started = session->process().startProcessChecked(programOf(program.command));
    if (!started) throw BadArguments("the program did not start: " + description(started.error()));
    const std::weak_ptr<HeadlessTerminal> typed = session;
    // The thread may still wait in read() after this function has returned, hence a weak pointer
    // and a copy of the descriptor.
    platform::runInBackground("vt-input", [typed, input = program.input] { type(input, typed); });

    const bool hasEnded = queue->turnUntil([&] { return ended.has_value(); }, program.timeout);
    Picture result = session->terminal().terminalLock.withLock(
        [&] { return picture(session->terminal(), session->conversation(), program.screen); });
    if (auto* object = std::get_if<QJsonObject>(&result)) {
        // "exit" is null for a timeout as well as for an end without a code; "timedOut" tells them
        // apart.
        const std::optional<int> exitCode = hasEnded ? *ended : std::nullopt;
        (*object)["exit"] = exitCode ? QJsonValue(*exitCode) : QJsonValue::Null;
        if (!hasEnded) (*object)["timedOut"] = true;
    }
    if (!hasEnded) end(std::move(session), queue);
    return result;
}

} // namespace vt
