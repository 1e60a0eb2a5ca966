/*
 * Times what the input filter does for one typed letter and its deletion, over a terminal of 200
 * by 60 that has been fed a given text once. Each iteration goes from the filter to a fresh
 * reading of the screen and back, and the terminal's contents stay as they were fed. The three
 * captures differ only in that text: a prompt, one very long line, and a log.
 */
#include "app/sessions/InputFilter.h"
#include "engine/terminal/Terminal.h"
#include "platform/ManualQueue.h"

#include <benchmark/benchmark.h>

using namespace tidewell;

namespace {

/// What a tab adds to each key: it reads the screen, judges the line and follows it.
void typeLetter(benchmark::State& state, const std::string& output) {
    const auto terminal = std::make_shared<cobaltine::Terminal>(
        nullptr, cobaltine::TerminalOptions{.cols = 200, .rows = 60, .scrollback = 100'000});
    terminal->terminalLock.withLock([&] { terminal->feed(output); });
    const auto screen = [&](const SessionScreen::PromptTest& beginsWithPrompt = {}) {
        return terminal->terminalLock.withLock(
            [&] { return SessionScreen::of(*terminal, beginsWithPrompt); });
    };
    RecalledLine recalled;
    // The cursor counts bytes: ❯ takes three in UTF-8, so it stands at 6 after four characters.
    recalled.begins({.line = "~ ❯ ", .cursor = std::string_view("~ ❯ ").size()});
    CommandGuard guard;
    CommandCompleter completer;
    InputFilter filter({
        .mainQueue = std::make_shared<platform::ManualQueue>(),
        .guard = guard,
        .completer = completer,
        .screen =
            [&] { return screen([&](std::string_view row) { return recalled.beginsWithPrompt(row); }); },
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
        // Takes the letter away again, so that the typed line doesn't grow with the number of
        // iterations.
        filter.filterInput({.bytes = "\x7f"});
        filter.outputArrived(screen());
    }
}

std::string trap() {
    std::string text = "$ ";
    while (text.size() < 8000) text += "find / ";
    return text;
}

/// No prompt is to be found there.
std::string longOutput() {
    std::string text;
    for (int line = 0; line < 100'000; ++line)
        text += "Dec 26 06:53:10 host sshd[16757]: a line of a log\r\n";
    return text;
}

} // namespace

BENCHMARK_CAPTURE(typeLetter, atAPrompt, std::string("me@host:~$ sudo systemctl restart nginx"));
BENCHMARK_CAPTURE(typeLetter, atARowMadeToBeSlow, trap());
BENCHMARK_CAPTURE(typeLetter, belowALongOutput, longOutput());
