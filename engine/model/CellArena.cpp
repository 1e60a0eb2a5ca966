#include "engine/model/CellArena.h"

#include "engine/model/CommonColors.h"
#include "engine/model/Identity.h"
#include "platform/Text.h"

#include <algorithm>

namespace cobaltine {

namespace {

constexpr char32_t replacement = 0xFFFD;
constexpr std::int64_t mostAttributes = 65'535; ///< besides the default one, that numbers tell apart

/// Whether an erased cell can show the attribute by its background alone.
bool isPlainBackground(const Attribute& attribute) {
    return attribute == Attribute{.bg = attribute.bg};
}

/// The blank that needs no attribute number, if the background has one.
std::optional<PackedCell> backgroundBlank(Attribute::Color background) {
    using Kind = PackedCell::Kind;
    if (background.kind() == Attribute::Color::Kind::ansi256)
        return PackedCell{}.withText(Kind::paletteBlank, background.index(), WidthState::narrow);
    if (background.kind() != Attribute::Color::Kind::trueColor) return std::nullopt;
    const std::uint32_t value = background.red() | background.green() << 8 | background.blue() << 16;
    return PackedCell{}.withText(Kind::colorBlank, value, WidthState::narrow);
}

Attribute::Color blankBackground(PackedCell cell) {
    const auto byte = [&](int shift) { return static_cast<std::uint8_t>(cell.value() >> shift); };
    if (cell.kind() == PackedCell::Kind::paletteBlank) return Attribute::Color::ansi256(byte(0));
    return Attribute::Color::trueColor(byte(0), byte(8), byte(16));
}

bool isBackgroundBlank(PackedCell cell) {
    return cell.kind() >= PackedCell::Kind::paletteBlank;
}

/// Beyond its capacity an arena has a little room for common colours, as far as there are numbers: a picture
/// made of characters can use up all others, and later text shall be coloured all the same.
bool hasRoomFor(const Attribute& attribute, std::int64_t count, std::int64_t capacity) {
    if (count <= capacity) return true;
    return count <= std::min(capacity + capacity / 16, mostAttributes) &&
           attribute == inCommonColors(attribute);
}

} // namespace

std::string cellText(std::u32string_view scalars) {
    if (!std::ranges::all_of(scalars, isUnicodeScalar)) return " ";
    std::string text;
    for (const char32_t scalar : scalars) platform::appendScalar(text, scalar);
    return text;
}

CellArena::CellArena(Capacity capacity)
    : capacity_{std::clamp<std::int64_t>(capacity.attributes, 0, mostAttributes),
                std::clamp<std::int64_t>(capacity.graphemes, 0, PackedCell::maxValue)},
      identity_(nextIdentity()) {}

std::optional<std::uint16_t> CellArena::internUncached(const Attribute& attribute) {
    if (snapshotSource_ != 0) return std::nullopt;
    if (attributeSlots_.size() < 2 * attributes_.size()) growAttributeSlots();
    const AttributeKey key(attribute);
    std::uint16_t& identifier = attributeSlot(key);
    if (identifier == 0) {
        if (!hasRoomFor(attribute, attributeCount(), capacity_.attributes)) return std::nullopt;
        identifier = static_cast<std::uint16_t>(attributes_.size());
        attributes_.push_back(attribute);
    }
    if (attributeCache_.empty()) attributeCache_.resize(cacheSize);
    attributeCache_[key.cacheIndex()] = {key, identifier};
    return identifier;
}

/// Where the attribute's number stands, or the free place where it belongs.
std::uint16_t& CellArena::attributeSlot(const AttributeKey& key) {
    const std::size_t mask = attributeSlots_.size() - 1;
    std::size_t at = key.hash() >> 32 & mask;
    while (attributeSlots_[at] != 0 && AttributeKey(attributes_[attributeSlots_[at]]) != key)
        at = (at + 1) & mask;
    return attributeSlots_[at];
}

void CellArena::growAttributeSlots() {
    constexpr std::size_t smallest = 64;
    attributeSlots_.assign(std::max(smallest, attributeSlots_.size() * 2), 0);
    for (std::size_t i = 1; i < attributes_.size(); ++i)
        attributeSlot(AttributeKey(attributes_[i])) = static_cast<std::uint16_t>(i);
}

std::optional<std::uint32_t> CellArena::internUncached(std::u32string_view scalars) {
    scalars = scalars.substr(0, maximumClusterLength);
    const auto known = graphemeIdentifiers_.find(scalars);
    const std::optional<std::uint32_t> number =
        known != graphemeIdentifiers_.end() ? known->second : addGrapheme(scalars);
    if (number && scalars.size() == 2) {
        if (pairCache_.empty()) pairCache_.resize(cacheSize);
        pairCache_[CachedPair::index(scalars)] = {scalars[0], scalars[1], *number};
    }
    return number;
}

std::optional<std::uint32_t> CellArena::addGrapheme(std::u32string_view scalars) {
    if (snapshotSource_ != 0 || scalars.empty() || graphemeCount_ >= capacity_.graphemes) return std::nullopt;
    const auto slot = static_cast<std::size_t>(graphemeCount_);
    if (slot / blockSize == graphemeBlocks_.size())
        graphemeBlocks_.push_back(std::make_shared<GraphemeBlock>());
    std::u32string& stored = (*graphemeBlocks_[slot / blockSize])[slot % blockSize];
    stored = scalars;
    const auto number = static_cast<std::uint32_t>(++graphemeCount_);
    graphemeIdentifiers_.emplace(stored, number);
    return number;
}

std::optional<PackedCell> CellArena::pack(const CharData& cell) {
    const PackedCell undecorated = PackedCell::decorated(
        {.payload = cell.payload.code, .content = cell.semanticContent, .isProtected = cell.isProtected});
    if (cell.isSimpleRune()) {
        if (!isUnicodeScalar(cell.code)) return std::nullopt;
        if (cell.code == 0 && isPlainBackground(cell.attribute))
            if (const auto blank = backgroundBlank(cell.attribute.bg))
                return undecorated.withText(blank->kind(), blank->value(), cell.widthState);
    }
    const PackedCell decoration{undecorated.raw | std::uint64_t{internAttribute(cell.attribute).value_or(0)}
                                                      << PackedCell::attributeShift};
    if (cell.isSimpleRune()) return decoration.withText(PackedCell::Kind::scalar, cell.code, cell.widthState);
    return withScalars(decoration, cell.graphemeScalarValues, cell.widthState);
}

PackedCell CellArena::withScalars(PackedCell decoration, std::u32string_view scalars, WidthState width) {
    if (scalars.size() == 1) return decoration.withText(PackedCell::Kind::scalar, scalars.front(), width);
    if (const auto number = internGrapheme(scalars))
        return decoration.withText(PackedCell::Kind::cluster, *number, width);
    const auto first = std::ranges::find_if(scalars, isUnicodeScalar);
    return decoration.withText(PackedCell::Kind::scalar, first == scalars.end() ? replacement : *first,
                               width);
}

CharData CellArena::unpack(PackedCell cell) const {
    CharData data{.code = leadingScalar(cell),
                  .widthState = cell.widthState(),
                  .semanticContent = cell.content(),
                  .isProtected = cell.isProtected(),
                  .payload = {cell.payload()},
                  .attribute = attribute(cell)};
    if (cell.kind() == PackedCell::Kind::cluster) data.graphemeScalarValues = scalars(cell);
    return data;
}

PackedCell CellArena::blankCell(const Attribute& attribute) {
    if (isPlainBackground(attribute))
        if (const auto blank = backgroundBlank(attribute.bg)) return *blank;
    return PackedCell::decorated({.attribute = internAttribute(attribute).value_or(0)});
}

std::optional<PackedCell> CellArena::replacingScalars(PackedCell cell, std::u32string_view scalars,
                                                      WidthState width) {
    if (scalars.empty() || !std::ranges::all_of(scalars, isUnicodeScalar)) return std::nullopt;
    if (!isBackgroundBlank(cell)) return withScalars(cell.withoutText(), scalars, width);
    if (scalars == std::u32string_view(U"\0", 1)) return cell.withText(cell.kind(), cell.value(), width);
    const std::uint64_t attributeNumber = internAttribute(attribute(cell)).value_or(0);
    return withScalars({cell.withoutText().raw | attributeNumber << PackedCell::attributeShift}, scalars,
                       width);
}

PackedCell CellArena::adopt(PackedCell cell, const CellArena& from) {
    if (isBackgroundBlank(cell)) return cell;
    constexpr std::uint64_t attributeMask = std::uint64_t{0xFFFF} << PackedCell::attributeShift;
    const std::uint64_t number = internAttribute(from.attribute(cell.attribute())).value_or(0);
    const PackedCell adopted{(cell.raw & ~attributeMask) | number << PackedCell::attributeShift};
    if (cell.kind() == PackedCell::Kind::scalar) return adopted;
    return withScalars(adopted, from.scalars(cell), cell.widthState());
}

Attribute CellArena::attribute(PackedCell cell) const {
    if (!isBackgroundBlank(cell)) return attribute(cell.attribute());
    return {.bg = blankBackground(cell)};
}

const std::u32string* CellArena::cluster(std::uint32_t number) const {
    if (number == 0 || number > graphemeCount_) return nullptr;
    return &(*graphemeBlocks_[(number - 1) / blockSize])[(number - 1) % blockSize];
}

std::u32string CellArena::scalars(PackedCell cell) const {
    if (isBackgroundBlank(cell)) return {};
    if (cell.kind() == PackedCell::Kind::scalar) return {static_cast<char32_t>(cell.value())};
    const std::u32string* stored = cluster(cell.value());
    return stored ? *stored : std::u32string();
}

char32_t CellArena::leadingScalar(PackedCell cell) const {
    if (cell.kind() == PackedCell::Kind::scalar) return cell.value();
    const std::u32string* stored = cell.kind() == PackedCell::Kind::cluster ? cluster(cell.value()) : nullptr;
    return stored ? stored->front() : 0;
}

char32_t CellArena::lastScalar(PackedCell cell) const {
    const std::u32string_view cluster = clusterScalars(cell);
    return cluster.empty() ? leadingScalar(cell) : cluster.back();
}

std::string CellArena::text(PackedCell cell) const {
    if (cell.kind() != PackedCell::Kind::cluster) {
        const char32_t scalar = leadingScalar(cell);
        return cellText({&scalar, 1});
    }
    const std::u32string* stored = cluster(cell.value());
    return stored ? cellText(*stored) : " ";
}

std::shared_ptr<CellArena> CellArena::makeSnapshotCopy() const {
    auto copy = std::make_shared<CellArena>(capacity_);
    copy->snapshotSource_ = identity_;
    copy->refreshSnapshotCopy(*this);
    return copy;
}

bool CellArena::refreshSnapshotCopy(const CellArena& source) {
    if (snapshotSource_ != source.identity_) return false;
    attributes_.insert(attributes_.end(), source.attributes_.begin() + attributeCount(),
                       source.attributes_.end());
    graphemeBlocks_.insert(graphemeBlocks_.end(),
                           source.graphemeBlocks_.begin() + std::ssize(graphemeBlocks_),
                           source.graphemeBlocks_.end());
    graphemeCount_ = source.graphemeCount_;
    return true;
}

bool CellArena::isSnapshotCopy(const CellArena& source) const {
    return snapshotSource_ == source.identity_ && attributeCount() >= source.attributeCount() &&
           graphemeCount_ >= source.graphemeCount_;
}

} // namespace cobaltine
