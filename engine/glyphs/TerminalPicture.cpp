/*
 * Keeps a terminal's text as pixels and lays coloured or painted layers over it, such as the caret
 * and composed text. Text comes either from paint, which redraws the rows of a region, or from
 * show, which takes over a finished bitmap; drawnText, if set, hides the picture's own text.
 * Methods that change something return the pixels to be composed anew, or an empty rectangle if
 * nothing looks different. compose then copies the text and adds the layers in the order of their
 * array. Places of layers are in points counted from the bottom, pixels from the top.
 */
#include "engine/glyphs/TerminalPicture.h"

#include "engine/glyphs/CaretPainter.h"
#include "engine/glyphs/ComposedTextPainter.h"
#include "engine/glyphs/FramePainter.h"
#include "platform/PixelGrid.h"
#include "platform/canvas/Canvas.h"
#include "platform/canvas/PixelPainter.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <utility>

namespace cobaltine {

namespace {

using platform::Bitmap;
using platform::nearestPixel;
using platform::pixelAbove;
using platform::pixelBelow;
using platform::PixelRect;

// Layer values serve as indices into an array of this size, so they must stay below it.
constexpr std::size_t layerCount = 6;

/// Most frames leave the caret as it is, and composed text.
bool looksLike(const std::optional<TerminalPicture::LayerContent>& shown,
               const TerminalPicture::LayerContent& content) {
    using Pixels = std::shared_ptr<const Bitmap>;
    // Pixels are compared rather than pointers, because a newly painted bitmap may hold the same
    // picture. A layer filled with a colour counts as different.
    if (!shown || shown->place != content.place || shown->opacity != content.opacity) return false;
    const auto* const before = std::get_if<Pixels>(&shown->fill);
    const auto* const now = std::get_if<Pixels>(&content.fill);
    return before && now && std::ranges::equal((*before)->pixels(), (*now)->pixels());
}

/// Takes over every pixel that isn't wholly transparent.
void cover(Bitmap& target, const Bitmap& picture, int left, int top, const PixelRect& clip) {
    const PixelRect area = PixelRect{left, top, picture.width(), picture.height()}.intersected(clip);
    for (int y = area.y; y < area.maxY(); ++y) {
        // Shifted by left so that a column of the target can be used as index: with left at 10,
        // from[10] is the first pixel of the picture.
        const std::uint32_t* const from = picture.row(y - top) - left;
        for (int x = area.x; x < area.maxX(); ++x)
            if (from[x] != 0) target.row(y)[x] = from[x];
    }
}

} // namespace

struct TerminalPicture::Content {
    int width = 0;
    int height = 0;
    double scale = 1;
    Bitmap text{0, 0}; ///< as large as the picture, or nothing while the GPU draws
    std::shared_ptr<const Bitmap> drawnText;
    platform::Ink ground; ///< where the drawn text ends
    FramePainter painter;
    std::array<std::optional<LayerContent>, layerCount> layers;
    ComposedTextPainter composedText;
    PixelRect composedTextStart;

    PixelRect whole() const { return {0, 0, width, height}; }
    void setSize(platform::Size view, double newScale) {
        scale = newScale;
        width = int(pixelAbove(view.width * scale));
        height = int(pixelAbove(view.height * scale));
    }
    void composeText(const PixelRect& area, Bitmap& target) const;

    std::optional<LayerContent>& layer(Layer layer) { return layers[std::size_t(layer)]; }

    // Turns points into pixels and flips them: with a height of 100 pixels and a scale of 2, y 10
    // and height 20 give rows 40 to 80. A bitmap keeps its own size, since it is drawn without
    // scaling. A missing layer gives an empty rectangle.
    PixelRect placeOf(const std::optional<LayerContent>& content) const {
        if (!content) return {};
        const platform::Rect& place = content->place;
        const int left = int(nearestPixel(place.x * scale));
        const int top = height - int(nearestPixel(place.maxY() * scale));
        if (const auto* const picture = std::get_if<std::shared_ptr<const Bitmap>>(&content->fill))
            return PixelRect{left, top, (*picture)->width(), (*picture)->height()}.intersected(whole());
        return PixelRect{left, top, int(nearestPixel(place.maxX() * scale)) - left,
                         height - int(nearestPixel(place.y * scale)) - top}
            .intersected(whole());
    }

