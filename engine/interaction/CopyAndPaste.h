#pragma once

#include "engine/interaction/SelectionGesture.h"
#include "platform/qt/Pasteboard.h"

#include <cstdint>
#include <optional>
#include <set>
#include <string>

namespace cobaltine {

/// Where a text goes as soon as the user has selected it.
enum class CopyOnSelectMode : std::uint8_t { off, clipboard, primarySelection, both };

/// The two ways of text between a view and the rest of the desktop.
class CopyAndPaste {
  public:
    explicit CopyAndPaste(PointerHost& host) : host_(host) {}

    CopyOnSelectMode copyOnSelect = CopyOnSelectMode::primarySelection;
    /// Neither is owned.
    platform::Pasteboard* selectionPasteboard = &platform::Pasteboard::clipboard();
    platform::Pasteboard* primarySelectionPasteboard = &platform::Pasteboard::primarySelection();
    platform::Pasteboard& pasteboard(KittyClipboardLocation location) const {
        return location == KittyClipboardLocation::primary ? *primarySelectionPasteboard
                                                           : *selectionPasteboard;
    }

    /// What is selected; none while nothing is.
    std::optional<std::string> selectedText();
    /// Does nothing without a selected text.
    void copy();
    void paste() { paste(KittyClipboardLocation::standard); }
    void pastePrimarySelection() { paste(KittyClipboardLocation::primary); }
    void selectAll();

    /// The user has selected something.
    void selectionFinished();

  private:
    void paste(KittyClipboardLocation location);

    PointerHost& host_;
};

} // namespace cobaltine
