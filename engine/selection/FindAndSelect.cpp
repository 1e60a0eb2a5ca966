#include "engine/selection/FindAndSelect.h"

#include "engine/terminal/Terminal.h"

#include <algorithm>

namespace cobaltine {

std::optional<SearchSelection> searchSelection(const Terminal& terminal, const SelectionService& selection) {
    if (!selection.isActive()) return std::nullopt;
    auto [start, end] = std::minmax({selection.start(), selection.end()});
    // A dragged end on the last column includes that cell.
    if (const auto columns = selection.selectedColumns(end.row, terminal.cols())) end.col = columns->end;
    return SearchSelection{start, end};
}

std::optional<SearchResult> findAndSelect(const Terminal& terminal, SearchService& search,
                                          SelectionService& selection, const SearchPattern& pattern,
                                          SearchService::Direction direction,
                                          std::optional<SearchHighlightOwner> highlights) {
    search.lastSelection = searchSelection(terminal, selection);
    const std::optional<SearchResult> found = search.find(pattern, direction, highlights);
    if (found) {
        const auto [start, end] = cellsOf(*found, terminal.cols());
        selection.selectExactly(start, end);
    } else {
        selection.selectNone();
    }
    return found;
}

} // namespace cobaltine
