#pragma once

#include "engine/frames/TerminalBidi.h"

#include <optional>
#include <span>
#include <vector>

namespace cobaltine {

/// Cells are drawn one by one, so a font can't join Arabic letters. This gives each letter of a paragraph, in
/// logical order, the form that joins its neighbours; none where a cell is drawn as it is. LAM and ALEF
/// become one sign in the first cell and leave the second one blank.
std::vector<std::optional<std::u32string>> shapeArabicCells(std::span<const TerminalBidi::Cell> cells);

} // namespace cobaltine
