#include "engine/graphics/TerminalGraphics.h"

#include "engine/graphics/FeedingTurns.h"
#include "engine/terminal/Terminal.h"

namespace cobaltine {

KittyGraphicsScreenState& TerminalGraphics::screen(const Terminal& terminal) {
    return terminal.isCurrentBufferAlternate() ? kitty.alternate : kitty.primary;
}

void TerminalGraphics::load(Terminal& terminal, PictureWork work) {
    if (turns_ && !turns_->work_ && terminal.pauseParsing())
        turns_->work_ = std::move(work);
    else
        work()(terminal);
}

bool TerminalGraphics::finishPicture(Terminal& terminal) {
    if (!turns_) return true;
    if (auto result = std::exchange(turns_->result_, {})) result(terminal);
    return !turns_->work_;
}

} // namespace cobaltine
