#include "engine/gpu/FrameBuilder.h"

#include "engine/model/Profiling.h"
#include "platform/Log.h"

#include <algorithm>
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
    case RecordLayer::waves: return GpuPipeline::letters;
    case RecordLayer::lines: return GpuPipeline::colors;
    }
    return GpuPipeline::colors;
}

/// The part of a bitmap that is seen through a clip, so many pixels below `top`.
TextCell imageCell(const PixelRect& bitmap, const PixelRect& clip, int top, float opacity = 1) {
    const PixelRect seen = bitmap.intersected(clip);
    const std::array size{float(seen.width), float(seen.height)};
    return {.position = {float(seen.x), float(seen.y - top)},
            .size = size,
            .texOrigin = {float(seen.x - bitmap.x), float(seen.y - bitmap.y)},
            .texSize = size,
            .color = {1, 1, 1, opacity}};
}

/// For a picture that no texture can hold: only what the row shows of it.
RowImage cutToClip(const RowImage& image) {
    const PixelRect part =
        image.clip.intersected({image.x, image.y, image.bitmap->width(), image.bitmap->height()});
    const auto cut = std::make_shared<platform::Bitmap>(part.width, part.height);
    for (int y = 0; y < part.height; ++y)
        std::copy_n(image.bitmap->row(part.y - image.y + y) + (part.x - image.x), part.width, cut->row(y));
    return {image.layer, cut, part.x, part.y, part};
}

/// Puts draws together, those of images with their records in one buffer.
class DrawList {
  public:
    DrawList(GpuFrame& frame, RowCache& rows, int rowHeight)
        : frame_(frame), rows_(rows), rowHeight_(rowHeight) {}

    void add(RecordLayer layer, GpuPipeline pipeline, const std::shared_ptr<GpuTexture>& texture,
             platform::GpuContext& gpu) {
        for (std::size_t index = 0; index < rows_.count(); ++index) {
            GpuRow& row = rows_[index];
            const RecordList& records = row.records[layer];
            if (records.count == 0) continue;
            auto& buffer = row.buffers[std::size_t(layer)];
            if (!buffer) {
                buffer = gpu.makeBuffer();
                frame_.records.push_back({buffer, records.floats});
            }
            frame_.draws.push_back({.program = std::size_t(pipeline),
                                    .records = buffer,
                                    .count = records.count,
                                    .texture = texture,
                                    .top = topOf(index)});
        }
    }

    /// All rows at once.
    void addTogether(RecordLayer layer, GpuPipeline pipeline, const std::shared_ptr<GpuTexture>& texture,
                     const std::shared_ptr<platform::GpuBuffer>& buffer) {
        RecordList all;
        for (std::size_t index = 0; index < rows_.count(); ++index) {
            const RecordList& records = rows_[index].records[layer];
            if (records.count == 0) continue;
            const std::size_t begin = all.floats.size();
            const std::size_t length = records.floats.size() / std::size_t(records.count);
            all.floats.insert(all.floats.end(), records.floats.begin(), records.floats.end());
            all.count += records.count;
            for (std::size_t y = begin + 1; y < all.floats.size(); y += length)
                all.floats[y] += float(topOf(index));
        }
        if (all.count == 0) return;
        frame_.records.push_back({buffer, std::move(all.floats)});
        frame_.draws.push_back(
            {.program = std::size_t(pipeline), .records = buffer, .count = all.count, .texture = texture});
    }

    void add(ImageLayer layer, const std::shared_ptr<platform::GpuBuffer>& buffer) {
        for (std::size_t index = 0; index < rows_.count(); ++index)
            for (const GpuRow::Image& image : rows_[index].images)
                if (image.layer == layer) add(image.cell, image.texture, topOf(index), buffer);
    }
    void add(const TextCell& cell, const std::shared_ptr<GpuTexture>& texture, int top,
             const std::shared_ptr<platform::GpuBuffer>& buffer) {
        frame_.draws.push_back({.program = std::size_t(GpuPipeline::pictures),
                                .records = buffer,
                                .first = images_.count,
                                .count = 1,
                                .texture = texture,
                                .top = top});
        images_.add(cell);
    }
    RecordList& images() { return images_; }

  private:
    int topOf(std::size_t index) const { return int(index) * rowHeight_; }

    GpuFrame& frame_;
    RowCache& rows_;
    int rowHeight_;
    RecordList images_;
};

} // namespace

std::unique_ptr<FrameBuilder> FrameBuilder::make(platform::GpuContext& gpu) {
    std::unique_ptr<FrameBuilder> builder(new FrameBuilder(gpu));
    builder->letters_ = GlyphAtlas::make(gpu, GpuTexture::Format::coverage, builder->counters);
    builder->colorGlyphs_ = GlyphAtlas::make(gpu, GpuTexture::Format::color, builder->counters);
    if (!builder->letters_ || !builder->colorGlyphs_) return nullptr;
    for (auto& buffer : builder->frameBuffers_) buffer = gpu.makeBuffer();
    builder->imageBuffer_ = gpu.makeBuffer();
    return builder;
}

