#pragma once

#include "engine/graphics/TerminalGraphics.h"
#include "engine/model/Bytes.h"

namespace cobaltine {

/// Feeds a terminal what a program wrote, without keeping its lock for long: not while pictures are decoded,
/// and not over many commands that each change much.
///
///     FeedingTurns turns(terminal, bytes);
///     while (!turns.isDone()) {
///         terminal.terminalLock.withLock([&] { turns.take(); });
///         turns.loadPicture();
///     }
///
/// Between two turns others may use the terminal; all they do counts as earlier than the picture. Each turn
/// is a feed of its own and ends where no sequence is under way. A terminal that loses its host takes nothing
/// more, and one whose program has ended only the picture that is under way.
class FeedingTurns {
  public:
    /// The bytes must stay where they are.
    FeedingTurns(Terminal& terminal, Bytes bytes) : terminal_(terminal), rest_(bytes) {}
    FeedingTurns(const FeedingTurns&) = delete;
    FeedingTurns& operator=(const FeedingTurns&) = delete;

    bool isDone() const { return rest_.empty() && !work_ && !result_; }
    /// With the terminal's lock held.
    void take();
    /// Without any lock.
    void loadPicture();

  private:
    friend TerminalGraphics;

    Terminal& terminal_;
    Bytes rest_;
    struct Beginning {
        bool hadHost = false;
        std::uint64_t programEnds = 0;
    };
    std::optional<Beginning> beginning_;
    PictureWork work_;
    PictureResult result_;
};

} // namespace cobaltine
