/*
 * Turns the text of one graphics command into a control structure and a payload. The part before
 * the first ";" is split at commas into items of a letter, "=" and a value, and each value is
 * checked by the kind of its key. Accepted values wait in a table indexed by letter, from which
 * the structure is filled with defaults for absent keys. A malformed item doesn't stop the
 * reading; it only marks the result as invalid, so that the other items can still serve for an
 * answer.
 */
#include "engine/graphics/KittyGraphicsControl.h"

#include <algorithm>
#include <array>
#include <charconv>
#include <limits>
#include <string_view>

namespace cobaltine {

namespace {

// These three lists decide how a value is read. A key in none of them is skipped, so a new key has
// to be entered here too.
constexpr std::string_view letterKeys = "adot";
constexpr std::string_view unsignedKeys = "CINOPQSUXYcfhimpqrsvwxy";
constexpr std::string_view signedKeys = "HVz";
// Enough for "-2147483648", sign included, and too few to overflow 64 bits. Leading zeros count as
// well.
constexpr std::size_t mostDigits = 11;

bool isLetter(char character) {
    return (character >= 'a' && character <= 'z') || (character >= 'A' && character <= 'Z');
}

/// Digits only, with a sign where the range has room for one.
std::optional<std::int64_t> numberBetween(std::string_view text, std::int64_t lowest, std::int64_t highest) {
    if (text.size() > mostDigits) return std::nullopt;
    // from_chars takes a minus but no plus. "+-5" keeps its plus and so fails, instead of passing
    // as -5.
    if (lowest < 0 && text.starts_with('+') && !text.starts_with("+-")) text.remove_prefix(1);
    std::int64_t number = 0;
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
    if (error != std::errc() || end != text.data() + text.size()) return std::nullopt;
    // The range test alone would let "-0" through for an unsigned key. The text can't be empty
    // here, since from_chars has found a number.
    if (text[0] == '-' && lowest >= 0) return std::nullopt;
    if (number < lowest || number > highest) return std::nullopt;
    return number;
}

// A letter is stored as its character code, and letter() turns it back.
std::optional<std::int64_t> parseValue(char key, std::string_view text) {
    if (letterKeys.contains(key))
        return text.size() == 1 && isLetter(text[0]) ? std::optional<std::int64_t>(text[0]) : std::nullopt;
    if (signedKeys.contains(key))
        return numberBetween(text, std::numeric_limits<std::int32_t>::min(),
                             std::numeric_limits<std::int32_t>::max());
    return numberBetween(text, 0, std::numeric_limits<std::uint32_t>::max());
}

/// The value of each key, by its letter.
class Items {
  public:
    /// Everything up to the first ";". False when an item is malformed.
    bool read(std::string_view text) {
        bool isValid = true;
        while (!text.empty()) {
            const std::size_t end = std::min(text.find(','), text.size());
            // Empty items, as in "a=t,,i=5", are passed over. The &= still reads an item after an
            // earlier one has failed.
            if (end > 0) isValid &= readItem(text.substr(0, end));
            // The last item has no comma behind it, hence the cap at what is left.
            text.remove_prefix(std::min(end + 1, text.size()));
        }
        return isValid;
    }

    // The key must be below 128. readItem ensures this for what it stores by taking only ASCII
    // letters.
    std::optional<std::int64_t> find(char key) const { return values_[static_cast<std::size_t>(key)]; }
    std::int64_t number(char key, std::int64_t otherwise = 0) const { return find(key).value_or(otherwise); }
    std::optional<char> letter(char key) const {
        const auto value = find(key);
        return value ? std::optional(static_cast<char>(*value)) : std::nullopt;
    }
    // A name of 0 counts as not given. The cast loses nothing as long as the key is an unsigned
    // one.
    std::optional<std::uint32_t> name(char key) const {
        const std::int64_t value = number(key);
        return value == 0 ? std::nullopt : std::optional(static_cast<std::uint32_t>(value));
    }

  private:
    bool readItem(std::string_view item) {
        // The shortest item is like "i=5"; "i=" is malformed.
        if (item.size() < 3 || item[1] != '=' || !isLetter(item[0])) return false;
        const char key = item[0];
        if (!letterKeys.contains(key) && !unsignedKeys.contains(key) && !signedKeys.contains(key))
            return true; // of a protocol to come
        const auto value = parseValue(key, item.substr(2));
        // Of a repeated key the last good value stays: "i=5,i=x" keeps 5, yet makes the command
        // invalid.
        if (value) values_[static_cast<std::size_t>(key)] = value;
        return value.has_value();
    }

    std::array<std::optional<std::int64_t>, 128> values_;
};

} // namespace

ParsedKittyGraphicsCommand parseKittyGraphicsCommand(Bytes command) {
    const std::string_view text(reinterpret_cast<const char*>(command.data()), command.size());
    // Without a ";" everything is control data, and the payload comes out empty because its start
    // is capped at the end of the command.
    const std::size_t end = std::min(text.find(';'), text.size());
    Items items;
    const bool isValid = items.read(text.substr(0, end));
    // Read ahead, as "more" below depends on it: m=1 counts only with transmission 'd', and
    // otherwise the command stands alone.
    const char transmission = items.letter('t').value_or('d');
    return {.control = {.action = items.letter('a').value_or('t'),
                        .suppressResponses = static_cast<int>(std::min<std::int64_t>(items.number('q'), 2)),
                        .format = items.number('f', 32),
                        .transmission = transmission,
                        .width = items.number('s'),
                        .height = items.number('v'),
                        .cropX = items.number('x'),
                        .cropY = items.number('y'),
                        .cropWidth = items.number('w'),
                        .cropHeight = items.number('h'),
                        .dataSize = items.number('S'),
                        .dataOffset = items.number('O'),
                        .imageId = items.name('i'),
                        .imageNumber = items.name('I'),
                        .placementId = items.name('p'),
                        .parentImageId = items.name('P'),
                        .parentPlacementId = items.name('Q'),
                        .offsetH = items.number('H'),
                        .offsetV = items.number('V'),
                        .pixelOffsetX = items.number('X'),
                        .pixelOffsetY = items.number('Y'),
                        .unicodePlaceholder = items.number('U'),
                        .zIndex = items.number('z'),
                        .more = items.number('m') >= 1 && transmission == 'd',
                        .compression = items.letter('o'),
                        .columns = items.number('c'),
                        .rows = items.number('r'),
                        .cursorPolicy = items.number('C'),
                        .deleteMode = items.letter('d'),
                        .usage = items.number('N'),
                        .invalidControl = !isValid},
            .payload = command.subspan(std::min(end + 1, command.size()))};
}

} // namespace cobaltine
