#pragma once

#include "engine/gpu/BufferPool.h"
#include "engine/gpu/GpuRecords.h"
#include "engine/gpu/RowCache.h"

#include <memory>

namespace cobaltine {

/// Puts the rows of a frame together, layer by layer.
class DrawList {
  public:
    using Texture = std::shared_ptr<platform::GpuTexture>;

    DrawList(platform::GpuFrame& frame, BufferPool& buffers, RowCache& rows, int rowHeight);

    /// Draws all rows together, from one buffer for a layer. Else each has its own, which stays on the GPU.
    void aggregate();

    void add(RecordLayer layer, GpuPipeline pipeline, const Texture& texture);
    void add(ImageLayer layer);
    /// One image, so many pixels below the picture's upper edge.
    void add(const TextCell& cell, const Texture& texture, int top);
    /// Has to be called last.
    void finish();

  private:
    int topOf(std::size_t index) const { return int(index) * rowHeight_; }

    platform::GpuFrame& frame_;
    BufferPool& buffers_;
    RowCache& rows_;
    const int rowHeight_;
    std::shared_ptr<RowRecords> all_; ///< none while each row is drawn by itself
    BufferPool::Buffer imageBuffer_;
    std::shared_ptr<RecordList> images_ = std::make_shared<RecordList>();
};

} // namespace cobaltine
