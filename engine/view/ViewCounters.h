#pragma once

#include "engine/model/Locked.h"
#include "engine/view/TerminalView.h"
#include "engine/view/TerminalViewDiagnostics.h"

#include <cstdint>
#include <memory>

namespace cobaltine {

/// What a view counts itself. From any thread; output may be parsed when the view is gone.
class ViewCounters {
  public:
    void countOutput(std::size_t bytes) {
        state_.withLock([&](auto& state) {
            state.bytesFed += static_cast<std::int64_t>(bytes);
            ++state.batches;
        });
    }
    void countRender() {
        state_.withLock([](auto& state) { ++state.renders; });
    }
    void countMainHop() {
        state_.withLock([](auto& state) { ++state.mainHops; });
    }

    TerminalViewDiagnostics read() const {
        return state_.withLock([](const auto& state) { return state; });
    }
    void reset() {
        state_.withLock([](auto& state) { state = {}; });
    }

  private:
    mutable Locked<TerminalViewDiagnostics> state_;
};

} // namespace cobaltine
