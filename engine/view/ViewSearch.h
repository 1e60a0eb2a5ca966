#pragma once

#include "engine/interaction/FindCommands.h"
#include "engine/view/TerminalView.h"

namespace cobaltine {

/// Finds text in a view.
class ViewSearch final : SearchHost {
  public:
    explicit ViewSearch(TerminalView::Parts& parts);

    TerminalSearch text{*this};
    FindCommands commands;

  private:
    Terminal& terminal() override;
    SelectionService& selection() override;
    SearchService& search() override;
    void scrollTo(std::int64_t row) override;
    bool isCovered(std::int64_t screenRow, ColumnRange columns) const override;
    void requestFrame() override;

    TerminalView::Parts& parts_;
};

} // namespace cobaltine
