#include "engine/graphics/FeedingTurns.h"

#include "engine/terminal/Terminal.h"

#include <utility>

namespace cobaltine {

void FeedingTurns::take() {
    TerminalGraphics& graphics = *terminal_.graphics;
    const bool hasHost = terminal_.delegate() != nullptr;
    if (!beginning_) beginning_ = {hasHost, graphics.programEnds_};
    if (beginning_->programEnds != graphics.programEnds_) rest_ = {};
    if (beginning_->hadHost && !hasHost) {
        rest_ = {};
        result_ = {};
        return;
    }
    start_ = platform::Clock::now();
    graphics.turns_ = this;
    rest_ = rest_.subspan(terminal_.parse(rest_));
    graphics.turns_ = nullptr;
}

void FeedingTurns::loadPicture() {
    if (auto work = std::exchange(work_, {})) result_ = work();
}

bool FeedingTurns::isLong() const {
    return platform::Clock::now() - start_ >= std::chrono::milliseconds(5);
}

} // namespace cobaltine
