#pragma once

#include "engine/terminal/Terminal.h"

namespace cobaltine {

/// The terminal of a view, which hears when it scrolls, and watches over synchronized output in its place.
///
/// Both handlers are called with the terminal's lock held.
class ViewTerminal final : public Terminal {
  public:
    using ScrollHandler = std::function<void(Terminal&)>;
    using WatchdogHandler = std::function<void(bool active, std::uint64_t generation)>;

    ViewTerminal(ScrollHandler scrollHandler, WatchdogHandler watchdogHandler, TerminalDelegate* delegate,
                 TerminalOptions options = {})
        : Terminal(delegate, std::move(options)),
          scrollHandler_(std::move(scrollHandler)),
          watchdogHandler_(std::move(watchdogHandler)) {}

  private:
    void scrollPositionChanged() override { scrollHandler_(*this); }
    void applySynchronizedOutputWatchdog(bool active, std::uint64_t generation) override {
        watchdogHandler_(active, generation);
    }

    ScrollHandler scrollHandler_;
    WatchdogHandler watchdogHandler_;
};

} // namespace cobaltine
