#pragma once

#include "engine/frames/GpuSettings.h"
#include "engine/frames/TerminalSnapshot.h"
#include "engine/glyphs/CaretPainter.h"
#include "engine/glyphs/FramePainter.h"
#include "engine/gpu/BufferPool.h"
#include "engine/gpu/GlyphAtlas.h"
#include "engine/gpu/GpuCounters.h"
#include "engine/gpu/ImageTextures.h"
#include "engine/gpu/PlainText.h"
#include "engine/gpu/RowCache.h"
#include "platform/gpu/GpuContext.h"

#include <cstddef>
#include <memory>
#include <optional>

namespace cobaltine {

/// Turns snapshots into frames for the GPU.
///
/// The painter decides what stands where and how it looks. Here that becomes pictures in textures and records
/// of quads, and what a row once became is used again.
class FrameBuilder {
  public:
    /// None without memory for the atlases.
    static std::unique_ptr<FrameBuilder> make(platform::GpuContext& gpu);

    /// Brings the rows up to date, for a picture of the view's size. Only new pictures go into the frame.
    void buildRows(const TerminalSnapshot& snapshot, const platform::PixelRect& view,
                   platform::GpuFrame& frame);
    using Caret = std::optional<TerminalPicture::Caret>;
    /// Puts them into the frame, and the caret above all.
    void encode(const TerminalSnapshot& snapshot, const Caret& caret, platform::GpuFrame& frame);

    GpuCounters counters; ///< of all rows so far

  private:
    explicit FrameBuilder(platform::GpuContext& gpu) : gpu_(gpu), textures_(gpu), buffers_(gpu) {}

    void forgetWhatChanged(const SnapshotRenderContext& context, const platform::PixelRect& view);
    void buildOnce(const TerminalSnapshot& snapshot, platform::GpuFrame& frame);
    GpuRow built(const TerminalSnapshot& snapshot, std::size_t index, platform::GpuFrame& frame);

    platform::GpuContext& gpu_;
    std::unique_ptr<GlyphAtlas> letters_;
    std::unique_ptr<GlyphAtlas> colorGlyphs_;
    std::unique_ptr<PlainText> plainText_;
    ImageTextures textures_;
    FramePainter painter_;
    FramePainter::Row row_; ///< keeps its memory
    RowCache rows_;
    BufferPool buffers_;
    std::shared_ptr<const platform::Bitmap> caret_; ///< most frames leave it as it is

    CellPixels cell_; ///< all of the last frame
    FrameFontSet fonts_;
    platform::PixelRect view_;
};

} // namespace cobaltine
