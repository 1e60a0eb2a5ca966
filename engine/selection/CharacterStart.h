#pragma once

#include "engine/model/BufferLine.h"

namespace cobaltine {

/// Where the character begins that covers a cell: the second half of a wide one counts as the first.
inline std::int64_t characterStart(const BufferLine& line, std::int64_t column) {
    return column > 0 && column < line.count() && line[column].isSpacerTail() ? column - 1 : column;
}

} // namespace cobaltine
