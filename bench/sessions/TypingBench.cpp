#include "app/sessions/InputFilter.h"
#include "engine/terminal/Terminal.h"
#include "platform/ManualQueue.h"

#include <benchmark/benchmark.h>

using namespace tidewell;

namespace {

/// What a tab adds to each key: it reads the screen, judges the line and follows it.
void typeLetter(benchmark::State& state, const std::string& output) {
    const auto terminal =
        std::make_shared<cobaltine::Terminal>(nullptr, cobaltine::TerminalOptions{.cols = 200, .rows = 60});
    terminal->terminalLock.withLock([&] { terminal->feed(output); });
    const auto screen = [&] {
        return terminal->terminalLock.withLock([&] { return SessionScreen::of(*terminal); });
    };
    CommandGuard guard;
    CommandCompleter completer;
    InputFilter filter({
        .mainQueue = std::make_shared<platform::ManualQueue>(),
        .guard = guard,
        .completer = completer,
        .screen = screen,
        .showsPickList = [](CursorPlace) { return false; },
        .guardEnabled = [] { return true; },
        .suggestionsEnabled = [] { return true; },
        .soundAlarm = [] {},
        .sent = [](const SentInput&, const SessionScreen&) {},
        .hintsChanged = [] {},
    });
    for (auto _ : state) {
        filter.filterInput({.bytes = "x"});
        filter.outputArrived(screen());
        filter.filterInput({.bytes = "\x7f"});
        filter.outputArrived(screen());
    }
}

std::string trap() {
    std::string text = "$ ";
    while (text.size() < 8000) text += "find / ";
    return text;
}

} // namespace

BENCHMARK_CAPTURE(typeLetter, atAPrompt, std::string("me@host:~$ sudo systemctl restart nginx"));
BENCHMARK_CAPTURE(typeLetter, atARowMadeToBeSlow, trap());
