/*
 * Joins the search to the selection in both directions. findAndSelect first hands the current
 * selection to the search, then runs it and selects the cells of what was found.
 */
#include "engine/selection/FindAndSelect.h"

#include "engine/terminal/Terminal.h"

#include <algorithm>

namespace cobaltine {

std::optional<SearchSelection> searchSelection(const SelectionService& selection) {
    if (!selection.isActive()) return std::nullopt;
    // The selection's end may come before its start, so the two are put in order first. With a
    // braced list minmax returns copies, so the names don't refer to temporaries that are gone.
    auto [start, end] = std::minmax({selection.start(), selection.end()});
    // A dragged end on the last column includes that cell.
    if (const auto columns = selection.selectedColumns(end.row, selection.terminal().cols()))
        end.col = columns->end;
    return SearchSelection{start, end};
}

std::optional<SearchResult> findAndSelect(SearchService& search, SelectionService& selection,
                                          const SearchPattern& pattern, SearchService::Direction direction,
                                          std::optional<SearchHighlightOwner> highlights) {
    search.lastSelection = searchSelection(selection);
    const std::optional<SearchResult> found = search.find(pattern, direction, highlights);
    if (found) {
        const auto [start, end] = cellsOf(*found, selection.terminal().cols());
        selection.selectExactly(start, end);
    } else {
        // A search without a result leaves nothing selected, not the earlier match.
        selection.selectNone();
    }
    return found;
}

} // namespace cobaltine