GpuFrame FrameBuilder::build(const TerminalSnapshot& snapshot, const PixelRect& view, const Caret& caret) {
    const SnapshotRenderContext& context = *snapshot.renderContext;
    forgetWhatChanged(context, view);
    painter_.prepare(snapshot, view);
    textures_.forgetOld();

    GpuFrame frame;
    const auto [red, green, blue, alpha] = gpuColor(Ink(context.effectiveBackgroundColor));
    frame.background = {red, green, blue, alpha};
    for (int pass = 1; pass <= mostPasses; ++pass) {
        if (pass == mostPasses) {
            platform::log(
                platform::LogLevel::error, "GpuAtlas",
                "glyph working set exceeds max atlas capacity; some glyphs will be skipped this frame");
            letters_->isFrozen = colorGlyphs_->isFrozen = true;
        }
        letters_->startedOver = colorGlyphs_->startedOver = false;
        buildRows(snapshot, frame);
        if (!letters_->startedOver && !colorGlyphs_->startedOver) break;
        rows_.clear();
        ++counters.atlasInvalidationBuildAttempts;
    }
    letters_->isFrozen = colorGlyphs_->isFrozen = false;
    addDraws(snapshot, caret, frame);
    return frame;
}

/// What looks different at another size or in other fonts has new pictures. The old ones only take room.
void FrameBuilder::forgetWhatChanged(const SnapshotRenderContext& context, const PixelRect& view) {
    const CellPixels cell(context);
    const bool hasNewPictures = cell != cell_ || context.fonts != fonts_;
    if (!hasNewPictures && view == view_) return;
    rows_.clear();
    if (hasNewPictures) {
        letters_->startOver();
        colorGlyphs_->startOver();
    }
    cell_ = cell;
    fonts_ = context.fonts;
    view_ = view;
}

void FrameBuilder::buildRows(const TerminalSnapshot& snapshot, GpuFrame& frame) {
    rows_.begin(snapshot);
    const std::size_t count =
        std::min(snapshot.rows.size(), std::size_t(std::max<std::int64_t>(snapshot.rowCount, 0)));
    for (std::size_t index = 0; index < count; ++index) {
        auto row = rows_.take(snapshot, index);
        if (!row || row->records.hasHole) row = built(snapshot, index, frame);
        rows_.keep(snapshot, index, std::move(*row));
    }
}

GpuRow FrameBuilder::built(const TerminalSnapshot& snapshot, std::size_t index, GpuFrame& frame) {
    const ProfilingInterval interval = ProfilingInterval::begin(ProfilingEvent::gpuRowBuild);
    ++counters.rowsRebuilt;
    painter_.findRow(snapshot, index, painter_.placeOf(snapshot, index), row_);
    GpuRow row;
    row.records = RowRecorder({*letters_, *colorGlyphs_}, frame).record(painter_, row_);
    for (RowImage& image : row_.images) {
        const platform::Bitmap& bitmap = *image.bitmap;
        if (std::max(bitmap.width(), bitmap.height()) > gpu_.largestTexture()) image = cutToClip(image);
        const PixelRect place{image.x, image.y, image.bitmap->width(), image.bitmap->height()};
        row.images.push_back({.layer = image.layer,
                              .texture = textures_.of(image.bitmap, frame),
                              .cell = imageCell(place, image.clip, row_.place.cells.y)});
    }
    interval.end();
    return row;
}

void FrameBuilder::addDraws(const TerminalSnapshot& snapshot, const Caret& caret, GpuFrame& frame) {
    const SnapshotRenderContext& context = *snapshot.renderContext;
    DrawList draws(frame, rows_, cell_.height);
    const auto addRecords = [&](RecordLayer layer, const std::shared_ptr<GpuTexture>& texture) {
        const GpuPipeline pipeline = pipelineOf(layer, context);
        if (context.gpuBufferingMode == GpuBufferingMode::perRowPersistent)
            draws.add(layer, pipeline, texture, gpu_);
        else
            draws.addTogether(layer, pipeline, texture, frameBuffers_[std::size_t(layer)]);
    };
    draws.add(ImageLayer::belowBackgrounds, imageBuffer_);
    addRecords(RecordLayer::backgrounds, nullptr);
    draws.add(ImageLayer::underText, imageBuffer_);
    addRecords(RecordLayer::letters, letters_->texture());
    addRecords(RecordLayer::colorGlyphs, colorGlyphs_->texture());
    addRecords(RecordLayer::waves, letters_->texture());
    addRecords(RecordLayer::lines, nullptr);
    for (const ImageLayer layer : {ImageLayer::placeholders, ImageLayer::overText, ImageLayer::inLines})
        draws.add(layer, imageBuffer_);

    const auto painted = caret ? paintCaret(snapshot, *caret, painter_) : std::nullopt;
    if (painted)
        draws.add(imageCell(painted->place, view_, 0, float(caret->opacity)),
                  textures_.of(painted->picture, frame), 0, imageBuffer_);
    if (draws.images().count > 0) frame.records.push_back({imageBuffer_, std::move(draws.images().floats)});
}

} // namespace cobaltine
