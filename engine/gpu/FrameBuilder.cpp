/*
 * Brings the cached rows up to date with a snapshot and turns them, together with the caret, into
 * the draws of a frame. `buildRows` drops what another size or font has made useless, then builds
 * rows until a pass leaves the ages of both atlases as they were. `encode` has to follow it, since
 * it relies on the rows, the cell size and the view that are left there.
 */
#include "engine/gpu/FrameBuilder.h"

#include "engine/gpu/DrawList.h"
#include "engine/model/Profiling.h"
#include "platform/Log.h"

#include <algorithm>
#include <string>
#include <utility>

namespace cobaltine {

namespace {

using platform::GpuFrame;
using platform::GpuTexture;
using platform::Ink;
using platform::PixelRect;

/// The last one leaves out what has no room.
constexpr int mostPasses = 6;

GpuPipeline pipelineOf(RecordLayer layer, const SnapshotRenderContext& context) {
    const bool isCorrected = context.gpuTextBlending == GpuTextBlending::linearCorrected;
    switch (layer) {
    case RecordLayer::backgrounds:
        return context.translucentCellBackgroundAlpha ? GpuPipeline::replacingColors : GpuPipeline::colors;
    case RecordLayer::letters: return isCorrected ? GpuPipeline::correctedLetters : GpuPipeline::letters;
    case RecordLayer::colorGlyphs: return GpuPipeline::pictures;
    // Waves take their shapes from the texture of the letters, but are drawn without the
    // correction even when letters have it.
    case RecordLayer::waves: return GpuPipeline::letters;
    case RecordLayer::lines: return GpuPipeline::colors;
    }
    return GpuPipeline::colors;
}

/// The part of a bitmap that is seen through a clip, so many pixels below `top`.
TextCell imageCell(const PixelRect& bitmap, const PixelRect& clip, int top, float opacity = 1) {
    // Position and texture origin move together, so the bitmap is cut and not scaled. With a
    // bitmap at x 10, 100 wide, and a clip from 30 to 80, the cell lies at 30, is 50 wide and
    // begins at 20 in the texture.
    const PixelRect seen = bitmap.intersected(clip);
    const std::array size{float(seen.width), float(seen.height)};
    return {.position = {float(seen.x), float(seen.y - top)},
            .size = size,
            .texOrigin = {float(seen.x - bitmap.x), float(seen.y - bitmap.y)},
            .texSize = size,
            .color = {1, 1, 1, opacity}};
}

bool showSame(const platform::Bitmap& one, const platform::Bitmap& other) {
    // Heights need no comparison, since `equal` also fails when the numbers of pixels differ.
    return one.width() == other.width() && std::ranges::equal(one.pixels(), other.pixels());
}

/// For a picture that no texture can hold: only what the row shows of it.
RowImage cutToClip(const RowImage& image) {
    const PixelRect part =
        image.clip.intersected({image.x, image.y, image.bitmap->width(), image.bitmap->height()});
    const auto cut = std::make_shared<platform::Bitmap>(part.width, part.height);
    // The part has the coordinates of the clip, while rows of the bitmap count from its own
    // corner. For an image at y 100 and a part from y 400, copying begins at row 300.
    for (int y = 0; y < part.height; ++y)
        std::copy_n(image.bitmap->row(part.y - image.y + y) + (part.x - image.x), part.width, cut->row(y));
    return {image.layer, cut, part.x, part.y, part};
}

} // namespace

std::unique_ptr<FrameBuilder> FrameBuilder::make(platform::GpuContext& gpu) {
    std::unique_ptr<FrameBuilder> builder(new FrameBuilder(gpu));
    builder->letters_ = GlyphAtlas::make(gpu, GpuTexture::Format::coverage, builder->counters);
    builder->colorGlyphs_ = GlyphAtlas::make(gpu, GpuTexture::Format::color, builder->counters);
    if (!builder->letters_ || !builder->colorGlyphs_) return nullptr;
    builder->plainText_ = std::make_unique<PlainText>(*builder->letters_);
    return builder;
}

void FrameBuilder::buildRows(const TerminalSnapshot& snapshot, const PixelRect& view, GpuFrame& frame) {
    forgetWhatChanged(*snapshot.renderContext, view);
    painter_.prepare(snapshot, view);
    textures_.forgetOld();
    // When the age of an atlas changes, rows from before the change may refer to pictures that are
    // no longer in their place. So a pass counts only if both ages are the same before and after
    // it, else all rows are dropped and built again. The limit ends this for a view whose glyphs
    // don't fit together.
    for (int pass = 1; pass <= mostPasses; ++pass) {
        if (pass == mostPasses) {
            platform::log(
                platform::LogLevel::error, "GpuAtlas",
                "glyph working set exceeds max atlas capacity; some glyphs will be skipped this frame");
            letters_->isFrozen = colorGlyphs_->isFrozen = true;
        }
        const auto ages = [this] { return std::pair(letters_->age(), colorGlyphs_->age()); };
        const auto before = ages();
        buildOnce(snapshot, frame);
        if (ages() == before) break;
        rows_.clear();
        ++counters.atlasInvalidationBuildAttempts;
        platform::log(platform::LogLevel::info, "GpuAtlas",
                      "glyph atlas changed during frame build; rebuild pass " + std::to_string(pass) + "/" +
                          std::to_string(mostPasses - 1));
    }
    // Frozen only for the last pass, so that the next frame can add glyphs again.
    letters_->isFrozen = colorGlyphs_->isFrozen = false;
}

/// What looks different at another size or in other fonts has new pictures. The old ones only take room.
void FrameBuilder::forgetWhatChanged(const SnapshotRenderContext& context, const PixelRect& view) {
    const CellPixels cell(context);
    const bool hasNewPictures = cell != cell_ || context.fonts != fonts_;
    // Another view alone costs the rows, whose clips depend on it, but not the pictures in the
    // atlases.
    if (!hasNewPictures && view == view_) return;
    rows_.clear();
    if (hasNewPictures) {
        letters_->forget();
        colorGlyphs_->forget();
        plainText_->prepare(cell);
    }
    cell_ = cell;
    fonts_ = context.fonts;
    view_ = view;
}

void FrameBuilder::buildOnce(const TerminalSnapshot& snapshot, GpuFrame& frame) {
    rows_.begin(snapshot);
    // A negative `rowCount` gives no rows, and one of 30 with only 24 rows in the snapshot gives
    // 24.
    const std::size_t count =
        std::min(snapshot.rows.size(), std::size_t(std::max<std::int64_t>(snapshot.rowCount, 0)));
    for (std::size_t index = 0; index < count; ++index) {
        auto row = rows_.take(snapshot, index);
        // A row with a hole isn't used again, so what is missing in it gets another chance in each
        // frame. Rows have to be kept in the order of the snapshot, because their index later
        // decides how far down they are drawn.
        if (!row || row->records->hasHole) row = built(snapshot, index, frame);
        rows_.keep(std::move(*row));
    }
    rows_.end([this](GpuRow& gone) {
        for (auto& buffer : gone.buffers) buffers_.giveBack(std::move(buffer));
    });
}

GpuRow FrameBuilder::built(const TerminalSnapshot& snapshot, std::size_t index, GpuFrame& frame) {
    const ProfilingInterval interval = ProfilingInterval::begin(ProfilingEvent::gpuRowBuild);
    ++counters.rowsRebuilt;
    const ProfilingInterval reading = ProfilingInterval::begin(ProfilingEvent::rowAttributedString);
    // Fills `row_`, from which both the records and the images below are made.
    painter_.findRow(snapshot, index, painter_.placeOf(snapshot, index), row_);
    reading.end();
    GpuRow row;
    row.records = std::make_shared<const RowRecords>(
        RowRecorder({*letters_, *colorGlyphs_}, *plainText_, frame).record(painter_, row_));
    for (RowImage& image : row_.images) {
        const platform::Bitmap& bitmap = *image.bitmap;
        if (std::max(bitmap.width(), bitmap.height()) > gpu_.largestTexture()) image = cutToClip(image);
        // Reads the bitmap from `image` again: after a cut, `bitmap` would still refer to the
        // former one, which may be gone.
        const PixelRect place{image.x, image.y, image.bitmap->width(), image.bitmap->height()};
        // The cell's y counts from the top of the row, so the row can later be drawn at another
        // index without being built anew.
        row.images.push_back({.layer = image.layer,
                              .texture = textures_.of(image.bitmap, frame),
                              .cell = imageCell(place, image.clip, row_.place.cells.y)});
    }
    interval.end();
    return row;
}

void FrameBuilder::encode(const TerminalSnapshot& snapshot, const Caret& caret, GpuFrame& frame) {
    const SnapshotRenderContext& context = *snapshot.renderContext;
    const auto [red, green, blue, alpha] = gpuColor(Ink(context.effectiveBackgroundColor));
    frame.background = {red, green, blue, alpha};

    DrawList draws(frame, buffers_, rows_, cell_.height);
    // Has to come before the first `add`, which looks for merged records to choose between one
    // draw for all rows and one for each.
    if (context.gpuBufferingMode == GpuBufferingMode::perFrameAggregated) draws.aggregate();
    const auto add = [&](RecordLayer layer, const DrawList::Texture& texture) {
        draws.add(layer, pipelineOf(layer, context), texture);
    };
    // From back to front, each layer for all rows before the next. So a letter that reaches into
    // the row below isn't covered by that row's background.
    draws.add(ImageLayer::belowBackgrounds);
    add(RecordLayer::backgrounds, nullptr);
    draws.add(ImageLayer::underText);
    add(RecordLayer::letters, letters_->texture());
    add(RecordLayer::colorGlyphs, colorGlyphs_->texture());
    add(RecordLayer::waves, letters_->texture());
    add(RecordLayer::lines, nullptr);
    for (const ImageLayer layer : {ImageLayer::placeholders, ImageLayer::overText, ImageLayer::inLines})
        draws.add(layer);

    const auto painted = caret ? paintCaret(snapshot, *caret, painter_) : std::nullopt;
    if (painted) {
        // A caret that looks as before keeps its former bitmap, so `textures_` is asked for the
        // same object again and not for an equal one.
        if (!caret_ || !showSame(*caret_, *painted->picture)) caret_ = painted->picture;
        // While its blinking hides it, the caret is still drawn, with an opacity of 0. Its place
        // counts from the top of the picture, hence the 0 as top.
        draws.add(imageCell(painted->place, view_, 0, float(caret->opacity)), textures_.of(caret_, frame), 0);
    }
    draws.finish();
    // Only now, since `finish` is the last to name a buffer of this frame. The frame goes on
    // sharing those that return to the pool here.
    buffers_.endFrame();
}

} // namespace cobaltine
