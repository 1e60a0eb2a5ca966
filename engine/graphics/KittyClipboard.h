#pragma once

#include "platform/OptionSet.h"

#include <cstdint>
#include <string>
#include <variant>
#include <vector>

namespace cobaltine {

/// Which clipboard a program means: the one of copy and paste, or the primary selection.
enum class KittyClipboardLocation { standard, primary };

/// What the host allows a terminal at all.
enum class KittyClipboardAccess : std::uint8_t { read = 1, write = 2 };
using KittyClipboardPolicy = platform::OptionSet<KittyClipboardAccess>;

/// What the host can do at the moment.
enum class KittyClipboardCapability : std::uint8_t {
    standardRead = 1,
    standardWrite = 2,
    primaryRead = 4,
    primaryWrite = 8,
};
using KittyClipboardCapabilities = platform::OptionSet<KittyClipboardCapability>;

struct KittyClipboardRepresentation {
    std::string mimeType;
    std::vector<std::uint8_t> data;

    bool operator==(const KittyClipboardRepresentation&) const = default;
};

struct KittyClipboardAlias {
    std::string name;
    std::string target;

    bool operator==(const KittyClipboardAlias&) const = default;
};

struct KittyClipboardWriteContent {
    std::vector<KittyClipboardRepresentation> representations;
    std::vector<KittyClipboardAlias> aliases;

    bool operator==(const KittyClipboardWriteContent&) const = default;
};

enum class KittyClipboardReadFailure { unavailable, denied, busy };
/// The bytes of one representation, or why there are none.
using KittyClipboardReadResult = std::variant<std::vector<std::uint8_t>, KittyClipboardReadFailure>;

enum class KittyClipboardWriteResult { success, denied, unsupported, busy, invalidData, ioError, tooLarge };

/// What the user is asked before a program reads or writes.
struct KittyClipboardPermissionRequest {
    KittyClipboardAccess direction = KittyClipboardAccess::read;
    KittyClipboardLocation location = KittyClipboardLocation::standard;
    std::string name; ///< as the program calls itself
    std::vector<std::string> mimeTypes;
    bool canRememberPassword = false;
};

struct KittyClipboardPermissionResult {
    bool allowed = false;
    bool rememberPassword = false; ///< the same password needs no question next time
};

} // namespace cobaltine
