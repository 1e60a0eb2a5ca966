#pragma once

#include "engine/selection/SearchService.h"
#include "engine/selection/SelectionService.h"

#include <optional>

namespace cobaltine {

/// The selected text, from its first cell to its last one; none when the selection is not active.
std::optional<SearchSelection> searchSelection(const Terminal& terminal, const SelectionService& selection);

/// Searches on from the selection and selects the match, or nothing when there is none. The caller holds the
/// lock of the terminal, which both services belong to.
std::optional<SearchResult> findAndSelect(const Terminal& terminal, SearchService& search,
                                          SelectionService& selection, const SearchPattern& pattern,
                                          SearchService::Direction direction,
                                          std::optional<SearchHighlightOwner> highlights = {});

} // namespace cobaltine
