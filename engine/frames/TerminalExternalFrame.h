#pragma once

#include "engine/frames/TerminalRowStore.h"
#include "engine/graphics/KittyGraphicsRenderSnapshot.h"
#include "engine/model/Color.h"
#include "engine/model/Position.h"
#include "engine/terminal/CursorStyle.h"
#include "platform/canvas/Bitmap.h"

#include <cstdint>
#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <span>
#include <vector>

namespace cobaltine {

struct TerminalExternalSelection {
    Position start;
    Position end;

    bool operator==(const TerminalExternalSelection&) const = default;
};

struct TerminalExternalLinkRange {
    std::int64_t line = 0;
    ColumnRange range;

    bool operator==(const TerminalExternalLinkRange&) const = default;
};

/// A picture, or a band of one, that covers cells from its line on.
struct TerminalExternalImage {
    std::shared_ptr<const platform::Bitmap> image;
    std::int64_t column = 0;
    double width = 0; ///< in cells, which it seldom fills
    double height = 0;
    double left = 0;         ///< from the column's edge, in cells
    double top = 0;          ///< from the line's upper edge
    double sourceY = 0;      ///< the band's first row of pixels
    double sourceHeight = 0; ///< 0: all that follow
};

/// What a host that runs a terminal of its own wants to show. Lines are counted as the host counts them.
struct TerminalExternalFrame {
    std::int64_t columns = 0;
    std::int64_t rows = 0;
    std::int64_t topLine = 0; ///< shown in the first row
    std::int64_t cursorLine = 0;
    std::int64_t cursorColumn = 0;
    bool cursorVisible = true;
    CursorStyle cursorStyle = CursorStyle::blinkBlock;
    bool isAlternateBuffer = false;
    std::vector<Color> palette = makePalette();
    std::optional<TerminalExternalSelection> selection;
    std::int64_t maximumBidiParagraphRows = 500;
    /// By the line at which they begin, which may lie above the frame.
    std::map<std::int64_t, std::vector<TerminalExternalImage>> images;
    std::optional<KittyGraphicsRenderSnapshot> kitty;

    /// All 256 colours. Any other number than 16 base colours stands for those of a new terminal.
    static std::vector<Color> makePalette(std::span<const Color> ansiColors = {},
                                          Ansi256PaletteStrategy strategy = Ansi256PaletteStrategy::base16Lab,
                                          const std::optional<Color>& foreground = {},
                                          const std::optional<Color>& background = {});
};

/// A host's line of that number; none where it has none.
using TerminalExternalLines = std::function<const BufferLine*(std::int64_t line)>;

/// A host's terminal, as a `TerminalRenderView` asks for it.
class TerminalExternalFrameSource {
  public:
    virtual ~TerminalExternalFrameSource() = default;

    using Taker = std::function<void(const TerminalExternalFrame&, const TerminalRowStore&,
                                     const TerminalExternalLines&)>;
    /// Calls `take` before it returns, with the frame to show and the store of its lines; not at all while
    /// the picture shall stay as it is. On the main thread.
    virtual void withCurrentFrame(const Taker& take) = 0;
};

} // namespace cobaltine
