#pragma once

#include "engine/model/BufferLine.h"
#include "engine/model/Position.h"

#include <cstdint>
#include <optional>

namespace cobaltine {

/// Two cell edges in the order in which the user chose them, as plain values.
struct SelectedSpan {
    Position start;
    Position end;
    bool isBlock = false;
    bool isEndExact = false; ///< the later end is an edge also on the last column
};

/// The columns of a row that belong to a selection: those that Copy takes, and those that light up.
std::optional<ColumnRange> selectedColumns(const SelectedSpan& selection, std::int64_t row,
                                           std::int64_t lineLength);

} // namespace cobaltine
