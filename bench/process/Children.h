/*
 * Helpers shared by the process benchmarks: shell scripts in a raw terminal, a nearly silent
 * delegate, a child read without a pipeline, and a percentile. Both ways of running a child name a
 * window of 25 rows and 80 columns, so their figures can be compared.
 */
#pragma once

#include "engine/process/LocalProcess.h"
#include "engine/process/PseudoTerminalHelpers.h"

#include <algorithm>
#include <csignal>
#include <sys/wait.h>

namespace bench {

// Raw mode comes first: otherwise the terminal could turn a line feed into two bytes, and byte
// counts would not match what the script wrote.
inline std::vector<std::string> shellArguments(const std::string& script) {
    return {"-c", "stty raw; " + script};
}

/// An owner that hears a child's output on the thread that reads it.
struct Listener : cobaltine::LocalProcessDelegate {
    void processTerminated(cobaltine::LocalProcess&, std::optional<int>) override {}
    winsize getWindowSize() override { return {.ws_row = 25, .ws_col = 80, .ws_xpixel = 0, .ws_ypixel = 0}; }
};

/// A child without a pipeline: whoever measures reads its terminal alone.
struct BareChild {
    explicit BareChild(const std::string& script) {
        std::vector<std::string> args = shellArguments(script);
        args.insert(args.begin(), "sh");
        child = std::move(*cobaltine::PseudoTerminalHelpers::fork({
            .executable = "/bin/sh",
            .args = std::move(args),
            .env = {"PATH=/usr/bin:/bin"},
            .currentDirectory = {},
            .desiredWindowSize = {.ws_row = 25, .ws_col = 80, .ws_xpixel = 0, .ws_ypixel = 0},
        }));
    }
    ~BareChild() {
        // SIGKILL before waitpid, as the wait has no limit and a script may sleep for long; the
        // wait then reaps the child.
        kill(child.pid, SIGKILL);
        waitpid(child.pid, nullptr, 0);
    }
    BareChild(const BareChild&) = delete;
    BareChild& operator=(const BareChild&) = delete;

    cobaltine::PseudoTerminalHelpers::Child child;
};

// Takes a copy, since nth_element reorders it, and needs at least one value. The place is rounded
// down: 1000 values at 0.99 give 989.
template <typename Value>
Value percentile(std::vector<Value> values, double fraction) {
    const auto place = static_cast<std::ptrdiff_t>(static_cast<double>(values.size() - 1) * fraction);
    std::ranges::nth_element(values, values.begin() + place);
    return values[static_cast<std::size_t>(place)];
}

} // namespace bench
