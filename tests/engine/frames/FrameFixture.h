/*
 * Sets up a terminal with its selection, its search and a TerminalRenderOwner, so that tests can
 * go from bytes to a finished frame. Text goes in through feed(), frame() prepares what the
 * mailbox requests for the current view, and rows() reads the resulting snapshot. Tests that touch
 * the terminal directly do so in withTerminal(), which holds its lock.
 */
#pragma once

#include "engine/frames/TerminalRenderOwner.h"
#include "engine/selection/SearchService.h"
#include "engine/selection/SelectionService.h"
#include "engine/terminal/ViewTerminal.h"

#include <gtest/gtest.h>

#include <cmath>
#include <memory>
#include <optional>
#include <string>
#include <string_view>

namespace cobaltine {

/// A terminal as a view has it, without a window.
class FramedTerminal {
  public:
    explicit FramedTerminal(FrameTerminalSize size = {.cols = 10, .rows = 4}) {
        view.fitGrid(size.cols, size.rows, 1);
        // The callback holds the owner's shared update store rather than the owner. Attaching
        // comes last, because it needs all three objects.
        terminal = std::make_shared<ViewTerminal>(
            [](Terminal&) {},
            [updates = owner.watchdogUpdates()](bool active, std::uint64_t generation) {
                updates->store(active, generation);
            },
            nullptr, TerminalOptions{.cols = size.cols, .rows = size.rows, .scrollback = 20});
        selection = std::make_shared<SelectionService>(*terminal);
        search = std::make_shared<SearchService>(*terminal);
        owner.attach(terminal, selection, search);
    }

    std::optional<bool> feed(std::string_view text) {
        return owner.feed({reinterpret_cast<const std::uint8_t*>(text.data()), text.size()});
    }
    std::optional<PreparedFrame> frame() { return owner.prepare(*owner.mailbox.takeRequest(view)); }

    template <typename Body>
    decltype(auto) withTerminal(Body&& body) {
        return terminal->terminalLock.withLock([&]() -> decltype(auto) { return body(*terminal); });
    }

    /// What a painter reads from the snapshot: the rows of the view, blanks at the ends cut.
    std::vector<std::string> rows() {
        std::vector<std::string> rows;
        owner.withSnapshot([&](const TerminalSnapshot& snapshot) {
            for (const auto& row : snapshot.rows) rows.push_back(textOf(*row, snapshot.cols));
        });
        return rows;
    }
    /// The rows that a region touches: "1-2", or nothing.
    std::string touchedRows(const std::optional<platform::Rect>& region) const {
        if (!region) return "";
        // The y axis points up, while rows count from the top. With a frame 80 high and cells of
        // 20, a region from y 20 to 60 gives (80 - 60) / 20 = 1 and (80 - 20) / 20 - 1 = 2, so
        // "1-2".
        const auto row = [&](double y) {
            return std::lround((view.viewFrameHeight - y) / view.cellDimension.height);
        };
        return std::to_string(row(region->maxY())) + "-" + std::to_string(row(region->y) - 1);
    }

    static std::string textOf(const TerminalSnapshot::Row& row, std::int64_t cols) {
        std::string text;
        for (std::int64_t column = 0; column < cols; ++column)
            if (!row.line[column].isSpacerTail()) text += cellText(row.text(column));
        // For a row of blanks the search gives npos, and npos + 1 is 0, so the whole text goes.
        text.erase(text.find_last_not_of(' ') + 1);
        return text;
    }

    TerminalRenderOwner owner;
    std::shared_ptr<Terminal> terminal;
    std::shared_ptr<SelectionService> selection;
    std::shared_ptr<SearchService> search;
    FrameViewState view;
};

} // namespace cobaltine
