/*
 * Turns the rows of the cache into the draws and uploads of one frame. `aggregate` may first merge
 * the records of all rows, then each `add` appends draws in the order of the calls, and `finish`
 * uploads the cells of the images, which their draws until then only name by index. Rows that
 * aren't merged keep their buffer between frames, so their records are uploaded just when they
 * have none.
 */
#include "engine/gpu/DrawList.h"

#include "engine/model/Profiling.h"

#include <utility>

namespace cobaltine {

namespace {

constexpr std::size_t cellFloats = sizeof(TextCell) / sizeof(float);

/// The floats of a list, which keep all that the list belongs to.
template <typename Owner>
std::shared_ptr<const std::vector<float>> floatsOf(const std::shared_ptr<Owner>& owner,
                                                   const RecordList& list) {
    // Points to the floats but shares the owner's count, so the frame can still read them after
    // the row or this list is gone.
    return {owner, &list.floats};
}

/// Adds records that begin so many pixels lower there.
void append(RecordList& all, const RecordList& records, int top) {
    // Also keeps the division below from a count of zero.
    if (records.count == 0) return;
    const std::size_t length = records.floats.size() / std::size_t(records.count);
    const std::size_t begin = all.floats.size();
    all.floats.insert(all.floats.end(), records.floats.begin(), records.floats.end());
    all.count += records.count;
    // The second float of each record is its y. If `all` had 12 floats and 2 records with 24 come,
    // the length is 12, and the floats 13 and 25 are moved down.
    for (std::size_t y = begin + 1; y < all.floats.size(); y += length) all.floats[y] += float(top);
}

} // namespace

DrawList::DrawList(platform::GpuFrame& frame, BufferPool& buffers, RowCache& rows, int rowHeight)
    : frame_(frame), buffers_(buffers), rows_(rows), rowHeight_(rowHeight) {
    std::size_t images = 1; // the caret
    for (std::size_t index = 0; index < rows_.count(); ++index) images += rows_[index].images.size();
    // Needs room for every image at once, because draws name this buffer before its cells are
    // complete.
    imageBuffer_ = buffers_.takeForFrame(images * cellFloats);
    frame_.draws.reserve(rows_.count() * 2 + images);
}

void DrawList::aggregate() {
    all_ = std::make_shared<RowRecords>();
    for (std::size_t index = 0; index < rows_.count(); ++index) {
        const ProfilingInterval interval = ProfilingInterval::begin(ProfilingEvent::gpuRowPlace);
        for (std::size_t layer = 0; layer < recordLayerCount; ++layer)
            append(all_->layers[layer], rows_[index].records->layers[layer], topOf(index));
        interval.end();
    }
}

void DrawList::add(RecordLayer layer, GpuPipeline pipeline, const Texture& texture) {
    const auto draw = [&](const std::shared_ptr<const RowRecords>& records, BufferPool::Buffer buffer,
                          int top) {
        frame_.draws.push_back({.program = std::size_t(pipeline),
                                .records = std::move(buffer),
                                .count = (*records)[layer].count,
                                .texture = texture,
                                .top = top});
    };
    const auto write = [&](const std::shared_ptr<const RowRecords>& records,
                           const BufferPool::Buffer& buffer) {
        frame_.records.push_back({buffer, floatsOf(records, (*records)[layer])});
    };
    if (all_) {
        const RecordList& list = (*all_)[layer];
        if (list.count == 0) return;
        const BufferPool::Buffer buffer = buffers_.takeForFrame(list.floats.size());
        write(all_, buffer);
        // The merged records already contain the top of their row, so the draw adds nothing.
        return draw(all_, buffer, 0);
    }
    for (std::size_t index = 0; index < rows_.count(); ++index) {
        GpuRow& row = rows_[index];
        const RecordList& list = (*row.records)[layer];
        if (list.count == 0) continue;
        // A reference, so that a buffer taken here stays with the row. The next frame finds it and
        // only adds a draw. The top goes with the draw, not into the records, which therefore stay
        // valid when the row moves.
        BufferPool::Buffer& buffer = row.buffers[std::size_t(layer)];
        if (!buffer) write(row.records, buffer = buffers_.take(list.floats.size()));
        draw(row.records, buffer, topOf(index));
    }
}

void DrawList::add(ImageLayer layer) {
    for (std::size_t index = 0; index < rows_.count(); ++index)
        for (const GpuRow::Image& image : rows_[index].images)
            if (image.layer == layer) add(image.cell, image.texture, topOf(index));
}

void DrawList::add(const TextCell& cell, const Texture& texture, int top) {
    // The count before the cell is added is its index: the third image gets 2 as its `first`.
    frame_.draws.push_back({.program = std::size_t(GpuPipeline::pictures),
                            .records = imageBuffer_,
                            .first = images_->count,
                            .count = 1,
                            .texture = texture,
                            .top = top});
    images_->add(cell);
}

void DrawList::finish() {
    if (images_->count > 0) frame_.records.push_back({imageBuffer_, floatsOf(images_, *images_)});
}

} // namespace cobaltine
