#include "engine/interaction/CopyAndPaste.h"

#include "engine/selection/SelectionService.h"
#include "engine/terminal/TerminalPasteControls.h"
#include "platform/Text.h"

#include <algorithm>

namespace cobaltine {

namespace {

constexpr std::string_view blanks = " \t\r\n\v\f";

/// Otherwise Return is pressed twice after each line, and the second one answers whatever the command asks.
void endLinesOnce(std::string& text) {
    std::size_t kept = 0;
    for (std::size_t i = 0; i < text.size(); ++i)
        if (text[i] != '\r' || i + 1 == text.size() || text[i + 1] != '\n') text[kept++] = text[i];
    text.resize(kept);
}

} // namespace

std::optional<std::string> CopyAndPaste::selectedText() {
    return host_.locked("getSelection()", [&](Terminal&) -> std::optional<std::string> {
        const SelectionService& selection = host_.selection();
        if (!selection.isActive()) return std::nullopt;
        return selection.getSelectedText();
    });
}

void CopyAndPaste::copy() {
    const std::optional<std::string> text = selectedText();
    if (text && !text->empty()) selectionPasteboard->setText(*text);
}

void CopyAndPaste::pasteText(std::string text) {
    endLinesOnce(text);
    const Bytes bytes(reinterpret_cast<const std::uint8_t*>(text.data()), text.size());
    const auto sent = host_.locked("pasteText(_:)", [&](Terminal& terminal) {
        const auto controls = terminal.delegate()
                                  ? terminal.delegate()->terminalControlBytesForPaste(terminal)
                                  : TerminalPasteControls::approximateTerminalControlBytes;
        return TerminalPasteControls::sanitize(bytes, terminal.modes.bracketedPaste, controls, true);
    });
    if (sent && !sent->empty()) host_.paste({reinterpret_cast<const char*>(sent->data()), sent->size()});
}

void CopyAndPaste::selectAll() {
    SelectionGesture gesture(host_);
    host_.locked("selectAll()", [&](Terminal&) {
        gesture.begin();
        host_.selection().selectAll();
    });
    gesture.end();
}

void CopyAndPaste::selectionFinished() {
    if (copyOnSelect == CopyOnSelectMode::off) return;
    const std::optional<std::string> text = selectedText();
    if (!text || text->find_first_not_of(blanks) == std::string::npos) return;
    if (copyOnSelect != CopyOnSelectMode::primarySelection) selectionPasteboard->setText(*text);
    if (copyOnSelect != CopyOnSelectMode::clipboard) primarySelectionPasteboard->setText(*text);
}

} // namespace cobaltine
