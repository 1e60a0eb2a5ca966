#pragma once

#include "engine/frames/TerminalSnapshot.h"
#include "engine/glyphs/ImageLayers.h"
#include "engine/gpu/RowRecorder.h"

#include <array>
#include <cstddef>
#include <cstdint>
#include <memory>
#include <optional>
#include <vector>

namespace cobaltine {

/// A row that is ready to be drawn.
struct GpuRow {
    struct Image {
        ImageLayer layer;
        std::shared_ptr<platform::GpuTexture> texture;
        TextCell cell;
    };

    std::shared_ptr<const RowRecords> records; ///< shared with the frame that brings them to the GPU
    /// Where they lie on the GPU, for rows that keep their own there.
    std::array<std::shared_ptr<platform::GpuBuffer>, recordLayerCount> buffers;
    std::vector<Image> images; ///< from below
};

/// Keeps the rows of the last frame, since most of them come again: in the same place, or further up.
class RowCache {
  public:
    /// Begins a frame.
    void begin(const TerminalSnapshot& snapshot);
    /// Begins the frame's next row, and returns it as it was drawn last, if it would look the same now. It is
    /// taken out: several rows of a frame may come from one line.
    std::optional<GpuRow> take(const TerminalSnapshot& snapshot, std::size_t index);
    /// Follows each time.
    void keep(GpuRow row) { now_.back().row = std::move(row); }
    /// Tells which rows of the last frame are gone.
    template <typename Body>
    void end(Body forget) {
        for (Entry& entry : before_)
            if (entry.row) forget(*entry.row);
        before_.clear();
    }
    void clear();

    /// Those of this frame, from the top.
    std::size_t count() const { return now_.size(); }
    GpuRow& operator[](std::size_t index) { return *now_[index].row; }

  private:
    /// What decides about the looks of all rows.
    struct Appearance {
        std::uint64_t identity = 0; ///< of fonts, colours and rules for them
        std::int64_t cols = 0;
        bool customBlockGlyphs = false;
        bool antiAliasCustomBlockGlyphs = false;
        bool enableOsc8Hyperlinks = false;
        bool isLinkKeyDown = false; ///< where it matters
        LinkHighlightMode linkHighlightMode{};

        bool operator==(const Appearance&) const = default;
    };
    /// What stands out in a row that its line knows nothing of.
    struct Marks {
        std::optional<ColumnRange> selection;
        std::vector<ColumnRange> link;
        std::vector<ColumnRange> matches;
        bool blinkIsHidden = false;

        bool operator==(const Marks&) const = default;
    };
    struct Entry {
        std::optional<BufferLine::RenderIdentity> line;
        std::uint64_t generation = 0;
        std::uint64_t revision = 0;
        bool hasOnlyText = false; ///< and so looks the same wherever it stands
        Marks marks;
        std::optional<GpuRow> row;

        bool looksLike(const Entry& other) const;
    };
    static Appearance appearanceOf(const SnapshotRenderContext& context);
    static Marks marksOf(const TerminalSnapshot& snapshot, std::size_t index);
    static Entry entryOf(const TerminalSnapshot& snapshot, std::size_t index);

    std::vector<Entry> before_;
    std::vector<Entry> now_;
    Appearance appearance_;
};

} // namespace cobaltine
