/*
 * Packs glyph pictures into one square texture and remembers by identity where each one lies. A
 * picture that is not known yet gets a place on a shelf, and its pixels join the frame's uploads;
 * a known one costs only a map lookup. Without room the texture first grows, which keeps the
 * regions, and is emptied only when that doesn't help. Emptying raises the age, so regions that a
 * caller kept from before hold only as long as the age is the same.
 */
#include "engine/gpu/GlyphAtlas.h"

#include "engine/model/Profiling.h"

#include <algorithm>
#include <charconv>
#include <cstdlib>
#include <string>
#include <utility>

namespace cobaltine {

namespace {

using platform::GlyphPicture;

constexpr int smallest = 256;

/// Testers may want a small one.
std::optional<int> wantedSize() {
    const char* const variable = std::getenv("COBALTINE_ATLAS_MAX");
    std::string_view text = variable ? variable : "";
    // `from_chars` takes no leading plus, so one is cut off here. "+-5" keeps its plus and is
    // refused below, instead of being read as -5.
    if (text.starts_with('+') && !text.starts_with("+-")) text.remove_prefix(1);
    std::int64_t size = 0;
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), size);
    if (text.empty() || error != std::errc() || end != text.data() + text.size()) return std::nullopt;
    // Clamped while still 64 bits wide, so the narrowing can't wrap: "100" gives 256, and "100000"
    // gives 65536.
    return int(std::clamp<std::int64_t>(size, smallest, 1 << 16));
}

std::vector<std::uint8_t> pixelsOf(const GlyphPicture& picture) {
    // Widened before multiplying, so that the sizes are not computed as int. Rows are copied one
    // by one, and lie in the result without gaps.
    const std::size_t rowBytes = std::size_t(picture.width) * picture.bytesPerPixel();
    std::vector<std::uint8_t> pixels(rowBytes * std::size_t(picture.height));
    for (int y = 0; y < picture.height; ++y)
        std::copy_n(picture.row(y), rowBytes, pixels.data() + std::size_t(y) * rowBytes);
    return pixels;
}

} // namespace

std::unique_ptr<GlyphAtlas> GlyphAtlas::make(platform::GpuContext& gpu, Format format,
                                             GpuCounters& counters) {
    const bool isColor = format == Format::color;
    const int largest = std::min(wantedSize().value_or(isColor ? 4096 : 8192), gpu.largestTexture());
    std::unique_ptr<GlyphAtlas> atlas(new GlyphAtlas(gpu, format, counters, largest));
    // The texture starts at 0 by 0, and this first growth gives it its memory. Since `size_` is
    // still 0 then, it is not counted as a growth.
    return atlas->grow(isColor ? smallest : std::min(largest, 1024)) ? std::move(atlas) : nullptr;
}

GlyphAtlas::GlyphAtlas(platform::GpuContext& gpu, Format format, GpuCounters& counters, int largest)
    : gpu_(gpu),
      format_(format),
      counters_(counters),
      largest_(largest),
      texture_(gpu.makeTexture(format, 0, 0)) {}

std::optional<AtlasRegion> GlyphAtlas::find(const GlyphPicture& picture, platform::GpuFrame& frame) {
    ++counters_.glyphAtlasLookups;
    if (const auto known = regions_.find(picture.identity); known != regions_.end()) {
        ++counters_.glyphAtlasHits;
        return known->second;
    }
    ++counters_.glyphAtlasMisses;
    ++counters_.fullGlyphCacheMisses;
    ++counters_.rasterizations;
    ++counters_.bitmapRasterizationResults;
    ++counters_.glyphDrawCalls;
    const auto region = allocate(picture.width, picture.height);
    if (!region) return std::nullopt;
    // Only after `allocate`, which may clear `regions_`: an entry made earlier would be lost with
    // the old ones.
    regions_.emplace(picture.identity, *region);
    frame.uploads.push_back({.texture = texture_,
                             .place = {region->x, region->y, picture.width, picture.height},
                             .pixels = pixelsOf(picture)});
    return region;
}

