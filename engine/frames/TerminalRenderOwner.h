#pragma once

#include "engine/frames/BidiPresentationState.h"
#include "engine/frames/PreparedFrame.h"
#include "engine/frames/TerminalRenderMailbox.h"
#include "engine/frames/TerminalSnapshot.h"
#include "engine/model/Bytes.h"
#include "engine/model/Color.h"
#include "engine/model/Locked.h"
#include "engine/model/TerminalVisibility.h"
#include "engine/terminal/TerminalColors.h"

#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <utility>
#include <vector>

namespace cobaltine {

class FeedingTurns;
class GpuTerminalRenderer;
class SearchService;
class SelectionService;
class Terminal;
class TerminalRenderSession;
struct GpuDrawableFrame;

/// A row of the view as text, for hosts.
struct TerminalVisibleRowSnapshot {
    std::int64_t row = 0;
    std::string text;
    bool isWrapped = false;
    BidiPresentationState bidiState;
    std::vector<int> cellWidths;
};

struct TerminalViewStateSnapshot {
    FrameTerminalSize dimensions;
    Position cursor;
    std::int64_t viewportRow = 0;
    bool bracketedPasteMode = false;
    BidiPresentationState currentBidiState;
    bool bidiArrowKeySwap = false;
    CursorStyle cursorStyle = CursorStyle::blinkBlock;
    Ansi256PaletteStrategy ansi256PaletteStrategy = Ansi256PaletteStrategy::base16Lab;
    std::vector<TerminalVisibleRowSnapshot> visibleRows;
};

/// A view's one door to its terminal: output goes in here, frames come out.
///
/// Usable from any thread. Nothing here may be called with the terminal's lock held. Until a terminal is
/// attached, questions get an empty answer and orders do nothing.
class TerminalRenderOwner {
  public:
    /// What the terminal's own handler may touch while it parses: never the owner itself.
    class WatchdogUpdates {
      public:
        struct Update {
            bool active = false;
            std::uint64_t generation = 0;
        };
        /// Takes the place of an earlier one that nobody has read yet.
        void store(bool active, std::uint64_t generation) {
            waiting_.withLock([&](auto& waiting) { waiting = Update{active, generation}; });
        }
        std::optional<Update> take() {
            return waiting_.withLock([](auto& waiting) { return std::exchange(waiting, std::nullopt); });
        }

      private:
        Locked<std::optional<Update>> waiting_;
    };

    TerminalRenderOwner();
    ~TerminalRenderOwner();
    TerminalRenderOwner(const TerminalRenderOwner&) = delete;
    TerminalRenderOwner& operator=(const TerminalRenderOwner&) = delete;

    /// On the main thread. The terminal's own watchdog handler stores into this box.
    const std::shared_ptr<WatchdogUpdates>& watchdogUpdates() const { return watchdogUpdates_; }
    void attach(std::shared_ptr<Terminal> terminal, std::shared_ptr<SelectionService> selection,
                std::shared_ptr<SearchService> search);

    TerminalRenderMailbox mailbox;

    // Frames

    /// None when there is nothing to show or to do.
    std::optional<PreparedFrame> prepare(const FramePreparationRequest& request);
    /// Only brings the snapshot up to date, so that a caret can be placed. What changed is still told by the
    /// next frame.
    void updateSnapshot(const FrameViewState& viewState);
    /// Runs a painter under the render-state lock, without the terminal's. False without a snapshot.
    bool withSnapshot(const std::function<void(const TerminalSnapshot&)>& body);

    // The GPU renderer

    enum class RendererSurface : std::uint8_t {
        display, ///< is drawn when the display asks for it
        layer,   ///< is drawn at once, on whatever thread prepares the frame
    };
    /// Replaces the renderer, and waits for its frame on the GPU. False, and all stays, when that takes
    /// longer than five seconds.
    bool installRenderer(std::shared_ptr<GpuTerminalRenderer> renderer, RendererSurface surface);
    bool removeRenderer();
    bool hasRenderer();
    /// Draws what is prepared, under the render-state lock.
    void drawWithRenderer(GpuDrawableFrame* drawable = nullptr);

    /// Brings the snapshot up to date and hands it to the renderer, outside of frames. False when there is
    /// nothing to draw.
    bool prepareRendererSnapshot(const FrameViewState& viewState);
    bool hasPreparedRendererSnapshot();
    void discardRendererSnapshot();
    std::int64_t completedRenderCount();

    /// The body of a render loop: prepares the latest view state and draws it.
    std::optional<MainFrameEffects> renderFrameOnRenderThread();

    // Output

    /// Parses what a program wrote. True while the program holds its screen back; none without a terminal.
    /// `whenPaused` is called, without any lock, before a picture that may take long: what came before it can
    /// be shown.
    std::optional<bool> feed(Bytes bytes, const std::function<void()>& whenPaused = {});
    /// Input of the user is on its way: shell integration wants to know when a command line is submitted.
    void scanUserInput(Bytes bytes);

    // Questions and orders of hosts

    FrameTerminalSize terminalDimensions();
    /// Rows of the view from `start` up to, but without, `end`.
    std::vector<std::string> visibleRowsText(std::int64_t start, std::int64_t end);
    TerminalViewStateSnapshot terminalStateSnapshot();
    /// Of the last snapshot.
    std::optional<std::int64_t> visualColumn(std::int64_t absoluteRow, std::int64_t logicalColumn);
    /// The order in which a row is read as it stands in the terminal now, for keys and clicks. None when it
    /// is shown as it is stored; a view that never reorders text doesn't ask.
    std::shared_ptr<const BidiRowLayout> rowLayout(std::int64_t absoluteRow);

    enum class PromptDirection : std::uint8_t { previous, next };
    std::optional<std::int64_t> semanticPromptRow(PromptDirection direction);
    /// First and last row of what the command at a prompt printed.
    std::optional<FrameChangedRange> semanticCommandOutputRows(std::int64_t promptRow);

    enum class Notify : std::uint8_t { no, yes };
    void updateColorScheme(TerminalColorScheme scheme, Notify notify);
    void notifyColorScheme();
    void setAnsi256PaletteStrategy(Ansi256PaletteStrategy strategy);
    void setMaximumBidiParagraphRows(std::int64_t rows);
    void setVisibility(TerminalVisibility visibility);

  private:
    bool takeTurn(TerminalRenderSession& session, FeedingTurns& turns);

    struct State;
    std::shared_ptr<WatchdogUpdates> watchdogUpdates_;
    std::unique_ptr<State> state_;
};

} // namespace cobaltine
