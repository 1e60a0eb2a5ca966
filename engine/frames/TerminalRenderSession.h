#pragma once

#include "engine/frames/PreparedFrame.h"
#include "engine/frames/RepaintRows.h"
#include "engine/frames/SnapshotUpdate.h"
#include "engine/frames/TerminalRenderMailbox.h"

#include <memory>
#include <optional>

namespace cobaltine {

class SearchService;
class SelectionService;
class Terminal;

/// A terminal that is attached to a view, and the frames made of it.
///
/// Frames and the snapshot are used under the render-state lock of the view's owner only.
class TerminalRenderSession {
  public:
    TerminalRenderSession(std::shared_ptr<Terminal> terminal, std::shared_ptr<SelectionService> selection,
                          std::shared_ptr<SearchService> search)
        : terminal(std::move(terminal)), selection(std::move(selection)), search(std::move(search)) {}

    const std::shared_ptr<Terminal> terminal;
    const std::shared_ptr<SelectionService> selection;
    const std::shared_ptr<SearchService> search;

    /// None while the program holds its screen back.
    std::optional<PreparedFrame> prepare(const FramePreparationRequest& request,
                                         TerminalRenderMailbox& mailbox);
    /// The two halves of it: one under the terminal's lock, the other without.
    struct Report;
    std::optional<Report> copy(const FramePreparationRequest& request, TerminalRenderMailbox& mailbox);
    PreparedFrame finish(Report report, const FramePreparationRequest& request,
                         TerminalRenderMailbox& mailbox);

    void updateSnapshot(const FrameViewState& viewState);
    std::shared_ptr<const BidiRowLayout> rowLayout(std::int64_t row) {
        return update_.rowLayout(*terminal, row);
    }
    const TerminalSnapshot& snapshot() const { return *update_.snapshot(); }
    /// For a renderer, which may outlive the session.
    const std::shared_ptr<const TerminalSnapshot>& sharedSnapshot() const { return update_.snapshot(); }

  private:
    std::optional<FrameTerminalSize> resize(const FramePreparationRequest& request,
                                            TerminalRenderMailbox& mailbox);
    std::optional<platform::Rect> repaintRegion(const Report& report, const FrameViewState& viewState);
    std::vector<std::int64_t> blinkRows() const;

    SnapshotUpdate update_;
    RepaintRows repaintRows_;
};

/// What a frame takes from the terminal besides its picture.
struct TerminalRenderSession::Report {
    std::optional<RowRange> dirtyRows; ///< the last one may lie below the screen, which then counts whole
    MainFrameEffects effects;
};

} // namespace cobaltine
