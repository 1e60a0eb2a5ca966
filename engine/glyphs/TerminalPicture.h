#pragma once

#include "engine/frames/TerminalSnapshot.h"
#include "engine/glyphs/ComposedText.h"
#include "engine/terminal/CursorStyle.h"
#include "platform/Color.h"
#include "platform/Geometry.h"
#include "platform/PixelRect.h"
#include "platform/canvas/Bitmap.h"

#include <cstdint>
#include <memory>
#include <optional>
#include <variant>

namespace cobaltine {

/// What a view shows: the text of a terminal as pixels, and layers over it.
///
/// Its place in a window is the view's upper left corner; it ends at the first whole device pixel that covers
/// the view. Rectangles in points have their origin at the picture's bottom left, y growing upwards.
class TerminalPicture {
  public:
    TerminalPicture();
    ~TerminalPicture();
    TerminalPicture(const TerminalPicture&) = delete;
    TerminalPicture& operator=(const TerminalPicture&) = delete;

    int width() const; ///< in device pixels; 0 before the first painting
    int height() const;

    /// Paints what a frame changed, and everything when the view has a new size or scale: so it is called for
    /// frames without a region, too. Runs inside `TerminalRenderOwner::withSnapshot`. Returns what changed,
    /// which may be more than the region.
    platform::PixelRect paint(const TerminalSnapshot& snapshot, const std::optional<platform::Rect>& region);

    /// From now on the GPU draws the text. What was painted stays until its first frame, and the next
    /// painting paints everything.
    void leaveTextToGpu();
    /// Text that the GPU drew.
    struct DrawnText {
        std::shared_ptr<const platform::Bitmap> text; ///< none before the first frame: the former text stays
        platform::Size view;                          ///< in points
        double scale = 1;
        platform::Color ground;
        bool isFitted = false; ///< it was drawn at another scale
    };
    /// Shows it in place of the picture's own text, and without a caret's layer, until the next painting,
    /// which then paints everything. While it has another size than the view, it stands at the upper left.
    platform::PixelRect show(const DrawnText& drawn);

    /// Layers in the order in which they lie, from below.
    enum class Layer : std::uint8_t { caret, scrollKnob, progressBar, composedText, linkPreview, bell };
    struct LayerContent {
        platform::Rect place; ///< in points
        /// Pixels that begin at the place's upper left corner, or one plain colour.
        std::variant<platform::Color, std::shared_ptr<const platform::Bitmap>> fill;
        double opacity = 1;
        /// Pixels that aren't wholly transparent take the place of what lies below, also in a translucent
        /// view.
        bool covers = false;
    };
    /// None takes the layer away. Returns what has to be shown anew; the text below isn't painted again.
    platform::PixelRect setLayer(Layer layer, std::optional<LayerContent> content);
    platform::PixelRect setLayerOpacity(Layer layer, double opacity);

    struct Caret {
        CursorStyle style = CursorStyle::blinkBlock;
        bool hasFocus = true; ///< without it the caret is an outline
        double opacity = 1;
    };
    /// Draws the caret's layer at the snapshot's cursor, with the character under it; none hides it. Runs
    /// inside `TerminalRenderOwner::withSnapshot`, too.
    platform::PixelRect paintCaret(const TerminalSnapshot& snapshot, const std::optional<Caret>& caret);

    /// Draws the layer of composed text at the snapshot's cursor, as if it were printed there; an empty text
    /// takes it away. Runs inside `TerminalRenderOwner::withSnapshot`, too.
    platform::PixelRect paintComposedText(const TerminalSnapshot& snapshot, const ComposedText& text);
    /// Where its first row stands; nothing while none is shown.
    platform::PixelRect composedTextStart() const;

    /// Lays text and layers into a bitmap of the picture's size, inside the area only.
    void compose(const platform::PixelRect& area, platform::Bitmap& target) const;

    /// Frees the pixels, for a view that isn't seen. The next painting paints everything.
    void discard();

  private:
    struct Content;
    std::unique_ptr<Content> content_;
};

} // namespace cobaltine
