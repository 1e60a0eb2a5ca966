#include "engine/frames/TerminalRenderMailbox.h"

#include <utility>

namespace cobaltine {

std::optional<FramePreparationRequest>
TerminalRenderMailbox::takeRequest(std::optional<FrameViewState> viewState) {
    return state.withLock([&](State& waiting) -> std::optional<FramePreparationRequest> {
        if (!viewState) viewState = waiting.latestViewState;
        if (!viewState) return std::nullopt;
        return FramePreparationRequest{
            .viewState = std::move(*viewState),
            .pendingSize = std::exchange(waiting.pendingSize, std::nullopt),
            .sizeGeneration = sizeGeneration(),
            .notifyAccessibility = !std::exchange(waiting.suppressAccessibility, false),
            .updateScroller = std::exchange(waiting.updateScroller, false),
        };
    });
}

void TerminalRenderMailbox::invalidatePendingSize() {
    state.withLock([&](State& waiting) {
        waiting.pendingSize.reset();
        sizeGeneration_.withLock([](std::uint64_t& generation) { ++generation; });
    });
}

} // namespace cobaltine
