/*
 * Answers small questions about the text of a key: whether it types something, whether it is
 * printable, what its first or only scalar is, and which control byte belongs to a character.
 * Texts are read scalar by scalar with platform::takeScalar, which shortens the view it is given.
 */
#include "engine/process/KeyText.h"

#include "platform/KeyEvent.h"
#include "platform/Text.h"

namespace cobaltine {

bool typesNothing(std::string_view characters) {
    const auto first = firstScalar(characters);
    // Only the first scalar is looked at; the rest of the text does not matter.
    return !first || platform::KeyCharacter::contains(*first);
}

bool isPrintableText(std::string_view text) {
    if (text.empty()) return false;
    while (!text.empty()) {
        // Each call takes one scalar off the front, so the loop ends with the text; one control
        // character anywhere is enough to fail.
        if (isControlCharacter(platform::takeScalar(text))) return false;
    }
    return true;
}

std::optional<char32_t> firstScalar(std::string_view text) {
    if (text.empty()) return std::nullopt;
    return platform::takeScalar(text);
}

std::optional<char32_t> singleScalar(std::string_view text) {
    if (text.empty()) return std::nullopt;
    const char32_t scalar = platform::takeScalar(text);
    // Anything left after one scalar means there were more: a letter with a separate combining
    // accent gives none.
    if (!text.empty()) return std::nullopt;
    return scalar;
}

std::optional<char> controlByte(char32_t character) {
    const bool isLetter =
        (character >= U'a' && character <= U'z') || (character >= U'A' && character <= U'Z');
    // The low five bits are the same for both cases: 'c' (0x63) and 'C' (0x43) both give 0x03.
    if (isLetter) return static_cast<char>(character & 0x1F);
    // Beside letters, some signs and digits have a control byte; 0, 1 and 9 stay themselves. For
    // the rest the caller must find another form.
    switch (character) {
    case U' ':
    case U'@':
    case U'2': return '\x00';
    case U'[':
    case U'3': return '\x1b';
    case U'\\':
    case U'4': return '\x1c';
    case U']':
    case U'5': return '\x1d';
    case U'^':
    case U'~':
    case U'6': return '\x1e';
    case U'_':
    case U'/':
    case U'7': return '\x1f';
    case U'?':
    case U'8': return '\x7f';
    case U'0':
    case U'1':
    case U'9': return static_cast<char>(character);
    default: return std::nullopt;
    }
}

std::optional<char> controlByte(char32_t key, std::optional<char32_t> baseLayoutKey) {
    // The Cyrillic letter on the place of C (U+0441) gives 0x03 by its base key. An ASCII key
    // counts by its own character, even if the base key differs.
    return key >= 0x80 && baseLayoutKey ? controlByte(*baseLayoutKey) : controlByte(key);
}

} // namespace cobaltine
