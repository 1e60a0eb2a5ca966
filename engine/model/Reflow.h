#pragma once

#include "engine/model/BufferLine.h"
#include "engine/model/BufferOwner.h"
#include "engine/model/Position.h"
#include "engine/model/SemanticPrompts.h"

#include <cstdint>
#include <memory>
#include <optional>
#include <vector>

namespace cobaltine {

/// The lines of a buffer, the oldest first, that change their width.
struct ReflowRequest {
    std::vector<std::unique_ptr<BufferLine>> lines;
    std::int64_t oldCols = 0;
    std::int64_t newCols = 0;
    /// Lines wanted above the cursor's text; older ones would only fall out again.
    std::int64_t historyLimit = 0;
    /// To follow to where their text goes, the cursor's first. A column may lie behind the text.
    std::vector<Position> positions;
    std::optional<SemanticPrompts::StartMark> promptStart = {};
};

struct ReflowResult {
    std::vector<std::unique_ptr<BufferLine>> lines;
    std::vector<RowMove> moves;
    std::vector<Position> positions;
    const BufferLine* promptStart = nullptr; ///< the line that got this mark, if it moved
};

/// Lays wrapped text out for another width.
ReflowResult reflow(ReflowRequest request);

} // namespace cobaltine
