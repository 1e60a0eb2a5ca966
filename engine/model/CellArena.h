#pragma once

#include "engine/model/CharData.h"

#include <array>
#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

namespace cobaltine {

constexpr bool isUnicodeScalar(char32_t code) {
    return code <= 0x10FFFF && (code & 0xFFFFF800) != 0xD800;
}

/// The text of a cell with these scalars, in UTF-8; a space when one of them is impossible.
std::string cellText(std::u32string_view scalars);

/// Keeps the attributes and the clusters of a terminal's cells, so that a cell can name them by a number.
///
/// It only grows: a packed cell stays good as long as its arena lives. Lines are read and written under the
/// terminal's lock; a snapshot copy may be read without it, between two refreshes.
class CellArena {
  public:
    struct Capacity {
        std::int64_t attributes = 65'535; ///< besides the default one
        std::int64_t graphemes = 65'535;
        bool operator==(const Capacity&) const = default;
    };

    CellArena() : CellArena(Capacity{}) {}
    explicit CellArena(Capacity capacity);
    CellArena(const CellArena&) = delete;
    CellArena& operator=(const CellArena&) = delete;

    // Numbers for attributes and clusters; none when the arena is full or a snapshot copy.

    /// 0 is the default attribute.
    std::optional<std::uint16_t> internAttribute(const Attribute& attribute) {
        const AttributeKey key(attribute);
        if (key.isDefault()) return 0;
        if (!attributeCache_.empty()) {
            const CachedAttribute& cached = attributeCache_[key.cacheIndex()];
            if (cached.key == key) return cached.identifier;
        }
        return internUncached(attribute);
    }
    /// Scalars beyond `maximumClusterLength` are cut off: a program may pile up marks without end.
    std::optional<std::uint32_t> internGrapheme(std::u32string_view scalars) {
        if (scalars.size() == 2 && !pairCache_.empty()) {
            const CachedPair& cached = pairCache_[CachedPair::index(scalars)];
            if (cached.first == scalars[0] && cached.second == scalars[1]) return cached.number;
        }
        return internUncached(scalars);
    }
    static constexpr std::size_t maximumClusterLength = 64;

    const Attribute& attribute(std::uint16_t identifier) const {
        return attributes_[identifier < attributes_.size() ? identifier : 0];
    }
    std::int64_t attributeCount() const { return static_cast<std::int64_t>(attributes_.size()); }
    std::int64_t graphemeCount() const { return graphemeCount_; }
    const Capacity& capacity() const { return capacity_; }

    // Between the two forms of a cell. What finds no room loses its attribute, or all but its first scalar.

    /// None when the character is no Unicode scalar.
    std::optional<PackedCell> pack(const CharData& cell);
    CharData unpack(PackedCell cell) const;

    /// The cell that erasing with an attribute leaves.
    PackedCell blankCell(const Attribute& attribute);

    /// Another text in the same decoration; none when the text is empty or holds an impossible scalar.
    std::optional<PackedCell> replacingScalars(PackedCell cell, std::u32string_view scalars,
                                               WidthState width);

    /// A cell of another arena with this one's numbers.
    PackedCell adopt(PackedCell cell, const CellArena& from);

    /// The attribute, also of blanks that carry only a background.
    Attribute attribute(PackedCell cell) const;
    /// Nothing for a blank.
    std::u32string scalars(PackedCell cell) const;
    /// The first scalar, 0 for a blank.
    char32_t leadingScalar(PackedCell cell) const;
    char32_t lastScalar(PackedCell cell) const;
    /// The arena's own copy; nothing for a cell of less than two scalars.
    std::u32string_view clusterScalars(PackedCell cell) const {
        const std::u32string* stored =
            cell.kind() == PackedCell::Kind::cluster ? cluster(cell.value()) : nullptr;
        return stored ? std::u32string_view(*stored) : std::u32string_view();
    }
    std::string text(PackedCell cell) const;

    // Copies to read from while the arena goes on growing.

    std::shared_ptr<CellArena> makeSnapshotCopy() const;
    /// Takes over what is new. False when this is no copy of the source, which then needs a new one.
    bool refreshSnapshotCopy(const CellArena& source);
    /// Whether this copy knows every number that the source has given out.
    bool isSnapshotCopy(const CellArena& source) const;

  private:
    /// 128 bits that no other attribute has; all 0 for the default one.
    struct AttributeKey {
        std::uint64_t word0 = 0;
        std::uint64_t word1 = 0;

        AttributeKey() = default;
        explicit AttributeKey(const Attribute& attribute)
            : word0(attribute.fg.code() | std::uint64_t{attribute.bg.code()} << 26 |
                    std::uint64_t{attribute.style.raw()} << 52 |
                    static_cast<std::uint64_t>(attribute.underlineStyle) << 60),
              word1(attribute.underlineColor ? 0x4000000 | attribute.underlineColor->code() : 0) {}

        bool isDefault() const { return (word0 | word1) == 0; }
        std::uint64_t hash() const { return ((word1 * 0x9E3779B97F4A7C15) ^ word0) * 0xD6E8FEB86659FD93; }
        std::size_t cacheIndex() const { return hash() >> 54; }
        bool operator==(const AttributeKey&) const = default;
    };
    struct CachedAttribute {
        AttributeKey key; ///< the default one's in an empty entry, which nobody looks for
        std::uint16_t identifier = 0;
    };
    static constexpr std::size_t cacheSize = 1024;

    /// A letter with a mark, which comes again and again.
    struct CachedPair {
        char32_t first = ~char32_t{0}; ///< no scalar, until a pair comes
        char32_t second = 0;
        std::uint32_t number = 0;

        static std::size_t index(std::u32string_view pair) {
            return (pair[0] * 0x9E3779B1U ^ pair[1] * 0x85EBCA6BU) >> 22;
        }
    };

    /// Clusters never move and never change, so copies share the blocks with their source.
    static constexpr std::size_t blockSize = 256;
    using GraphemeBlock = std::array<std::u32string, blockSize>;

    std::optional<std::uint16_t> internUncached(const Attribute& attribute);
    std::optional<std::uint32_t> internUncached(std::u32string_view scalars);
    std::optional<std::uint32_t> addGrapheme(std::u32string_view scalars);
    std::uint16_t& attributeSlot(const AttributeKey& key);
    void growAttributeSlots();
    const std::u32string* cluster(std::uint32_t number) const;
    PackedCell withScalars(PackedCell decoration, std::u32string_view scalars, WidthState width);

    Capacity capacity_;
    std::uint64_t identity_;
    std::uint64_t snapshotSource_ = 0; ///< the identity of the arena this one copies, 0 for a live one

    std::vector<CachedAttribute> attributeCache_; ///< empty until the first attribute comes
    std::vector<Attribute> attributes_{Attribute{}};
    /// The numbers of the attributes, found by their keys: a table of a power of two, at most half full. 0 is
    /// a free place.
    std::vector<std::uint16_t> attributeSlots_;

    std::vector<CachedPair> pairCache_; ///< empty until the first pair comes
    std::int64_t graphemeCount_ = 0;
    std::vector<std::shared_ptr<GraphemeBlock>> graphemeBlocks_;
    std::unordered_map<std::u32string_view, std::uint32_t> graphemeIdentifiers_; ///< views into the blocks
};

} // namespace cobaltine
