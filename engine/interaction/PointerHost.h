#pragma once

#include "engine/interaction/PointerGrid.h"
#include "engine/model/Profiling.h"
#include "engine/terminal/Terminal.h"

#include <concepts>
#include <mutex>
#include <string_view>

namespace cobaltine {

class SelectionService;

/// The view around a pointer, as far as the pointer's rules need it. On the main thread, without locks.
class PointerHost {
  public:
    virtual ~PointerHost() = default;

    virtual Terminal& terminal() = 0;
    virtual SelectionService& selection() = 0;
    virtual PointerGrid grid() const = 0;

    /// Input on the road of what the user types.
    virtual void type(std::string_view keys) = 0;
    /// The same for what is pasted.
    virtual void paste(std::string_view bytes) = 0;
    /// Straight to the program, behind all that the user did before.
    virtual void report(std::string_view bytes) = 0;
    /// Down, or up when there are fewer than none.
    virtual void scrollBy(std::int64_t rows) = 0;
    /// The pointer may need another shape.
    virtual void refreshPointer() = 0;
    /// The user has selected something.
    virtual void selectionFinished() = 0;

    /// Runs a short piece of work on the terminal, with its lock. Never inside another one.
    template <std::invocable<Terminal&> Body>
    decltype(auto) locked(std::string_view callSite, Body&& body) {
        if (TerminalProfiling::isRecording()) TerminalProfiling::lockCallers().record(callSite);
        const std::lock_guard guard(terminal().terminalLock);
        return body(terminal());
    }
};

} // namespace cobaltine
