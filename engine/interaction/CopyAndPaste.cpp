#include "engine/interaction/CopyAndPaste.h"

#include "engine/selection/SelectionService.h"

namespace cobaltine {

namespace {

constexpr std::string_view blanks = " \t\r\n\v\f";

} // namespace

std::optional<std::string> CopyAndPaste::selectedText() {
    return host_.locked([&](Terminal&) -> std::optional<std::string> {
        const SelectionService& selection = host_.selection();
        if (!selection.isActive()) return std::nullopt;
        return selection.getSelectedText();
    });
}

void CopyAndPaste::copy() {
    const std::optional<std::string> text = selectedText();
    if (text && !text->empty()) selectionPasteboard->setText(*text);
}

void CopyAndPaste::paste(KittyClipboardLocation location) {
    if (host_.sendPasteEvent(location)) return;
    if (const auto text = pasteboard(location).text()) host_.paste(*text);
}

void CopyAndPaste::selectAll() {
    SelectionGesture gesture(host_);
    host_.locked([&](Terminal&) {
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
