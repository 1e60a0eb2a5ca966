#pragma once

#include "engine/model/Buffer.h"

#include <cstdint>
#include <optional>
#include <vector>

namespace cobaltine {

/// Knows which lines stood on the screen at the last look, and so which rows changed since, however it came.
class LineChangeTracker {
  public:
    void capture(Buffer& buffer, std::int64_t rows);

    /// Rows of the screen from the first changed one to the last.
    std::optional<RowRange> changedRows(Buffer& buffer, std::int64_t rows) const;
    /// Rows of the ring; a line that only moved on the screen has not changed.
    std::optional<RowRange> scrollInvariantChangedRows(Buffer& buffer, std::int64_t rows) const;

  private:
    struct Row {
        BufferLine::RenderIdentity identity = 0; ///< 0 where there was no line
        std::uint64_t generation = 0;
        bool operator==(const Row&) const = default;
    };
    static Row lineAt(Buffer& buffer, std::int64_t ringRow);
    std::optional<RowRange> changes(Buffer& buffer, std::int64_t rows, std::int64_t capturedBase) const;

    std::vector<Row> rows_;
    std::int64_t yBase_ = 0;
};

} // namespace cobaltine
