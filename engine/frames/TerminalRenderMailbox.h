#pragma once

#include "engine/frames/FrameViewState.h"
#include "engine/frames/PreparedFrame.h"
#include "engine/model/Locked.h"

#include <cstdint>
#include <optional>
#include <vector>

namespace cobaltine {

/// What the next frame is to be prepared from.
struct FramePreparationRequest {
    FrameViewState viewState;
    std::optional<FrameTerminalSize> pendingSize;
    std::uint64_t sizeGeneration = 0;
    bool notifyAccessibility = true;
    bool updateScroller = false;
};

/// Where a view leaves what the next frame needs. For any thread, but never with the terminal's lock held.
class TerminalRenderMailbox {
  public:
    struct State {
        std::optional<FrameViewState> latestViewState; ///< for the render thread
        std::optional<FrameTerminalSize> pendingSize;  ///< the next frame resizes the terminal to it
        bool suppressAccessibility = false;
        std::vector<std::int64_t> blinkRows; ///< of the last frame
        bool updateScroller = false;
    };
    Locked<State> state;

    /// Takes what waits. Without a view state, given or stored, nothing is taken; a given one is not stored.
    std::optional<FramePreparationRequest> takeRequest(std::optional<FrameViewState> viewState = {});

    /// The terminal is about to be resized by other means: a size that waits, or is on its way, doesn't
    /// count.
    void invalidatePendingSize();
    std::uint64_t sizeGeneration() {
        return sizeGeneration_.withLock([](std::uint64_t generation) { return generation; });
    }

  private:
    Locked<std::uint64_t> sizeGeneration_;
};

} // namespace cobaltine
