#pragma once

#include "engine/graphics/KittyClipboard.h"
#include "engine/graphics/KittyClipboardMetadata.h"

#include <optional>
#include <span>
#include <string>
#include <string_view>

namespace cobaltine {

// What the clipboard protocol answers. An answer of several messages is one text, so that no other comes
// between.

/// Everything about a write is told as "write".
std::string kittyClipboardStatusReply(const KittyClipboardMetadata& request, std::string_view status);
std::string_view statusWord(KittyClipboardWriteResult result);

struct KittyClipboardReplyHead {
    std::optional<KittyClipboardLocation> location;
    std::string_view id;
    std::string_view password;
};
/// Which types there are.
std::string kittyClipboardTypesReply(std::span<const std::string> types, const KittyClipboardReplyHead& head);
std::string kittyClipboardDataReply(std::string_view id, std::span<const KittyClipboardRepresentation> found);

} // namespace cobaltine
