/*
 * Asks UntrustedTerminalLink about each argument and prints its decision, the reason for a denial
 * and the text to display as one line of JSON. The exit status is 0 whatever the decisions are, so
 * a caller has to read the output.
 */
#include "tools/vt/Link.h"

#include "engine/selection/UntrustedTerminalLink.h"
#include "tools/vt/ScreenObject.h"

#include <QJsonDocument>
#include <QJsonObject>
#include <cstdio>

namespace vt {

namespace {

using cobaltine::UntrustedTerminalLink;

const char* reasonName(UntrustedTerminalLink::DenialReason reason) {
    // Indexed by the enum's value, so the names must keep the order of DenialReason, and a new
    // reason needs a name here.
    constexpr const char* names[] = {"malformedURL",     "unsafeCharacters", "invalidWebURL",
                                     "inaccessibleFile", "unsafeFile",       "blockedByHost"};
    return names[static_cast<std::size_t>(reason)];
}

QJsonObject linkObject(const UntrustedTerminalLink& target) {
    constexpr const char* decisions[] = {"allow", "confirm", "deny"};
    // Kept in a local because denial points into it. The variant's index picks the name, so the
    // names follow the order of its alternatives; the reason is null unless the link is denied.
    const UntrustedTerminalLink::Decision decision = target.decision();
    const auto* denial = std::get_if<UntrustedTerminalLink::Deny>(&decision);
    return {{"link", utf8Text(target.string)},
            {"decision", decisions[decision.index()]},
            {"reason", denial ? QJsonValue(reasonName(denial->reason)) : QJsonValue::Null},
            {"display", utf8Text(target.displayText())}};
}

int run(Arguments arguments) {
    if (arguments.empty()) throw BadArguments("which link?");
    for (const std::string_view argument : arguments) {
        const QJsonObject object = linkObject({.string = std::string(argument)});
        std::puts(QJsonDocument(object).toJson(QJsonDocument::Compact).constData());
    }
    return 0;
}

} // namespace

const Command link{"link", "LINK...", run};

} // namespace vt
