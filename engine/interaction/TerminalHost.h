#pragma once

#include "engine/model/Profiling.h"
#include "engine/terminal/Terminal.h"

#include <concepts>
#include <mutex>
#include <source_location>
#include <string_view>

namespace cobaltine {

class SelectionService;

/// A terminal that a user works with. On the main thread, without locks.
class TerminalHost {
  public:
    virtual ~TerminalHost() = default;

    virtual Terminal& terminal() = 0;
    virtual SelectionService& selection() = 0;

    /// Runs a short piece of work on the terminal, with its lock. Never inside another one.
    template <std::invocable<Terminal&> Body>
    decltype(auto) locked(Body&& body, std::source_location caller = std::source_location::current()) {
        if (TerminalProfiling::isRecording()) TerminalProfiling::lockCallers().record(caller.function_name());
        const std::lock_guard guard(terminal().terminalLock);
        return body(terminal());
    }
};

} // namespace cobaltine
