#pragma once

#include "platform/OptionSet.h"

#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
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

constexpr KittyClipboardCapability capability(KittyClipboardAccess direction,
                                              KittyClipboardLocation location) {
    const bool isPrimary = location == KittyClipboardLocation::primary;
    if (direction == KittyClipboardAccess::read)
        return isPrimary ? KittyClipboardCapability::primaryRead : KittyClipboardCapability::standardRead;
    return isPrimary ? KittyClipboardCapability::primaryWrite : KittyClipboardCapability::standardWrite;
}

struct KittyClipboardRepresentation {
    std::string mimeType;
    /// Never null. All names of one content share its bytes.
    std::shared_ptr<const std::vector<std::uint8_t>> data;

    bool operator==(const KittyClipboardRepresentation& other) const {
        return mimeType == other.mimeType && *data == *other.data;
    }
};

struct KittyClipboardAlias {
    std::string name;
    std::string target;

    bool operator==(const KittyClipboardAlias&) const = default;
};

struct KittyClipboardWriteContent {
    std::vector<KittyClipboardRepresentation> representations;
    std::vector<KittyClipboardAlias> aliases;

    /// Each alias as a representation of its own, for clipboards that know none. They share their bytes.
    std::vector<KittyClipboardRepresentation> flattened() const;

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

/// What lies on a clipboard at the moment of a paste.
struct TerminalClipboardSnapshot {
    KittyClipboardLocation location = KittyClipboardLocation::standard;
    std::vector<std::string> mimeTypes;
    std::uint64_t identity = 0;         ///< for the host alone
    std::optional<double> expiresAfter; ///< in seconds
    /// Returns whether the completion will be called.
    std::function<bool(std::string_view mimeType, std::function<void(KittyClipboardReadResult)> completion)>
        read;
};

struct TerminalPasteRequest {
    std::optional<std::string> text;
    std::optional<TerminalClipboardSnapshot> snapshot;
    /// The host notes it as the user's input when it really goes to the program, which may be never.
    bool isNotedByHost = false;
};

enum class TerminalPasteResult {
    eventSent, ///< the program was told what it can read
    textSent,
    rejected, ///< the text isn't safe to paste
    failed,   ///< there was nothing to send
};

} // namespace cobaltine
