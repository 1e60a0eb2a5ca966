/*
 * Turns base64 text that arrives in pieces into bytes, keeping an unfinished group between calls.
 * Whole groups of four go through lookup tables in append; everything else, such as padding or a
 * group cut by the end of a piece, goes to take one character at a time. Both write through a
 * pointer into bytes_, which append enlarges beforehand and trims afterwards.
 */
#include "engine/graphics/KittyClipboardBase64Decoder.h"

#include <array>

namespace cobaltine {
namespace {

constexpr std::string_view alphabet = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/";
// A group fills only the low 24 bits, so bit 31 is free as a mark. It survives the OR of four
// lookups, and one test covers them all.
constexpr std::uint32_t noValue = 0x80000000;

/// What each character adds to a group, for each of its four places.
constexpr auto places = [] {
    std::array<std::array<std::uint32_t, 256>, 4> table;
    for (auto& place : table) place.fill(noValue);
    for (std::uint32_t value = 0; value < alphabet.size(); ++value)
        for (std::size_t place = 0; place < 4; ++place)
            table[place][static_cast<unsigned char>(alphabet[value])] = value << (18 - 6 * place);
    return table;
}();

std::uint32_t bitsAt(std::size_t place, char character) {
    return places[place][static_cast<unsigned char>(character)];
}

void store(std::uint32_t group, int count, std::uint8_t*& end) {
    for (int i = 0; i < count; ++i) *end++ = static_cast<std::uint8_t>(group >> (16 - 8 * i));
}

} // namespace

auto KittyClipboardBase64Decoder::append(std::string_view text, std::size_t limit) -> Result {
    const std::size_t before = bytes_.size();
    if (before > limit) return Result::tooLarge;
    // Room for the most that can come: 5 characters after 3 held over make (5 + 3) / 4 * 3 = 6
    // bytes. bytes_ mustn't be resized while end points into it.
    bytes_.resize(before + (text.size() + 3) / 4 * 3);
    std::uint8_t* end = bytes_.data() + before;
    while (!text.empty()) {
        if (count_ == 0 && text.size() >= 4) {
            const std::uint32_t group =
                bitsAt(0, text[0]) | bitsAt(1, text[1]) | bitsAt(2, text[2]) | bitsAt(3, text[3]);
            if (!(group & noValue)) {
                store(group, 3, end);
                text.remove_prefix(4);
                continue;
            }
        }
        if (!take(text.front(), end)) {
            bytes_.resize(before);
            return Result::invalid;
        }
        text.remove_prefix(1);
    }
    const auto size = static_cast<std::size_t>(end - bytes_.data());
    bytes_.resize(size > limit ? before : size);
    return size > limit ? Result::tooLarge : Result::ok;
}

bool KittyClipboardBase64Decoder::take(char character, std::uint8_t*& end) {
    if (character == '=') {
        // One byte takes two characters, so padding can't come earlier.
        if (count_ < 2) return false;
        ++padding_;
    } else {
        const std::uint32_t bits = bitsAt(static_cast<std::size_t>(count_), character);
        if (padding_ > 0 || (bits & noValue)) return false;
        group_ |= bits;
    }
    if (++count_ < 4) return true;
    const int bytes = 3 - padding_;
    // With one '=' the group yields 2 bytes and the mask is 0xFF, the bits that must be zero.
    const std::uint32_t unused = (std::uint32_t{1} << (24 - 8 * bytes)) - 1;
    if (group_ & unused) return false;
    store(group_, bytes, end);
    group_ = 0;
    count_ = padding_ = 0;
    return true;
}

std::optional<std::string> KittyClipboardBase64Decoder::decoded(std::string_view text, std::size_t limit) {
    KittyClipboardBase64Decoder decoder;
    if (decoder.append(text, limit) != Result::ok || !decoder.isComplete()) return std::nullopt;
    return std::string(decoder.bytes_.begin(), decoder.bytes_.end());
}

} // namespace cobaltine
