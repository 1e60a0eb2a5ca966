/*
 * Turns the colon-separated key=value text at the head of a clipboard request into typed metadata,
 * and offers small helpers for type names and word lists. Fields splits the text into views, then
 * parse looks up the operation, cleans the id and decodes the base64 values. Without a known
 * operation there is no result; a malformed field, location or value only clears isValid, so that
 * a caller can still answer with operation and id.
 */
#include "engine/graphics/KittyClipboardMetadata.h"

#include "engine/graphics/KittyClipboardBase64Decoder.h"
#include "platform/Text.h"

#include <algorithm>
#include <utility>

namespace cobaltine {
namespace {

constexpr std::size_t longestId = 512;
constexpr std::size_t longestValue = 4096;

constexpr std::pair<std::string_view, KittyClipboardOperation> operations[] = {
    {"read", KittyClipboardOperation::read},
    {"write", KittyClipboardOperation::write},
    {"wdata", KittyClipboardOperation::writeData},
    {"walias", KittyClipboardOperation::writeAlias},
};

bool isLetterOrDigit(char character) {
    return (character >= 'a' && character <= 'z') || (character >= 'A' && character <= 'Z') ||
           (character >= '0' && character <= '9');
}

// Answers repeat the id, so separators and control characters are dropped: "a;b:c" becomes "abc".
// The limit counts kept characters only.
std::string cleanedId(std::string_view id) {
    std::string cleaned;
    for (const char character : id) {
        if (!isLetterOrDigit(character) && !std::string_view("+-._").contains(character)) continue;
        cleaned += character;
        if (cleaned.size() == longestId) break;
    }
    return cleaned;
}

/// Each key's last value.
struct Fields {
    std::string_view type;
    std::string_view location;
    std::string_view id;
    std::string_view mime;
    std::string_view name;
    std::string_view password;
    bool areWellFormed = true;

    explicit Fields(std::string_view text) {
        const std::pair<std::string_view, std::string_view*> keys[] = {
            {"type", &type}, {"loc", &location}, {"id", &id},
            {"mime", &mime}, {"name", &name},    {"pw", &password},
        };
        // The bound is <= so that an empty text or a trailing ':' still yields an empty field,
        // which has no '=' and makes the text malformed. After the last field, start is size + 1
        // and the loop ends.
        for (std::size_t start = 0; start <= text.size();) {
            const std::size_t end = std::min(text.find(':', start), text.size());
            const std::string_view field = text.substr(start, end - start);
            start = end + 1;
            // Only the first '=' divides, so base64 padding stays in the value: "mime=YQ==" gives
            // "YQ==". Unknown keys are no fault.
            const std::size_t equals = field.find('=');
            if (equals == field.npos) {
                areWellFormed = false;
                continue;
            }
            for (const auto& [key, value] : keys)
                if (field.substr(0, equals) == key) *value = field.substr(equals + 1);
        }
    }
};

bool readText(std::string_view base64, std::string& text) {
    // An absent or empty value is no fault and leaves the text as it was.
    if (base64.empty()) return true;
    auto decoded = KittyClipboardBase64Decoder::decoded(base64, longestValue);
    if (!decoded || !platform::isValidUtf8(*decoded)) return false;
    text = std::move(*decoded);
    return true;
}

} // namespace

std::optional<KittyClipboardMetadata> KittyClipboardMetadata::parse(std::string_view text) {
    const Fields fields(text);
    const auto* operation = std::ranges::find(operations, fields.type,
                                              &std::pair<std::string_view, KittyClipboardOperation>::first);
    if (operation == std::end(operations)) return std::nullopt;
    KittyClipboardMetadata metadata{.operation = operation->second, .id = cleanedId(fields.id)};
    if (fields.location == "primary") metadata.location = KittyClipboardLocation::primary;
    // Evaluation stops at the first fault, so values after it stay empty in invalid metadata.
    metadata.isValid = fields.areWellFormed && (fields.location.empty() || fields.location == "primary") &&
                       readText(fields.mime, metadata.mime) && readText(fields.name, metadata.name) &&
                       readText(fields.password, metadata.password);
    return metadata;
}

bool isValidKittyClipboardMimeType(std::string_view name) {
    const std::size_t slash = name.find('/');
    // The size check comes first because size() - 1 would wrap for an empty name. Without a slash,
    // npos fails the upper bound. The shortest name that passes is like "a/b".
    return name.size() >= 3 && name.size() <= 255 && slash > 0 && slash < name.size() - 1 &&
           std::ranges::count(name, '/') == 1 &&
           std::ranges::all_of(
               name,
               [](char character) {
                   return isLetterOrDigit(character) || std::string_view("/!#$&+-.^_").contains(character);
               });
}

std::string asciiLowercased(std::string_view text) {
    std::string lower(text);
    for (char& character : lower)
        if (character >= 'A' && character <= 'Z') character = static_cast<char>(character + 'a' - 'A');
    return lower;
}

// The words are views into the text, which has to outlive them.
std::vector<std::string_view> wordsOf(std::string_view text) {
    constexpr std::string_view spaces = " \t\n\v\f\r";
    std::vector<std::string_view> words;
    for (std::size_t start = text.find_first_not_of(spaces); start != text.npos;) {
        const std::size_t end = std::min(text.find_first_of(spaces, start), text.size());
        words.push_back(text.substr(start, end - start));
        start = text.find_first_not_of(spaces, end);
    }
    return words;
}

} // namespace cobaltine
