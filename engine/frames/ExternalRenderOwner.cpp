/*
 * Turns a host's frame into a snapshot for painters and tells which rows differ from the one
 * before. prepare gathers the lines on view and the neighbours that their wrapped paragraphs reach
 * into, hangs bands of images on the rows and copies it all into the update. Kitty images are
 * handed over between the update's copy and its finish. After that, the rows' revisions are
 * compared with those kept from the previous call, so damage is relative to the last prepared
 * frame, or covers everything if that was forgotten.
 */
#include "engine/frames/ExternalRenderOwner.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace cobaltine {

namespace {

SnapshotStyle styleOf(const TerminalExternalFrame& frame, const FrameViewState& viewState) {
    SnapshotStyle style{.selection = {},
                        .linkHighlightRange = viewState.linkHighlightRange,
                        .linkHighlightMode = viewState.linkHighlightMode,
                        .commandActive = viewState.commandActive,
                        .textBlinkVisible = viewState.textBlinkVisible};
    if (frame.selection) {
        style.selection.active = true;
        style.selection.start = frame.selection->start;
        style.selection.end = frame.selection->end;
    }
    return style;
}

std::optional<SnapshotSource::Cursor> cursorOf(const TerminalExternalFrame& frame) {
    const std::int64_t row = frame.cursorLine - frame.topLine;
    if (row < 0 || row >= frame.rows) return std::nullopt;
    return SnapshotSource::Cursor{
        .row = frame.cursorLine, .column = frame.cursorColumn, .hidden = !frame.cursorVisible};
}

bool hasAllPixels(const KittyGraphicsRenderImage& image) {
    // Dividing the size avoids a product of width and height that could overflow. An image of 10
    // by 5 needs 200 elements; 199 / 4 / 5 is 9, less than its width, so it is refused.
    return image.width > 0 && image.height > 0 && image.rgba &&
           image.width <= std::ssize(*image.rgba) / 4 / image.height;
}

bool isInside(const KittyGraphicsPixelRect& part, const KittyGraphicsRenderImage& image) {
    // Subtracting keeps x + width from overflowing. In an image 100 wide, a part that starts at 90
    // may be 10 wide, but not 11.
    return part.x >= 0 && part.y >= 0 && part.width > 0 && part.height > 0 && part.x < image.width &&
           part.y < image.height && part.width <= image.width - part.x &&
           part.height <= image.height - part.y;
}

/// In rows, as far as right-to-left text is put into order.
std::int64_t longestParagraph(const TerminalExternalFrame& frame) {
    return std::max<std::int64_t>(frame.maximumBidiParagraphRows, 1);
}

/// Painters rely on what a terminal checks before it keeps an image.
KittyGraphicsRenderSnapshot checked(KittyGraphicsRenderSnapshot kitty) {
    // Images go first, so that placements of a dropped one no longer find it and go as well.
    std::erase_if(kitty.imagesById, [](const auto& entry) { return !hasAllPixels(entry.second); });
    std::erase_if(kitty.placements, [&](const KittyGraphicsRenderPlacement& placement) {
        const auto image = kitty.imagesById.find(placement.imageId);
        return image == kitty.imagesById.end() || !isInside(placement.visibleSource, image->second);
    });
    return kitty;
}

} // namespace

auto ExternalRenderOwner::prepare(const TerminalExternalFrame& frame, const TerminalRowStore& store,
                                  const TerminalExternalLines& lines, const FrameViewState& viewState)
    -> Prepared {
    const std::int64_t cols = std::max<std::int64_t>(frame.columns, 1);
    const std::int64_t rows = std::max<std::int64_t>(frame.rows, 0);
    // The blank line is kept from frame to frame, and made anew when the store or the number of
    // columns is another one.
    if (!blank_ || !store.owns(*blank_) || blank_->count() != cols) blank_ = store.makeLine(cols);
    const std::int64_t firstLine = findLines(frame, store, lines, viewState.bidiHostPolicy);
    const auto above = static_cast<std::size_t>(frame.topLine - firstLine);
    placeImages(frame, std::span(lines_).subspan(above, static_cast<std::size_t>(rows)));

    update_.copy({.lines = SnapshotLines(firstLine, lines_, *blank_),
                  .arena = *store.arena(),
                  .palette = frame.palette,
                  .firstRow = frame.topLine,
                  .yBase = frame.topLine,
                  .cols = cols,
                  .rowCount = rows,
                  .linesCount = frame.topLine + rows,
                  .isAltBuffer = frame.isAlternateBuffer,
                  .cursorStyle = frame.cursorStyle,
                  .cursor = cursorOf(frame),
                  .maximumBidiParagraphRows = longestParagraph(frame)},
                 styleOf(frame, viewState), viewState.bidiHostPolicy);
    takeKittyImages(frame);
    update_.finish(viewState);

    Shown now = shownNow(viewState);
    Damage damage = difference(shown_, now);
    shown_ = std::move(now);
    hasSnapshot_ = true;
    return {.damage = std::move(damage),
            .cursor = snapshot()->cursor,
            .rows = frame.rows,
            .columns = frame.columns};
}