std::optional<AtlasRegion> GlyphAtlas::allocate(int width, int height) {
    if (const auto region = pack(width, height)) return region;
    // `pack` was tried before, so a frozen atlas still fills the room it has left.
    if (isFrozen) {
        if (!std::exchange(saidFrozen_, true))
            log(platform::LogLevel::error, "frozen and full; glyphs will be skipped this frame");
        return std::nullopt;
    }
    if (std::max(width, height) > largest_) return std::nullopt;
    // The failed `pack` has closed a full shelf already, so `nextY_` is where a new one would
    // begin. With size 1024, `nextY_` 1000 and height 40, 1040 is needed and 2048 wanted. A
    // largest size that is no such doubling, say 3000, is reached by the cut below.
    int wanted = size_;
    while (wanted < largest_ && (wanted < std::max(width, height) || wanted < nextY_ + height)) wanted *= 2;
    wanted = std::min(wanted, largest_);
    if (wanted > size_ && grow(wanted))
        if (const auto region = pack(width, height)) return region;
    // Also reached when growing failed. The flag is cleared only by a growth, so repeated resets
    // at one size are logged once.
    if (!std::exchange(saidFull_, true))
        log(platform::LogLevel::error,
            "reset at size " + std::to_string(size_) + ": glyph working set exceeds capacity");
    startOver();
    ++(format_ == Format::color ? counters_.colorAtlasResets : counters_.grayscaleAtlasResets);
    return pack(width, height);
}

/// A shelf that has no room for a glyph stays closed, also when there is no room for another shelf.
std::optional<AtlasRegion> GlyphAtlas::pack(int width, int height) {
    if (std::max(width, height) > size_) return std::nullopt;
    // With size 256 and `nextX_` 250, a glyph 10 wide would end at 260, so the next shelf begins
    // below the tallest glyph of this one. The height goes back to 0, so a second failure in a row
    // doesn't move `nextY_` again.
    if (nextX_ + width > size_) {
        nextX_ = 0;
        nextY_ += std::exchange(shelfHeight_, 0);
    }
    if (nextY_ + height > size_) return std::nullopt;
    shelfHeight_ = std::max(shelfHeight_, height);
    return AtlasRegion{.x = std::exchange(nextX_, nextX_ + width), .y = nextY_};
}

bool GlyphAtlas::grow(int size) {
    // The regions and the age stay as they are, which relies on the old pixels keeping their
    // places in the enlarged texture.
    if (!gpu_.enlarge(*texture_, size, size)) {
        log(platform::LogLevel::error, "grow to " + std::to_string(size) + " failed: texture allocation");
        return false;
    }
    if (size_ > 0) {
        log(platform::LogLevel::info, "grow: " + std::to_string(size_) + " -> " + std::to_string(size));
        ++(format_ == Format::color ? counters_.colorAtlasGrows : counters_.grayscaleAtlasGrows);
    }
    size_ = size;
    saidFrozen_ = saidFull_ = false;
    return true;
}

void GlyphAtlas::startOver() {
    regions_.clear();
    nextX_ = nextY_ = shelfHeight_ = 0;
    ++age_;
}

void GlyphAtlas::forget() {
    startOver();
    if (!blanks_.empty()) ++counters_.negativeCacheEvictions;
    blanks_.clear();
}

void GlyphAtlas::countBlank(std::uint64_t picture) {
    constexpr std::size_t mostBlanks = 4096;
    if (!TerminalProfiling::isRecording()) return;
    // The set serves only the statistics: it tells a blank seen for the first time from one that
    // is known, which counts as a permanent empty hit.
    if (blanks_.contains(picture)) return countKnown(0, 1);
    ++counters_.glyphAtlasLookups;
    ++counters_.glyphAtlasMisses;
    ++counters_.fullGlyphCacheMisses;
    ++counters_.emptyRasterizationResults;
    // The whole set goes at once and counts as one eviction, so the high water never passes 4096.
    if (blanks_.size() == mostBlanks) {
        blanks_.clear();
        ++counters_.negativeCacheEvictions;
    }
    blanks_.insert(picture);
    counters_.negativeCacheHighWater = std::max(counters_.negativeCacheHighWater, std::ssize(blanks_));
}

void GlyphAtlas::countKnown(std::int64_t drawn, std::int64_t blanks) {
    counters_.glyphAtlasLookups += drawn + blanks;
    counters_.glyphAtlasHits += drawn;
    // Known blanks count as misses, so that lookups remain the sum of hits and misses.
    counters_.glyphAtlasMisses += blanks;
    counters_.permanentEmptyHits += blanks;
}

void GlyphAtlas::countMissing(std::int64_t glyphs) {
    counters_.rasterizations += glyphs;
    counters_.transientRasterizationFailures += glyphs;
}

void GlyphAtlas::log(platform::LogLevel level, std::string_view text) const {
    const std::string name = format_ == Format::color ? "bgra" : "grayscale";
    platform::log(level, "GpuAtlas", "glyph atlas (" + name + ") " + std::string(text));
}

} // namespace cobaltine
