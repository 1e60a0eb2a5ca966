#pragma once

#include "engine/frames/GpuSettings.h"
#include "engine/frames/TerminalSnapshot.h"
#include "engine/glyphs/CaretPainter.h"
#include "engine/glyphs/FramePainter.h"
#include "engine/gpu/GlyphAtlas.h"
#include "engine/gpu/GpuCounters.h"
#include "engine/gpu/ImageTextures.h"
#include "engine/gpu/RowCache.h"
#include "platform/gpu/GpuContext.h"

#include <array>
#include <cstddef>
#include <memory>
#include <optional>
#include <span>
#include <vector>

namespace cobaltine {

/// Turns snapshots into frames for the GPU.
///
/// The painter decides what stands where and how it looks. Here that becomes pictures in textures and records
/// of quads, and what a row once became is used again.
class FrameBuilder {
  public:
    /// None without memory for the atlases.
    static std::unique_ptr<FrameBuilder> make(platform::GpuContext& gpu);

    /// For a picture of the view's size; the caret lies above all.
    platform::GpuFrame build(const TerminalSnapshot& snapshot, const platform::PixelRect& view,
                             const std::optional<TerminalPicture::Caret>& caret);

    GpuCounters counters; ///< of all frames

  private:
    using Caret = std::optional<TerminalPicture::Caret>;

    explicit FrameBuilder(platform::GpuContext& gpu) : gpu_(gpu), textures_(gpu) {}

    void forgetWhatChanged(const SnapshotRenderContext& context, const platform::PixelRect& view);
    void buildRows(const TerminalSnapshot& snapshot, platform::GpuFrame& frame);
    GpuRow built(const TerminalSnapshot& snapshot, std::size_t index, platform::GpuFrame& frame);
    void addDraws(const TerminalSnapshot& snapshot, const Caret& caret, platform::GpuFrame& frame);

    platform::GpuContext& gpu_;
    std::unique_ptr<GlyphAtlas> letters_;
    std::unique_ptr<GlyphAtlas> colorGlyphs_;
    ImageTextures textures_;
    FramePainter painter_;
    FramePainter::Row row_; ///< keeps its memory
    RowCache rows_;
    std::array<std::shared_ptr<platform::GpuBuffer>, recordLayerCount> frameBuffers_;
    std::shared_ptr<platform::GpuBuffer> imageBuffer_;

    CellPixels cell_; ///< all of the last frame
    FrameFontSet fonts_;
    platform::PixelRect view_;
};

} // namespace cobaltine