/// Returns the number of the first one.
std::int64_t ExternalRenderOwner::findLines(const TerminalExternalFrame& frame, const TerminalRowStore& store,
                                            const TerminalExternalLines& lines, BidiHostPolicy policy) {
    const auto find = [&](std::int64_t number) {
        const BufferLine* const line = lines(number);
        // A line of another store counts as missing, because cells are read with this store's
        // arena.
        return line && store.owns(*line) ? line : nullptr;
    };
    const std::int64_t longest = policy == BidiHostPolicy::respectTerminal ? longestParagraph(frame) : 0;
    lines_.clear();
    std::int64_t first = frame.topLine;
    // Climbs while a line continues the one above it, up to the longest paragraph. If 50 is on top
    // and 50 and 49 are wrapped, 49 and 48 are added and 48 is returned. They are found from the
    // bottom up, hence the reversal below.
    for (const BufferLine* line = find(first);
         line && line->isWrapped() && frame.topLine - first < longest;) {
        line = find(first - 1);
        if (!line) break;
        lines_.push_back({line, {}});
        --first;
    }
    std::ranges::reverse(lines_);
    for (std::int64_t row = 0; row < frame.rows; ++row) lines_.push_back({find(frame.topLine + row), {}});
    // Below the frame, the same limit holds, and the first line that doesn't continue the one
    // before ends the search. A policy of left to right makes the limit 0, so no neighbours are
    // taken.
    for (std::int64_t i = 0; i < longest; ++i) {
        const BufferLine* const line = find(frame.topLine + frame.rows + i);
        if (!line || !line->isWrapped()) break;
        lines_.push_back({line, {}});
    }
    return first;
}

/// Cuts them into bands for the rows that they cover.
void ExternalRenderOwner::placeImages(const TerminalExternalFrame& frame, std::span<HostLine> rows) {
    // The map is built anew from the bitmaps in this frame. One that was there last time keeps its
    // picture object, and those that are gone are let go with the former map.
    const Pictures former = std::exchange(pictures_, {});
    const auto pictureOf = [&](const std::shared_ptr<const platform::Bitmap>& pixels) {
        std::shared_ptr<TerminalRasterImage>& picture = pictures_[pixels];
        if (const auto known = former.find(pixels); !picture && known != former.end())
            picture = known->second;
        if (!picture) picture = std::make_shared<TerminalRasterImage>(0, pixels);
        return picture;
    };
    for (const auto& [line, images] : frame.images) {
        for (const TerminalExternalImage& image : images) {
            if (!image.image || !(image.width > 0 && image.height > 0)) continue;
            const TerminalImage whole{.image = pictureOf(image.image),
                                      .col = image.column,
                                      .left = image.left,
                                      .top = image.top,
                                      .cols = image.width,
                                      .rows = image.height,
                                      .sourceY = image.sourceY,
                                      .sourceHeight = image.sourceHeight > 0
                                                          ? image.sourceHeight
                                                          : image.image->height() - image.sourceY};
            const std::int64_t start = line - frame.topLine;
            for (std::int64_t row = std::max<std::int64_t>(start, 0); row < std::ssize(rows); ++row) {
                if (static_cast<double>(row - start) >= whole.top + whole.rows) break;
                if (const auto band = whole.bandOn(row - start))
                    rows[static_cast<std::size_t>(row)].images.push_back(
                        std::make_shared<TerminalImage>(*band));
            }
        }
    }
}

void ExternalRenderOwner::takeKittyImages(const TerminalExternalFrame& frame) {
    static const KittyGraphicsRenderSnapshot none;
    const KittyGraphicsRenderSnapshot& kitty = frame.kitty ? *frame.kitty : none;
    // Compared with what the host sent, not with what was left after checking. Otherwise a frame
    // with a refused placement would look changed every time and replace its images again.
    if (kitty.storageGeneration == kittyGeneration_ && kitty.placements == kittyPlacements_) return;
    kittyGeneration_ = kitty.storageGeneration;
    kittyPlacements_ = kitty.placements;
    update_.replaceKittyImages(checked(kitty));
}

auto ExternalRenderOwner::shownNow(const FrameViewState& viewState) const -> Shown {
    Shown shown{.look = {.topLine = snapshot()->firstRow,
                         .isAlternateBuffer = snapshot()->isAltBuffer,
                         .cell = viewState.cellDimension,
                         .bounds = viewState.viewBounds,
                         .appearance = snapshot()->appearanceRevision},
                .caret = {.place = snapshot()->cursor, .style = snapshot()->cursorStyle},
                .rows = {}};
    shown.rows.reserve(snapshot()->rows.size());
    for (const auto& row : snapshot()->rows) shown.rows.push_back(row->revision);
    return shown;
}

auto ExternalRenderOwner::difference(const std::optional<Shown>& before, const Shown& now) -> Damage {
    // A change of position, buffer, cell size, bounds or appearance affects the whole picture, so
    // single rows aren't compared then.
    if (!before || before->look != now.look) return {.kind = Damage::Kind::all};
    Damage damage;
    for (std::size_t i = 0; i < now.rows.size(); ++i)
        if (now.rows[i] != before->rows[i]) damage.rows.push_back(static_cast<std::int64_t>(i));
    if (!damage.rows.empty() || before->caret != now.caret) damage.kind = Damage::Kind::rows;
    return damage;
}

} // namespace cobaltine
