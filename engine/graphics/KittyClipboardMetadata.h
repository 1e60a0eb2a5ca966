#pragma once

#include "engine/graphics/KittyClipboard.h"

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace cobaltine {

enum class KittyClipboardOperation : std::uint8_t { read, write, writeData, writeAlias };

/// What stands before the data of a clipboard request.
struct KittyClipboardMetadata {
    KittyClipboardOperation operation = KittyClipboardOperation::read;
    /// False when a value makes no sense. Operation and id count all the same: writes are told so.
    bool isValid = true;
    std::string id; ///< as answers may repeat it
    KittyClipboardLocation location = KittyClipboardLocation::standard;
    std::string mime = {};
    std::string name = {};
    std::string password = {};

    /// None without an operation.
    static std::optional<KittyClipboardMetadata> parse(std::string_view text);
};

bool isValidKittyClipboardMimeType(std::string_view name);
std::string asciiLowercased(std::string_view text);
/// The pieces between runs of white space.
std::vector<std::string_view> wordsOf(std::string_view text);

} // namespace cobaltine
