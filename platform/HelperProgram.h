#pragma once

#include "platform/Descriptor.h"
#include "platform/Time.h"

#include <memory>
#include <stop_token>
#include <string>
#include <sys/types.h>
#include <vector>

namespace platform {

/// A program that does some work for this one, unseen. It leads a session of its own without a terminal, so
/// that it can ask nobody anything, and gets nothing of ours but what its command names.
class HelperProgram {
  public:
    struct Command {
        std::string path;
        std::vector<std::string> arguments;   ///< without the program's own name
        std::vector<std::string> environment; ///< all of it, each "NAME=value"
        std::string input = {};               ///< what it reads from standard input
    };

    struct Result {
        /// As a shell counts it; -1 when the program did not start, was too slow or wrote too much.
        int status = -1;
        std::string output; ///< standard output and error, or why the program did not start
    };

    /// Runs a program to its end. Past the limit, or a megabyte of output, everything in its session is
    /// killed, as it is when somebody asks for a stop or this program ends.
    static Result run(const Command& command, Duration limit, const std::stop_token& stop = {});

    /// Starts a program that works until it is stopped, or until this one ends, however that happens. When it
    /// doesn't start, it just isn't running.
    explicit HelperProgram(const Command& command);
    ~HelperProgram() { stop(); }
    HelperProgram(const HelperProgram&) = delete;
    HelperProgram& operator=(const HelperProgram&) = delete;

    bool isRunning() const { return process_ && !endsBefore(Clock::now()); }

    /// Asks the program to end and waits for that; kills its session when it doesn't listen.
    void stop();

  private:
    HelperProgram(const Command& command, Descriptor input, Descriptor output);

    bool startGuard();
    bool endsBefore(Instant deadline) const;
    void killSession() const;
    int reap();

    pid_t leader_ = 0;   ///< of its session
    Descriptor process_; ///< open until the program is reaped
    int startError_ = 0;

    // Another program ends this one as soon as nobody holds the pipe open any more.
    Descriptor lifeline_;
    std::unique_ptr<HelperProgram> guard_;
};

} // namespace platform
