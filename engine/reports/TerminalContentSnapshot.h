#pragma once

#include "engine/model/Attribute.h"
#include "engine/model/Color.h"
#include "engine/process/KittyKeyboardFlags.h"
#include "engine/terminal/MouseState.h"

#include <cstdint>
#include <string>
#include <variant>
#include <vector>

namespace cobaltine {

class Buffer;
class Terminal;

// What stands on a terminal, copied under its lock and free of it from then on.

struct TerminalDimensions {
    std::int64_t cols = 0;
    std::int64_t rows = 0;
    bool operator==(const TerminalDimensions&) const = default;
};

/// The modes that decide what keys, pastes and the mouse send.
struct TerminalInputStateSnapshot {
    TerminalDimensions dimensions;
    bool isAlternateBuffer = false;
    bool applicationCursor = false;
    bool applicationKeypad = false;
    bool bracketedPasteMode = false;
    MouseMode mouseMode = MouseMode::off;
    KittyKeyboardFlags keyboardEnhancementFlags; ///< of the screen that is shown
    bool focusReportingEnabled = false;

    bool operator==(const TerminalInputStateSnapshot&) const = default;
};

enum class BufferKind : std::uint8_t { active, normal, alt };

/// Rows from `start` up to, not including, `end`, by numbers that stay with a line while older ones leave the
/// scrollback.
struct AbsoluteRowRange {
    std::int64_t start = 0;
    std::int64_t end = 0;
    bool operator==(const AbsoluteRowRange&) const = default;
};

/// Which rows to copy. No value can reach beyond what is there.
namespace region {

/// The screen and so many rows above it.
struct History {
    std::int64_t maximumScrollbackRows = 0;
    bool operator==(const History&) const = default;
};
struct All {
    bool operator==(const All&) const = default;
};
/// What the user sees, also while scrolled back.
struct Viewport {
    bool operator==(const Viewport&) const = default;
};

} // namespace region

using TerminalContentRegion = std::variant<region::History, AbsoluteRowRange, region::All, region::Viewport>;

struct TerminalCellSnapshot {
    std::string text; ///< one U+0000 where nothing was ever written
    int width = 1;    ///< in columns; 0 for the second half of a wide character
    Attribute attribute;

    /// A space is not blank.
    bool isBlank() const { return text.empty() || text[0] == '\0'; }
    bool operator==(const TerminalCellSnapshot&) const = default;
};

struct TerminalContentRowSnapshot {
    std::int64_t absoluteRow = 0;
    bool isWrapped = false; ///< the row goes on with the text of the row above
    std::vector<TerminalCellSnapshot> cells;

    /// Spaces that were written stay, also at the end.
    std::string text() const;
    bool operator==(const TerminalContentRowSnapshot&) const = default;
};

struct TerminalContentSnapshot {
    TerminalInputStateSnapshot inputState;
    BufferKind bufferKind = BufferKind::normal; ///< never `active`
    TerminalDimensions dimensions;              ///< of the buffer
    AbsoluteRowRange capturedRange;
    std::int64_t liveTopRow = 0; ///< the first row of the screen, wherever the user has scrolled
    std::vector<TerminalContentRowSnapshot> rows;
    std::int64_t cursorRow = 0;
    std::int64_t cursorColumn = 0;
    std::vector<Color> palette;
    Color foregroundColor;
    Color backgroundColor;

    /// What a terminal of the same width has to read to show these rows in these colours, beginning at the
    /// start of a line.
    std::string ansiRepresentation() const;

    bool operator==(const TerminalContentSnapshot&) const = default;
};

// These take the terminal's lock.

TerminalInputStateSnapshot inputStateSnapshot(Terminal& terminal);
TerminalContentSnapshot contentSnapshot(Terminal& terminal, const TerminalContentRegion& region,
                                        BufferKind buffer);

// For these the caller holds it.

TerminalInputStateSnapshot inputStateSnapshotLocked(const Terminal& terminal);
TerminalContentSnapshot contentSnapshotLocked(Terminal& terminal, const TerminalContentRegion& region,
                                              BufferKind buffer);

Buffer& bufferOf(Terminal& terminal, BufferKind kind);

/// The text of the first columns of a row, counted from the oldest line kept.
std::string contentRowText(const Buffer& buffer, std::int64_t row, std::int64_t columns);

} // namespace cobaltine
