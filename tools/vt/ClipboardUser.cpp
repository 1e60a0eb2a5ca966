/*
 * Translates between the clipboard's permission types and what a test reads and writes: a word
 * becomes the user's answer, and a program's request becomes a JSON event.
 */
#include "tools/vt/ClipboardUser.h"

#include "tools/vt/Command.h"
#include "tools/vt/ScreenObject.h"

#include <QJsonArray>

namespace vt {

using namespace cobaltine;

KittyClipboardPermissionResult parseClipboardAnswer(std::string_view text) {
    if (text == "allow") return {.allowed = true};
    if (text == "remember") return {.allowed = true, .rememberPassword = true};
    if (text == "deny") return {};
    // Other words, also in capitals, are refused rather than taken as a denial.
    throw BadArguments("an answer is allow, remember or deny, not '" + std::string(text) + "'");
}

QJsonObject clipboardQuestion(const KittyClipboardPermissionRequest& request) {
    QJsonArray types;
    // Types and the name come from the program, so both pass through utf8Text() before they enter
    // the JSON.
    for (const std::string& type : request.mimeTypes) types.append(utf8Text(type));
    return {{"event", "clipboardQuestion"},
            {"direction", request.direction == KittyClipboardAccess::read ? "read" : "write"},
            {"location", request.location == KittyClipboardLocation::primary ? "primary" : "standard"},
            {"name", utf8Text(request.name)},
            {"types", types},
            {"canRemember", request.canRememberPassword}};
}

} // namespace vt
