#pragma once

#include "engine/frames/BidiRowLayout.h"
#include "engine/frames/SnapshotSource.h"
#include "platform/text/ReadingOrder.h"

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <vector>

namespace cobaltine {

/// The rows that one text is wrapped over.
struct BidiParagraphRows {
    RowRange rows;
    bool isTooLong = false; ///< longer than allowed, so that nobody looked for its ends
};
BidiParagraphRows findBidiParagraph(const SnapshotSource& source, std::int64_t row);

/// Puts the cells of paragraphs in the order in which people read them.
///
/// They are copied under the terminal's lock, and laid out without it. Its memory serves again for others.
class BidiParagraphs {
  public:
    void clear();
    /// Returns the number of the copy.
    std::size_t copy(const SnapshotSource& source, RowRange rows);

    /// Chooses the paragraph whose rows are laid out next. The arena knows the copied cells.
    void read(std::size_t paragraph, const CellArena& arena);
    /// None for a row that is shown as it is stored.
    std::shared_ptr<const BidiRowLayout> layout(std::int64_t row);

  private:
    struct Line {
        std::size_t firstCell = 0; ///< in the copy
        std::size_t endCell = 0;
        std::int64_t cols = 0; ///< that fit into the window
        std::size_t firstCharacter = 0;
        std::size_t endCharacter = 0;
    };
    struct Paragraph {
        RowRange rows;
        std::size_t firstLine = 0;
        BidiPresentationState state;
        bool holdsRightToLeft = false;
    };
    struct Character {
        PackedCell cell;
        std::int64_t column = 0;
        std::int64_t width = 1;
    };

    BidiDirection findDirection() const;
    std::shared_ptr<const BidiRowLayout> reversedLayout(const Line& line) const;
    std::int64_t usedColumns(const Line& line) const;
    std::u32string text(std::size_t character) const;
    std::vector<std::optional<std::u32string>> shapedText(const Line& line) const;

    std::vector<Paragraph> paragraphs_;
    std::vector<Line> lines_;
    std::vector<PackedCell> cells_;

    // Of the paragraph that is laid out
    Paragraph current_;
    const CellArena* arena_ = nullptr;
    std::vector<Character> characters_;
    std::u32string scalars_; ///< the first one of each character
    BidiDirection direction_ = BidiDirection::leftToRight;
    platform::ReadingOrder order_;
};

} // namespace cobaltine
