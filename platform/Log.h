#pragma once

#include <functional>
#include <string_view>

namespace platform {

enum class LogLevel { debug, info, warning, error };

struct LogRecord {
    LogLevel level;
    std::string_view category;
    std::string_view text;
};

/// Called with one record at a time, from any thread.
using LogSink = std::function<void(const LogRecord&)>;

void log(LogLevel level, std::string_view category, std::string_view text);

/// Sends all records elsewhere from now on; an empty sink restores the first one, which writes warnings and
/// errors to standard error.
void setLogSink(LogSink sink);

/// A line that belongs to the program's output, without a level or a category: it goes to standard output,
/// unless a tool keeps that for its own results.
void printLine(std::string_view line);
void setPrintedLines(std::function<void(std::string_view)> sink);

} // namespace platform
