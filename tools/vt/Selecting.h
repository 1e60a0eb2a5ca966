#pragma once

#include "engine/selection/SearchService.h"
#include "engine/selection/SelectionService.h"

#include <QJsonValue>
#include <string_view>

namespace vt {

/// Selects by "word:ROW,COL", "row:ROW", or as a drag does by "text:ROW,COL-ROW,COL" and "block:...". Rows
/// are those of the screen.
void select(cobaltine::SelectionService& selection, std::string_view what);

/// Finds a text from the selection on, and selects it or nothing. The options are any of "back", "case",
/// "word" and "regex", with "-" between.
void find(cobaltine::SearchService& search, cobaltine::SelectionService& selection, std::string_view options,
          std::string_view text);

/// The selected text and its bounds; null without any.
QJsonValue selectionValue(const cobaltine::SelectionService& selection);

} // namespace vt
