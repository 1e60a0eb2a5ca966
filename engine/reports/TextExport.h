#pragma once

#include "engine/model/Line.h"
#include "engine/model/Position.h"
#include "engine/reports/TerminalContentSnapshot.h"

#include <string>
#include <string_view>
#include <vector>

namespace cobaltine {

// The text of a terminal, for callers that hold its lock. Rows count from the oldest line kept. A line has
// the spaces that were written, also at its end, and spaces for what was skipped between characters.

/// Every line of a buffer, oldest first, each with a line feed. Lines with characters that the encoding lacks
/// are left out.
std::string getBufferAsData(Terminal& terminal, BufferKind kind, std::string_view encoding = "UTF-8");

/// What stands from one position up to, not including, another. The two may come in any order.
std::string getText(const Terminal& terminal, Position start, Position end);

/// The same as lines of fragments that know where they stood. Wrapped rows make one line, and empty rows at
/// the end are left out.
std::vector<Line> getSelectedLines(const Buffer& buffer, Position start, Position end);

} // namespace cobaltine
