#pragma once

#include <cstdint>
#include <optional>
#include <span>

namespace cobaltine {

class Buffer;

/// What became of rows that were next to each other in a buffer's ring.
struct RowMove {
    std::int64_t first = 0;
    std::int64_t last = 0;               ///< included
    std::optional<std::int64_t> movedBy; ///< down by so many rows; none when the rows are gone

    bool operator==(const RowMove&) const = default;
};

/// Hears from a buffer what its terminal must follow: whatever stands on a row by its number moves with it.
class BufferOwner {
  public:
    /// After lines were discarded or laid out anew, in the order of the old rows; rows not named stayed.
    /// Where wrapped text was laid out anew, each run of lines has an entry of its own, and the move is that
    /// of its first line. Scrolling is the terminal's own doing and is not told.
    virtual void rowsMoved(const Buffer& buffer, std::span<const RowMove> moves) = 0;

  protected:
    ~BufferOwner() = default;
};

} // namespace cobaltine