    platform::Rect inPoints(const PixelRect& place) const {
        return {.x = place.x / scale,
                .y = (height - place.maxY()) / scale,
                .width = place.width / scale,
                .height = place.height / scale};
    }

    /// The rows of a region and what its letters may have covered of the rows around it.
    PixelRect areaOf(const platform::Rect& region, const SnapshotRenderContext& context) const {
        const int row = CellPixels(context).height;
        const auto pixelsBelowTop = [&](double y, double (*round)(double)) {
            // Clamped before the conversion, as a region far outside the view might not fit into
            // an int.
            return int(std::clamp(round((context.viewBounds.height - y) * scale), 0.0, double(height)));
        };
        // Widens to whole rows and half a row on either side. With rows of 20 pixels, 25 to 30
        // becomes 20 to 40 and then 10 to 50.
        const int first = pixelsBelowTop(region.maxY(), pixelBelow) / row * row - row / 2;
        const int last = (pixelsBelowTop(region.y, pixelAbove) + row - 1) / row * row + row / 2;
        return PixelRect{0, first, width, last - first}.intersected(whole());
    }
};

TerminalPicture::TerminalPicture() : content_(std::make_unique<Content>()) {}
// Stands below the definition of Content, which must be complete where it is destroyed.
TerminalPicture::~TerminalPicture() = default;

int TerminalPicture::width() const {
    return content_->width;
}
int TerminalPicture::height() const {
    return content_->height;
}

PixelRect TerminalPicture::paint(const TerminalSnapshot& snapshot,
                                 const std::optional<platform::Rect>& region) {
    if (!snapshot.renderContext) return {};
    const SnapshotRenderContext& context = *snapshot.renderContext;
    Content& content = *content_;
    // Read before setSize overwrites it. A new scale calls for new text even if the size in pixels
    // stays the same.
    const double scaleBefore = content.scale;
    content.setSize({context.viewBounds.width, context.viewBounds.height}, context.imageScale);
    const bool isNew = content.width != content.text.width() || content.height != content.text.height() ||
                       content.scale != scaleBefore;
    // Without a region there is nothing to redraw, unless the bitmap is new or was given away to
    // leaveTextToGpu.
    if (!isNew && !region) return {};
    if (isNew) {
        content.text = Bitmap(content.width, content.height);
        content.drawnText.reset();
    }
    const PixelRect area = isNew ? content.whole() : content.areaOf(*region, context);
    if (!area.isEmpty()) content.painter.paint(snapshot, area, content.text);
    return area;
}

void TerminalPicture::leaveTextToGpu() {
    // Returns early so that a second call doesn't replace the kept text with an empty bitmap.
    if (content_->text.width() == 0) return;
    content_->drawnText = std::make_shared<const Bitmap>(std::exchange(content_->text, Bitmap(0, 0)));
}

PixelRect TerminalPicture::show(const DrawnText& drawn) {
    Content& content = *content_;
    // Comes before the size changes and keeps the last painted text on view in case drawn brings
    // none.
    leaveTextToGpu();
    content.setSize(drawn.view, drawn.scale);
    content.ground = platform::Ink(drawn.ground, platform::Blend::replace);
    if (drawn.text) content.drawnText = drawn.text;
    if (drawn.text && drawn.isFitted) {
        const auto fitted = std::make_shared<Bitmap>(content.width, content.height);
        platform::Canvas(*fitted).draw(*drawn.text,
                                       {.width = double(content.width), .height = double(content.height)});
        content.drawnText = fitted;
    }
    setLayer(Layer::caret, std::nullopt);
    return content.whole();
}

PixelRect TerminalPicture::setLayer(Layer layer, std::optional<LayerContent> content) {
    std::optional<LayerContent>& shown = content_->layer(layer);
    // Measured before the content is replaced, so that the layer also vanishes from where it was.
    const PixelRect before = content_->placeOf(shown);
    shown = std::move(content);
    return before.united(content_->placeOf(shown));
}

PixelRect TerminalPicture::setLayerOpacity(Layer layer, double opacity) {
    std::optional<LayerContent>& shown = content_->layer(layer);
    if (!shown || shown->opacity == opacity) return {};
    shown->opacity = opacity;
    return content_->placeOf(shown);
}

PixelRect TerminalPicture::paintCaret(const TerminalSnapshot& snapshot, const std::optional<Caret>& caret) {
    // The namespace is spelled out because the member of the same name hides the function.
    const auto painted = caret ? cobaltine::paintCaret(snapshot, *caret, content_->painter) : std::nullopt;
    if (!painted) return setLayer(Layer::caret, std::nullopt);
    LayerContent content{
        .place = content_->inPoints(painted->place), .fill = painted->picture, .opacity = caret->opacity};
    if (looksLike(content_->layer(Layer::caret), content)) return {};
    return setLayer(Layer::caret, std::move(content));
}

PixelRect TerminalPicture::paintComposedText(const TerminalSnapshot& snapshot, const ComposedText& text) {
    Content& own = *content_;
    auto painted = text.isEmpty() ? std::nullopt : own.composedText.paint(snapshot, text, width());
    // Set ahead of the early returns, so it is up to date even when the picture looks as before.
    own.composedTextStart = painted ? painted->firstCells : PixelRect{};
    if (!painted) return setLayer(Layer::composedText, std::nullopt);
    LayerContent content{
        .place = own.inPoints(painted->place), .fill = std::move(painted->picture), .covers = true};
    if (looksLike(own.layer(Layer::composedText), content)) return {};
    return setLayer(Layer::composedText, std::move(content));
}

PixelRect TerminalPicture::composedTextStart() const {
    return content_->composedTextStart;
}

void TerminalPicture::compose(const PixelRect& area, Bitmap& target) const {
    const Content& content = *content_;
    // Limited to picture and target alike, whose upper left corners coincide. composeText relies
    // on this when it copies rows.
    const PixelRect shown =
        area.intersected(content.whole()).intersected({0, 0, target.width(), target.height()});
    content.composeText(shown, target);

    platform::PixelPainter painter(target);
    painter.setClip(shown);
    for (const auto& layer : content.layers) {
        const PixelRect place = content.placeOf(layer);
        // Also skips missing layers, which makes the reads through layer below valid.
        if (place.isEmpty()) continue;
        const double opacity = std::clamp(layer->opacity, 0.0, 1.0);
        if (const auto* const color = std::get_if<platform::Color>(&layer->fill)) {
            platform::Color shade = *color;
            shade.alpha *= opacity;
            painter.fill(place, platform::Ink(shade));
        } else {
            const auto& picture = *std::get<std::shared_ptr<const Bitmap>>(layer->fill);
            // Worked out again because place is already cut to the picture: a layer that hangs
            // over the left edge needs its real, negative corner.
            const int left = int(nearestPixel(layer->place.x * content.scale));
            const int top = content.height - int(nearestPixel(layer->place.maxY() * content.scale));
            // A layer that covers replaces pixels and ignores opacity. Others are blended, where
            // an opacity of 0.5 becomes 128 of 255.
            if (layer->covers)
                cover(target, picture, left, top, painter.clip());
            else
                painter.draw(picture, left, top, std::uint8_t(std::lround(opacity * 255)));
        }
    }
}

void TerminalPicture::Content::composeText(const PixelRect& area, Bitmap& target) const {
    const Bitmap& source = drawnText ? *drawnText : text;
    const PixelRect covered = area.intersected({0, 0, source.width(), source.height()});
    // After a resize the drawn text may be smaller than the picture. The whole area gets the
    // ground first, and the copy below then overwrites what the text reaches.
    if (covered != area) {
        platform::PixelPainter filling(target);
        filling.fill(area, ground);
    }
    for (int y = covered.y; y < covered.maxY(); ++y)
        std::copy_n(source.row(y) + covered.x, covered.width, target.row(y) + covered.x);
}

void TerminalPicture::discard() {
    // Layers stay, but without a size their places are empty. The next paint at a real size finds
    // the bitmap too small and draws everything.
    content_->width = content_->height = 0;
    content_->text = Bitmap(0, 0);
    content_->drawnText.reset();
}

} // namespace cobaltine
