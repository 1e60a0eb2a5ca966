#pragma once

#include "engine/frames/TerminalSnapshot.h"
#include "engine/glyphs/ComposedText.h"
#include "engine/glyphs/FramePainter.h"

#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <vector>

namespace cobaltine {

class Terminal;

struct PaintedComposedText {
    platform::PixelRect place;
    /// Transparent where the text leaves the screen as it is.
    std::shared_ptr<const platform::Bitmap> picture;
    platform::PixelRect firstCells; ///< those in its first row
};

/// Draws composed text as the screen would show it if it were printed at the cursor.
///
/// A terminal of its own prints it, so it wraps, and scrolls when it runs out of the last row, as all text
/// does; only the rows of the real screen stay where they are.
class ComposedTextPainter {
  public:
    ComposedTextPainter();
    ~ComposedTextPainter();

    /// None while the cursor is out of view.
    std::optional<PaintedComposedText> paint(const TerminalSnapshot& snapshot, const ComposedText& text,
                                             int width);

    struct PrintedRow {
        std::int64_t row = 0; ///< of the view
        ColumnRange columns;
        bool isWrapped = false; ///< goes on with the row above
    };

  private:
    std::vector<PrintedRow> print(const TerminalSnapshot& snapshot, const ComposedText& text);
    void insert(std::vector<PrintedRow>& printed, std::int64_t firstRow,
                std::span<std::unique_ptr<TerminalSnapshot::Row>> rows);
    void insert(PrintedRow& printed, BufferLine& line);
    platform::Bitmap picture(const TerminalSnapshot& part, int width);

    std::shared_ptr<Terminal> printer_;
    FramePainter painter_;
};

} // namespace cobaltine
