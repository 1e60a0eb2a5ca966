#pragma once

#include "engine/selection/SearchService.h"
#include "engine/selection/SelectionService.h"

#include <optional>

namespace cobaltine {

/// The selected text, from its first cell to its last one; none when the selection is not active.
std::optional<SearchSelection> searchSelection(const SelectionService& selection);

/// Searches on from the selection and selects the match, or nothing when there is none. Both services belong
/// to one terminal, whose lock the caller holds.
std::optional<SearchResult> findAndSelect(SearchService& search, SelectionService& selection,
                                          const SearchPattern& pattern, SearchService::Direction direction,
                                          std::optional<SearchHighlightOwner> highlights = {});

} // namespace cobaltine
