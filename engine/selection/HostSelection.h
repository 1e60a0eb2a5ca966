#pragma once

#include "engine/model/Bytes.h"
#include "engine/selection/SelectionService.h"

#include <cstdint>
#include <string>
#include <vector>

namespace cobaltine {

class Terminal;

// The selection of a host that draws the terminal itself. These functions take the terminal's lock.

struct TerminalViewportState {
    std::int64_t topRow = 0;        ///< the buffer's row that the user sees at the top
    std::int64_t maximumTopRow = 0; ///< while nobody has scrolled back
    bool isAlternateScreen = false;

    bool operator==(const TerminalViewportState&) const = default;
};

/// The selected columns of a row that the user sees, 0 at the top.
struct TerminalSelectionSpan {
    std::int64_t row = 0;
    std::int64_t startColumn = 0;
    std::int64_t endColumn = 0; ///< not included

    bool operator==(const TerminalSelectionSpan&) const = default;
};

struct TerminalSelectionState {
    TerminalViewportState viewport;
    bool active = false;
    std::vector<TerminalSelectionSpan> spans;
    // In rows of the buffer, also when nothing is selected.
    Position start;
    Position end;

    bool operator==(const TerminalSelectionState&) const = default;
};

/// The numbers are part of the interface, for hosts in other languages.
enum class HostSelectionAction : std::uint32_t { press = 0, drag = 1, clear = 2, selectAll = 3 };

struct HostSelectionEvent {
    HostSelectionAction action = HostSelectionAction::press;
    // The cell under the pointer, as the user sees it.
    std::int64_t column = 0;
    std::int64_t row = 0;
    HostSelectionMode mode = HostSelectionMode::character;
};

TerminalViewportState viewportState(Terminal& terminal);
/// To a row of the buffer, or by so many rows.
enum class ViewportScroll : std::uint8_t { by, to };
void scrollViewport(Terminal& terminal, std::int64_t rows, ViewportScroll how);

/// False, and nothing done, when the event means nothing here.
bool updateSelection(SelectionService& selection, const HostSelectionEvent& event);
TerminalSelectionState selectionState(SelectionService& selection);
/// Nothing when nothing is selected.
std::string selectionText(SelectionService& selection);

/// Feeds the selection's terminal. The selection stays as long as its text does.
void feedPreservingSelection(SelectionService& selection, Bytes bytes);

} // namespace cobaltine
