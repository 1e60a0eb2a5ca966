/*
 * Parses the input in turns whose end is set 5 ms ahead, each going on where `parse` stopped, and
 * runs picture work between them.
 */
#include "engine/graphics/FeedingTurns.h"

#include "engine/terminal/Terminal.h"

#include <utility>

namespace cobaltine {

namespace {

constexpr auto longestTurn = std::chrono::milliseconds(5); ///< when what follows can wait

} // namespace

void FeedingTurns::take() {
    TerminalGraphics& graphics = *terminal_.graphics;
    const bool hasHost = terminal_.delegate() != nullptr;
    // Noted once, at the first turn, so that later ones can tell whether the program has ended or
    // the host has gone since.
    if (!beginning_) beginning_ = {hasHost, graphics.programEnds_};
    if (beginning_->programEnds != graphics.programEnds_) rest_ = {};
    if (beginning_->hadHost && !hasHost) {
        rest_ = {};
        result_ = {};
        return;
    }
    graphics.turns_ = this;
    terminal_.setTurnEnd(platform::Clock::now() + longestTurn);
    rest_ = rest_.subspan(terminal_.parse(rest_));
    terminal_.setTurnEnd(std::nullopt);
    graphics.turns_ = nullptr;
}

void FeedingTurns::loadPicture() {
    // The exchange empties `work_` first, so a piece of work runs once.
    if (auto work = std::exchange(work_, {})) result_ = work();
}

} // namespace cobaltine
