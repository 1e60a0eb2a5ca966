/*
 * Passes log records and printed lines to two separate outlets, each a replaceable function behind
 * its own mutex. Callers from any thread take turns at an outlet, and replacing its function waits
 * for a running call to finish.
 */
#include "platform/Log.h"

#include <cstdio>
#include <memory>
#include <mutex>

namespace platform {

namespace {

void writeToStandardError(const LogRecord& record) {
    if (record.level < LogLevel::warning) return;
    // A string_view need not end in a null character, so the lengths are passed along.
    std::fprintf(stderr, "%.*s: %.*s\n", static_cast<int>(record.category.size()), record.category.data(),
                 static_cast<int>(record.text.size()), record.text.data());
}

void writeToStandardOutput(std::string_view line) {
    std::printf("%.*s\n", static_cast<int>(line.size()), line.data());
}

/// A replaceable function. It is called one caller at a time, and may not replace itself meanwhile.
template <typename Argument>
struct Outlet {
    using Function = std::function<void(Argument)>;

    std::mutex mutex;
    Function first;
    // Must stay below first, since members are initialized in order and this one copies it.
    Function now = first;

    void set(Function function) {
        std::lock_guard lock(mutex);
        now = function ? std::move(function) : first;
    }
    void call(Argument argument) {
        // Held during the call, so a function that writes to its own outlet would lock the same
        // mutex twice.
        std::lock_guard lock(mutex);
        now(argument);
    }
};

// Never destroyed: other threads may still write while the program ends.
auto& records() {
    static auto& outlet = *new Outlet<const LogRecord&>{.mutex = {}, .first = writeToStandardError};
    return outlet;
}

auto& lines() {
    static auto& outlet = *new Outlet<std::string_view>{.mutex = {}, .first = writeToStandardOutput};
    return outlet;
}

} // namespace

void log(LogLevel level, std::string_view category, std::string_view text) {
    records().call({level, category, text});
}

void setLogSink(LogSink sink) {
    records().set(std::move(sink));
}

void printLine(std::string_view line) {
    lines().call(line);
}

void setPrintedLines(std::function<void(std::string_view)> sink) {
    lines().set(std::move(sink));
}

} // namespace platform
