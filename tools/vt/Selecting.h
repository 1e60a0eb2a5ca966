#pragma once

#include "engine/selection/SelectionService.h"

#include <QJsonValue>
#include <string_view>

namespace vt {

/// Selects by "word:ROW,COL", "row:ROW", or as a drag does by "text:ROW,COL-ROW,COL" and "block:...". Rows
/// are those of the screen.
void select(cobaltine::SelectionService& selection, std::string_view what);

/// The selected text and its bounds; null without any.
QJsonValue selectionValue(const cobaltine::SelectionService& selection);

} // namespace vt
