#pragma once

#include "engine/gpu/GpuCounters.h"
#include "platform/Log.h"
#include "platform/gpu/GpuContext.h"
#include "platform/text/GlyphPicture.h"

#include <cstdint>
#include <memory>
#include <optional>
#include <string_view>
#include <unordered_map>
#include <unordered_set>

namespace cobaltine {

/// Where a glyph's pixels lie in its atlas.
struct AtlasRegion {
    int x = 0;
    int y = 0;

    bool operator==(const AtlasRegion&) const = default;
};

/// The pictures of all glyphs that were drawn, side by side on shelves in one square texture.
///
/// It grows until it has its largest size. When that is full, too, it starts over, and all regions of before
/// are wrong.
class GlyphAtlas {
  public:
    using Format = platform::GpuTexture::Format;

    /// None without memory for its texture.
    static std::unique_ptr<GlyphAtlas> make(platform::GpuContext& gpu, Format format, GpuCounters& counters);

    /// None when there is no room for it now. New pictures are written with the frame.
    std::optional<AtlasRegion> find(const platform::GlyphPicture& picture, platform::GpuFrame& frame);

    /// For glyphs of another size, or other fonts: the pictures so far would only take room.
    void forget();
    /// Grows whenever the regions so far are wrong.
    std::uint64_t age() const { return age_; }
    bool isFrozen = false; ///< neither grows nor starts over; what has no room is left out

    const std::shared_ptr<platform::GpuTexture>& texture() const { return texture_; }
    int size() const { return size_; }

    // Statistics of glyphs that need no room, or had it already

    void countBlank(std::uint64_t picture);
    void countMissing(std::int64_t glyphs);
    void countKnown(std::int64_t drawn, std::int64_t blanks);

  private:
    GlyphAtlas(platform::GpuContext& gpu, Format format, GpuCounters& counters, int largest);

    std::optional<AtlasRegion> allocate(int width, int height);
    std::optional<AtlasRegion> pack(int width, int height);
    void startOver();
    bool grow(int size);
    void log(platform::LogLevel level, std::string_view text) const;

    platform::GpuContext& gpu_;
    const Format format_;
    GpuCounters& counters_;
    const int largest_;
    int size_ = 0;
    std::shared_ptr<platform::GpuTexture> texture_;
    std::unordered_map<std::uint64_t, AtlasRegion> regions_; ///< by the identity of their pictures
    std::unordered_set<std::uint64_t> blanks_;
    std::uint64_t age_ = 0;

    int nextX_ = 0; ///< on the current shelf
    int nextY_ = 0;
    int shelfHeight_ = 0;
    bool saidFrozen_ = false; ///< since it grew last
    bool saidFull_ = false;
};

} // namespace cobaltine
