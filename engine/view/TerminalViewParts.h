#pragma once

#include "engine/model/Profiling.h"
#include "engine/terminal/Terminal.h"
#include "engine/view/AppearanceSettings.h"
#include "engine/view/TerminalOperations.h"
#include "engine/view/TerminalView.h"
#include "engine/view/TextBlink.h"
#include "engine/view/ViewAccessibility.h"
#include "engine/view/ViewBell.h"
#include "engine/view/ViewCalls.h"
#include "engine/view/ViewClipboard.h"
#include "engine/view/ViewColors.h"
#include "engine/view/ViewCounters.h"
#include "engine/view/ViewFocus.h"
#include "engine/view/ViewFrames.h"
#include "engine/view/ViewGpu.h"
#include "engine/view/ViewInput.h"
#include "engine/view/ViewInputMethod.h"
#include "engine/view/ViewKeyboard.h"
#include "engine/view/ViewKittyClipboard.h"
#include "engine/view/ViewLinks.h"
#include "engine/view/ViewOutput.h"
#include "engine/view/ViewOwner.h"
#include "engine/view/ViewPointer.h"
#include "engine/view/ViewProgress.h"
#include "engine/view/ViewScroller.h"
#include "engine/view/ViewSearch.h"
#include "engine/view/ViewSize.h"
#include "engine/view/ViewTerminalDelegate.h"
#include "platform/qt/Desktop.h"

#include <QPointer>

#include <concepts>
#include <memory>
#include <mutex>
#include <source_location>
#include <string_view>

namespace cobaltine {

class TerminalDebugView;

/// The rooms of a terminal view, each with its own rules, and what they share. A room is reached through
/// here; only what an owner needs stands in `TerminalView.h`.
struct TerminalView::Parts {
    Parts(TerminalView& view, Options options);
    ~Parts();

    TerminalView& view;
    platform::Desktop desktop = platform::Desktop::system();
    struct {
        platform::Font primary;
        std::vector<platform::Font> fallback;
    } font;
    void resolveFonts();
    void setFont(const platform::Font& primary);

    // What other threads may hold on to.
    const std::shared_ptr<ViewToken> token;
    ViewOwner owner{token};
    const std::shared_ptr<FrameDriverSignal> frameSignal;
    const std::shared_ptr<TerminalRenderOwner> renderOwner;
    const std::shared_ptr<ViewCounters> counters;
    const std::shared_ptr<ViewOutput> output;
    ViewTerminalDelegate delegate;

    AppearanceSettings appearance;
    ViewColors colors{*this};
    ViewClipboard clipboard{*this};
    ViewKittyClipboard kittyClipboard{*this};
    ViewFrames frames;
    ViewGpu gpu{*this};
    ViewSize size;
    ViewScroller scroller{*this};
    TextBlink blink{*this};
    ViewProgress progress{*this};
    ViewBell bell{*this};
    ViewFocus focus;
    ViewKeyboard keyboard;
    ViewInput input;
    ViewInputMethod inputMethod{*this};
    ViewAccessibility accessibility{*this};
    ViewLinks links;
    ViewPointer pointer;
    ViewSearch find;

    TerminalOperations operations{*this};
    QPointer<TerminalDebugView> debug; ///< follows the frames, if there is one

    std::shared_ptr<Terminal> terminal;
    std::shared_ptr<SelectionService> selection;
    std::shared_ptr<SearchService> search;

    /// Shutting down has two steps, because a frame may be in flight.
    enum class Shutdown : std::uint8_t { active, stopping, stopped };
    Shutdown shutdown = Shutdown::active;
    bool isActive() const { return shutdown == Shutdown::active; }
    bool shutDown();
    /// No thread finds the view from now on, though output may still be parsed.
    void disconnect();

    /// Whoever takes the input registers it; otherwise it is done before the owner hears of it.
    bool ownerRegistersInput = false;
    bool userScrolling = false;

    /// Runs a short piece of work on the terminal, with its lock. Never inside another one.
    template <std::invocable<Terminal&> Body>
    decltype(auto) locked(Body&& body, std::source_location caller = std::source_location::current()) const {
        if (TerminalProfiling::isRecording() && viewCallQueue()->isCurrent())
            TerminalProfiling::lockCallers().record(caller.function_name());
        const std::lock_guard guard(terminal->terminalLock);
        return body(*terminal);
    }

    /// The desktop's look has changed, or whether the view is seen: other things may move now.
    void updateMovement();

    // What the terminal tells, on the main thread.
    void terminalEvent(TerminalEvent event);
    void gridChanged(FrameTerminalSize grid);

  private:
    void makeTerminal(TerminalOptions options);
    void takeInput(Bytes bytes);
};

} // namespace cobaltine
