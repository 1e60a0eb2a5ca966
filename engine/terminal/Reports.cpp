/*
 * Answers what programs ask about the terminal: its status, the cursor's position, its attributes
 * and its version. cmdDeviceStatus() separates plain from private questions by the collected
 * prefix. Private ones are tried first against the answers that have to be worked out and then
 * against a table of fixed ones. A question that matches nothing gets no reply.
 */
#include "engine/model/CobaltineBuildInfo.h"
#include "engine/reports/OscServices.h"
#include "engine/terminal/ControlFunctions.h"
#include "engine/terminal/Dispatch.h"
#include "engine/terminal/Terminal.h"

#include <algorithm>

namespace cobaltine {

namespace {

// `answer` lacks the introducer, which sendCsi() puts in front.
struct FixedAnswer {
    std::int64_t question;
    std::string_view answer;
};

constexpr FixedAnswer fixedAnswers[] = {
    {15, "?10n"},       // the printer is ready
    {25, "?21n"},       // user-defined keys are locked
    {26, "?27;1;0;0n"}, // the keyboard is North American
    {55, "?53n"},       // there is a locator
    {56, "?57;1n"},     // it is a mouse
    {62, "0*{"},        // no room for macros
    {75, "?70n"},       // no data were lost
    {85, "?83n"},       // one session
};

/// Row and column as programs count them, in origin mode from the region and margins.
std::string cursorPosition(const Terminal& terminal, bool subtractsMargin) {
    // Both values are one-based and at least 1, even when the cursor is above the region or left
    // of the margin. In origin mode, y 9 with a region from row 5 gives 9 + 1 - 5 = 5.
    const Buffer& buffer = terminal.buffer();
    const std::int64_t top = terminal.modes.origin ? buffer.scrollTop() : 0;
    const std::int64_t left = subtractsMargin ? buffer.marginLeft() : 0;
    return std::to_string(std::max<std::int64_t>(1, buffer.y() + 1 - top)) + ";" +
           std::to_string(std::max<std::int64_t>(1, buffer.x() + 1 - left));
}

void reportStatus(Terminal& terminal, std::int64_t question) {
    if (question == 5) terminal.sendCsi("0n");
    if (question == 6) terminal.sendCsi(cursorPosition(terminal, terminal.modes.origin) + "R");
}

void reportPrivateStatus(Terminal& terminal, const CsiParameters& parameters) {
    const std::int64_t question = parameters[0];
    // Unlike the plain report, this subtracts the left margin only if margin mode is on too, and
    // it adds the page, which is 1.
    if (question == 6)
        return terminal.sendCsi(
            "?" + cursorPosition(terminal, terminal.modes.origin && terminal.modes.margin) + ";1R");
    // The second parameter comes back as the label, or 0 if there is none: 63;9 gives "9!~0000".
    if (question == 63)
        return terminal.sendDcs(std::to_string(parameters.size() > 1 ? parameters[1] : 0) + "!~0000");
    if (question == 996) return reportColorScheme(terminal);
    if (question == 998) return terminal.reportTerminalVisibility();
    const auto fixed = std::ranges::find(fixedAnswers, question, &FixedAnswer::question);
    if (fixed != std::end(fixedAnswers)) terminal.sendCsi(fixed->answer);
}

/// What this terminal says of itself when it is called so; nothing for a name without attributes.
std::string primaryAttributes(const TerminalOptions& options) {
    // Only the beginning of the name counts, so "xterm-256color" is answered as xterm. The 4 is
    // listed only if the options let Sixel be reported.
    const std::string& name = options.termName;
    if (name.starts_with("xterm"))
        return std::string("?65") + (options.enableSixelReported ? ";4" : "") + ";1;2;6;21;22;17;28c";
    if (name.starts_with("screen") || name.starts_with("rxvt-unicode")) return "?1;2c";
    if (name.starts_with("linux")) return "?6c";
    return {};
}

std::string printable(std::string_view text) {
    std::string result(text);
    // Keeps escape characters out of the reply, which they could end early. Where char is signed,
    // bytes from 0x80 on are negative and fall under the first test; elsewhere they fall under the
    // second.
    std::erase_if(result, [](char c) { return c < 32 || c > 126; });
    return result;
}

// Version "v1.2" and tag "abc" give a text that ends in " 1.2+abc:". An empty part is left out
// together with its separator, and so is the tag "unknown".
std::string versionReportText(std::string_view version, std::string_view tag) {
    constexpr std::size_t longest = 256;
    std::string number = printable(version);
    if (number.starts_with('v')) number.erase(0, 1);
    const std::string stamp = printable(tag);

    std::string text = "Cobaltine";
    if (!number.empty()) text += " " + number;
    if (!stamp.empty() && stamp != "unknown") text += "+" + stamp;
    text += ":";
    // Cut to 255 characters plus the colon, so the text still ends in one.
    if (text.size() > longest) text = text.substr(0, longest - 1) + ":";
    return text;
}

} // namespace

void cmdDeviceStatus(Terminal& terminal, const CsiParameters& parameters, std::string_view collect) {
    if (collect.empty()) reportStatus(terminal, parameters[0]);
    if (collect == "?") reportPrivateStatus(terminal, parameters);
}

void cmdSendDeviceAttributes(Terminal& terminal, const CsiParameters& parameters, std::string_view collect) {
    // Only a missing or zero parameter is a question; others are logged and get no reply.
    if (!parameters.empty() && parameters[0] > 0) {
        terminal.logInfo("SendDeviceAttributes got " + parameterList(parameters) + " and " +
                         std::string(collect));
    } else if (collect == ">") {
        terminal.sendCsi(">65;20;1c");
    } else if (collect.empty()) {
        const std::string attributes = primaryAttributes(terminal.options());
        if (!attributes.empty()) terminal.sendCsi(attributes);
    }
}

void cmdXTVERSION(Terminal& terminal, const CsiParameters& parameters, std::string_view) {
    if (parameters.size() != 1 || parameters[0] != 0) return;
    const std::string text =
        versionReportText(CobaltineBuildInfo::version, CobaltineBuildInfo::tag.value_or(""));
    terminal.sendResponse("\x1BP>|" + text + "\x1B\\"); // always the long forms
}

} // namespace cobaltine
