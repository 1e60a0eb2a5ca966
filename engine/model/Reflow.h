#pragma once

#include "engine/model/BufferLine.h"
#include "engine/model/BufferOwner.h"
#include "engine/model/SemanticPrompts.h"

#include <array>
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
    std::int64_t cursorRow = 0;
    /// Lines wanted above the cursor's text; older ones would only fall out again.
    std::int64_t historyLimit = 0;
    std::array<std::int64_t, 3> otherRows = {}; ///< rows to follow to where their text goes
    std::optional<SemanticPrompts::StartMark> promptStart = {};
};

struct ReflowResult {
    std::vector<std::unique_ptr<BufferLine>> lines;
    std::vector<RowMove> moves;
    std::int64_t cursorRow = 0;
    std::array<std::int64_t, 3> otherRows = {};
    const BufferLine* promptStart = nullptr; ///< the line that got this mark, if it moved
};

/// Lays wrapped text out for another width.
///
/// The text of the cursor keeps its lines, and is cut where they get too short: the program that is writing
/// there draws it anew.
ReflowResult reflow(ReflowRequest request);

} // namespace cobaltine
