#pragma once

#include <atomic>
#include <cstdint>
#include <string>
#include <vector>

namespace bench {

/// What the program under a terminal tells past it.
struct KeyLog {
    std::atomic<std::int64_t> keys;
    std::atomic<std::int64_t> readAt; ///< on the monotonic clock, in nanoseconds
};

/// A file in memory that two programs share.
KeyLog& sharedLog(const std::string& path);

/// This very program as one that reads keys: with each the corner of the screen changes from red to blue or
/// back.
std::vector<std::string> keyProgram(const std::string& logPath, bool floods);
/// Runs it when that is what the arguments say.
bool isKeyProgram(int argc, char** argv);
int runKeyProgram(char** argv);

} // namespace bench
