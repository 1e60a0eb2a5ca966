#pragma once

#include "engine/frames/TerminalRenderOwner.h"
#include "engine/selection/SearchService.h"
#include "engine/selection/SelectionService.h"
#include "engine/terminal/ViewTerminal.h"
#include "tools/vt/Listening.h"

#include <memory>
#include <string_view>

namespace vt {

/// Reads "true" or "false".
bool parseBool(std::string_view text);

/// A terminal as a view has it, white on black, that performs steps.
class ViewStage {
  public:
    ViewStage(const cobaltine::TerminalOptions& options, cobaltine::FrameViewState view);

    void perform(std::string_view step);
    void feed(std::string_view text);
    /// Puts another letter into the middle of the screen, behind the program's back.
    void changeLetter();
    /// The view's settings, in the colours that the program chose.
    cobaltine::FrameViewState capture();
    cobaltine::Terminal& terminal() const { return *terminal_; }
    const cobaltine::SelectionService& selection() const { return *selection_; }

    cobaltine::TerminalRenderOwner owner;
    cobaltine::FrameViewState view;

  private:
    void scrollBack(std::int64_t rows);
    void setView(std::string_view setting);
    void highlight(std::string_view term);

    Listening<cobaltine::TerminalDelegate> program_;
    std::shared_ptr<cobaltine::Terminal> terminal_;
    std::shared_ptr<cobaltine::SelectionService> selection_;
    std::shared_ptr<cobaltine::SearchService> search_;
    std::size_t piece_ = std::string_view::npos;
};

} // namespace vt
