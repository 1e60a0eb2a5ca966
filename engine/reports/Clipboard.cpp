#include "engine/reports/OscServices.h"
#include "engine/reports/Payload.h"
#include "engine/terminal/Terminal.h"
#include "platform/Base64.h"

namespace cobaltine {

namespace {

/// The letters of a selection, or those of the clipboard. The answer repeats them and is typed at the prompt,
/// so nothing else may get into it.
std::string_view checkedSelection(std::string_view selection) {
    constexpr std::size_t longest = 12;
    const bool isSelection = !selection.empty() && selection.size() <= longest &&
                             selection.find_first_not_of("cpqs01234567") == selection.npos;
    return isSelection ? selection : "c";
}

void answerRead(Terminal& terminal, std::string_view selection) {
    TerminalDelegate* delegate = terminal.delegate();
    if (!delegate || delegate->clipboardReadRequest(terminal, selection)) return;
    if (const auto content = delegate->clipboardRead(terminal))
        completeClipboardRead(terminal, selection, *content);
}

} // namespace

void oscClipboard(Terminal& terminal, Bytes payload) {
    std::optional<std::string_view> content = textOf(payload);
    const std::string_view selection = checkedSelection(takeField(content, ';'));
    if (!content) return;
    if (*content == "?") return answerRead(terminal, selection);
    const auto bytes = platform::base64Decoded(*content);
    if (bytes && terminal.delegate())
        terminal.delegate()->clipboardCopy(terminal, clipboardLocation(selection), *bytes);
}

void completeClipboardRead(Terminal& terminal, std::string_view selection, Bytes content) {
    terminal.sendOsc("52;" + std::string(checkedSelection(selection)) + ";" +
                     platform::base64Encoded(content));
}

} // namespace cobaltine
