#pragma once

#include "engine/graphics/KittyClipboard.h"

#include <QJsonObject>
#include <string_view>

namespace vt {

/// The user whom programs ask for the clipboard: "allow", "remember" (the password, too) or "deny" is the
/// answer to every question.
cobaltine::KittyClipboardPermissionResult parseClipboardAnswer(std::string_view text);

QJsonObject clipboardQuestion(const cobaltine::KittyClipboardPermissionRequest& request);

constexpr cobaltine::KittyClipboardPolicy anyClipboardUse{cobaltine::KittyClipboardAccess::read,
                                                          cobaltine::KittyClipboardAccess::write};
constexpr auto anyClipboard = cobaltine::KittyClipboardCapabilities::fromRaw(15);

} // namespace vt
