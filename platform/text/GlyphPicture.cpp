/*
 * Draws glyphs through GlyphSource and keeps the pictures in one cache for the whole program, by
 * font, glyph and scale. The lock is held for looking up and storing but not while drawing, so two
 * threads may draw the same glyph at once, and the later picture then replaces the earlier.
 */
#include "platform/text/GlyphPicture.h"

#include "platform/text/GlyphSource.h"

#include <atomic>
#include <cstring>
#include <mutex>
#include <unordered_map>

namespace platform {

namespace {

struct Key {
    Font font;
    GlyphId glyph;
    GlyphScale scale;

    bool operator==(const Key&) const = default;
};

struct KeyHash {
    std::size_t operator()(const Key& key) const {
        std::uint64_t x = 0;
        std::uint64_t y = 0;
        std::memcpy(&x, &key.scale.x, sizeof x);
        std::memcpy(&y, &key.scale.y, sizeof y);
        // A glyph number has 16 bits, so font 3 and glyph 5 give 196613 and no other pair does.
        const std::uint64_t glyph = static_cast<std::uint64_t>(key.font.id()) << 16 | key.glyph;
        // The factor 31 keeps the two scales from cancelling out when they are equal.
        return (glyph ^ x * 31 ^ y) * 0x9E3779B97F4A7C15;
    }
};

/// Starts anew when it is full: the pictures on the screen are soon back.
class Pictures {
  public:
    std::shared_ptr<const GlyphPicture> find(const Key& key) {
        const std::lock_guard lock(mutex_);
        const auto found = pictures_.find(key);
        return found == pictures_.end() ? nullptr : found->second;
    }

    void keep(const Key& key, std::shared_ptr<const GlyphPicture> picture) {
        constexpr std::size_t limit = 64 << 20;
        const std::lock_guard lock(mutex_);
        // Tested before adding, so the total may pass 64 MiB by the last picture. Callers that
        // still hold a dropped picture keep it alive.
        if (bytes_ > limit) {
            pictures_.clear();
            bytes_ = 0;
        }
        bytes_ += sizeof(GlyphPicture) + picture->pixels.size();
        pictures_.insert_or_assign(key, std::move(picture));
    }

  private:
    std::mutex mutex_;
    std::unordered_map<Key, std::shared_ptr<const GlyphPicture>, KeyHash> pictures_;
    std::size_t bytes_ = 0;
};

} // namespace

std::uint64_t GlyphPicture::newIdentity() {
    static std::atomic<std::uint64_t> last{0};
    // Only uniqueness matters, so relaxed order is enough. The first number is 1.
    return last.fetch_add(1, std::memory_order_relaxed) + 1;
}

std::shared_ptr<const GlyphPicture> rasterise(const Font& font, GlyphId glyph, GlyphScale scale) {
    static auto& pictures = *new Pictures;
    const Key key{font, glyph, scale};
    if (auto known = pictures.find(key)) return known;
    // Points times pixels a point: size 12 at scale 2 is drawn at 24 pixels.
    const auto drawn =
        GlyphSource::of(font.face()).draw(glyph, {.x = font.size() * scale.x, .y = font.size() * scale.y});
    // A failure is not kept, so the next call tries again.
    if (!drawn) return nullptr;
    auto picture = std::make_shared<const GlyphPicture>(std::move(*drawn));
    pictures.keep(key, picture);
    return picture;
}

} // namespace platform
