/*
 * Turns a click on the shell's command line into input for the shell: cursor keys that walk to the
 * clicked character, or a mouse report. A click must pass the checks on user settings, modifiers
 * and prompt state; then CommandLine maps screen positions to character offsets, and the shell's
 * click mode picks the form of the answer. User input passes through registerUserInput, which
 * closes the prompt to clicks once a command is submitted. Rows count from the top of the buffer's
 * lines, not of the screen.
 */
#include "engine/reports/PromptClicks.h"

#include "engine/graphics/KittyClipboardProtocol.h"
#include "engine/process/EscapeSequences.h"
#include "engine/reports/Payload.h"
#include "engine/terminal/Terminal.h"

#include <algorithm>
#include <cstdlib>

namespace cobaltine {

namespace {

using CursorMode = SemanticPromptCursorClickMode;

bool isInputTail(PackedCell cell) {
    return cell.content() == SemanticContent::input && cell.isSpacerTail();
}

/// A place in a command line, counted in characters. A line break counts as one.
struct InputPlace {
    std::int64_t offset = 0;
    std::int64_t line = 0; ///< wrapped rows are one line
    std::int64_t offsetInLine = 0;
};

/// The rows of the command line that is being typed.
class CommandLine {
  public:
    // Walks the rows once and notes the place where each begins, so that find() has to count in
    // one row only. Without a start row the list stays empty and no position is found. The places
    // are a snapshot: build a new object after the buffer changes.
    explicit CommandLine(Terminal& terminal) : buffer_(terminal.buffer()), cols_(terminal.cols()) {
        const auto start = buffer_.semantics.startRow();
        if (!start) return;
        firstRow_ = *start;
        InputPlace place;
        for (std::int64_t row = firstRow_; belongs(row); ++row) {
            // A row that isn't wrapped follows a line break, which takes one offset. After a first
            // row with 5 input characters, such a row begins at offset 6, a wrapped one at 5.
            if (row > firstRow_ && !buffer_.lines()[row].isWrapped())
                place = {.offset = place.offset + 1, .line = place.line + 1, .offsetInLine = 0};
            rows_.push_back(place);
            const std::int64_t count = inputCells(row, cols_);
            place.offset += count;
            place.offsetInLine += count;
            hasInput_ |= count > 0;
        }
    }

    bool hasInput() const { return hasInput_; }
    bool containsRow(std::int64_t row) const {
        return row >= firstRow_ && row < firstRow_ + std::ssize(rows_);
    }

    /// None beside the command line.
    std::optional<InputPlace> find(Position at) const {
        if (!containsRow(at.row)) return std::nullopt;
        InputPlace place = rows_[static_cast<std::size_t>(at.row - firstRow_)];
        // Counts the input left of the position. With "$ ls" a click on "s" in column 3 gives 1,
        // since the prompt's two cells are no input. A click right of the text gives its end.
        const std::int64_t before = inputCells(at.row, at.col);
        place.offset += before;
        place.offsetInLine += before;
        return place;
    }

  private:
    bool belongs(std::int64_t row) const {
        // The first row belongs without further test; the walk ends at the first later row that
        // neither continues a line nor is in the active group.
        return row < buffer_.lines().count() && (row == firstRow_ || buffer_.lines()[row].isWrapped() ||
                                                 buffer_.semantics.belongsToActiveGroup(row));
    }

    std::int64_t inputCells(std::int64_t row, std::int64_t before) const {
        const std::span<const PackedCell> cells = buffer_.lines()[row].cells();
        // A row may hold fewer cells than the terminal has columns, and first() must not reach
        // past them.
        const auto end = std::clamp<std::int64_t>(std::min(before, cols_), 0, std::ssize(cells));
        return std::ranges::count_if(cells.first(static_cast<std::size_t>(end)), [](PackedCell cell) {
            // A wide character fills two cells but takes one cursor key, so its tail is left out.
            return cell.content() == SemanticContent::input && !cell.isSpacerTail();
        });
    }

    Buffer& buffer_;
    std::int64_t cols_;
    std::int64_t firstRow_ = 0;
    std::vector<InputPlace> rows_; ///< where each begins
    bool hasInput_ = false;
};

struct CursorKeys {
    std::string_view left, right, up, down;
};

CursorKeys cursorKeys(const Terminal& terminal) {
    using namespace EscapeSequences;
    // There are no keys for up and down in this mode, so movement() has to go sideways even
    // between lines.
    if (terminal.buffer().semantics.usesSpecialCursorKeys)
        return {.left = "\033[1;1u", .right = "\033[1u", .up = {}, .down = {}};
    if (terminal.modes.applicationCursor) return {moveLeftApp, moveRightApp, moveUpApp, moveDownApp};
    return {moveLeftNormal, moveRightNormal, moveUpNormal, moveDownNormal};
}

/// Steps forward, or backward when there are fewer than none.
std::string steps(std::int64_t count, std::string_view forward, std::string_view backward) {
    std::string keys;
    for (std::int64_t i = 0; i < std::abs(count); ++i) keys += count > 0 ? forward : backward;
    return keys;
}

std::string movement(const Terminal& terminal, const InputPlace& from, const InputPlace& to) {
    const SemanticPrompts& semantics = terminal.buffer().semantics;
    const CursorKeys keys = cursorKeys(terminal);
    // Sideways movement can cross lines because a line break counts as one step, just as in the
    // offsets.
    if (from.line == to.line || semantics.clickMode.cursorMode == CursorMode::multiple ||
        semantics.usesSpecialCursorKeys)
        return steps(to.offset - from.offset, keys.right, keys.left);
    // By way of the start of the line, since lines differ in length.
    return steps(-from.offsetInLine, keys.right, keys.left) + steps(to.line - from.line, keys.down, keys.up) +
           steps(to.offsetInLine, keys.right, keys.left);
}

/// Nothing when the cursor can't get there, or is there already.
std::string cursorMovement(Terminal& terminal, const CommandLine& commandLine, Position click) {
    const Buffer& buffer = terminal.buffer();
    const std::span<const PackedCell> cells = buffer.lines()[click.row].cells();
    // A click on the right half of a wide character is moved to its left half. Otherwise the
    // character would count as lying before the click, and the cursor would end up behind it.
    if (click.col > 0 && click.col < std::ssize(cells) &&
        isInputTail(cells[static_cast<std::size_t>(click.col)]))
        --click.col;
    // With a wrap pending the cursor still stands on the last column, though the character there
    // is already typed; the added 1 makes it count.
    const auto from = commandLine.find(
        {.col = buffer.x() + (buffer.pendingWrap() ? 1 : 0), .row = buffer.yBase() + buffer.y()});
    const auto to = commandLine.find(click);
    if (!from || !to || from->offset == to->offset) return {};
    if (buffer.semantics.clickMode.cursorMode == CursorMode::line && from->line != to->line) return {};
    return movement(terminal, *from, *to);
}

std::string clickReport(std::int64_t column, std::int64_t y) {
    // The column is turned from 0-based to 1-based here, but y is sent as given: the absolute form
    // passes it counted from 1, the relative one from 0.
    return "\033[<0;" + std::to_string(column + 1) + ";" + std::to_string(y) + "M";
}

/// Counted from the last secondary prompt before the click, or else from the prompt.
std::optional<std::int64_t> rowWithinPrompt(Buffer& buffer, Position click) {
    const auto origin = buffer.semantics.activeOrigin();
    if (!origin || origin->row > click.row) return std::nullopt;
    std::int64_t start = origin->row;
    // Later marks replace earlier ones. With the prompt in row 10, a secondary one in row 12 and a
    // click in row 13, the result is 1. In the clicked row itself, marks right of the click don't
    // count.
    for (std::int64_t row = origin->row; row <= click.row; ++row)
        for (const SemanticMark& mark : buffer.lines()[row].semanticMarks())
            if (mark.kind == SemanticPromptKind::secondary && mark.group == buffer.semantics.activeGroup() &&
                (row < click.row || mark.column <= click.col))
                start = row;
    return click.row - start;
}

/// What the shell gets for the click; nothing when it means nothing to it.
std::string answerToClick(Terminal& terminal, const CommandLine& commandLine, Position click) {
    using Kind = SemanticPromptClickMode::Kind;
    Buffer& buffer = terminal.buffer();
    switch (buffer.semantics.clickMode.kind) {
    case Kind::none: return {};
    case Kind::cursorKeys: return cursorMovement(terminal, commandLine, click);
    case Kind::clickEventsAbsolute:
        // With yBase 100 a click in row 104 reports 5. Rows outside the screen are pulled to its
        // nearest edge.
        return clickReport(click.col,
                           std::clamp<std::int64_t>(click.row - buffer.yBase() + 1, 1, terminal.rows()));
    case Kind::clickEventsRelative: {
        const auto row = rowWithinPrompt(buffer, click);
        return row ? clickReport(click.col, *row) : "";
    }
    }
    return {};
}

bool allows(const SemanticPromptClickBehavior& behavior, SemanticPromptClickModifiers modifiers) {
    using Kind = SemanticPromptClickBehavior::Kind;
    if (behavior.kind == Kind::disabled) return false;
    // The modifiers must match exactly: an additional key makes the click an ordinary one, and
    // plain "enabled" demands that none is held.
    return modifiers ==
           (behavior.kind == Kind::enabled ? SemanticPromptClickModifiers() : behavior.modifiers);
}

bool isClickWanted(const Terminal& terminal, SemanticPromptClickModifiers modifiers) {
    return allows(terminal.semanticPromptClickBehavior, modifiers) && !terminal.isCurrentBufferAlternate() &&
           terminal.buffer().semantics.input == SemanticInputState::armed;
}

bool isPlainClick(const SemanticPromptPointerSnapshot& snapshot) {
    return snapshot.pressWasSemanticEligible && snapshot.clickCount == 1 &&
           !snapshot.selectionIsActiveAtRelease && !snapshot.didDrag;
}

} // namespace

void registerUserInput(Terminal& terminal, Bytes bytes) {
    terminal.clipboard->userActed();
    SemanticInputState& input = terminal.buffer().semantics.input;
    // The scan stands first in the condition so that it sees all input, even while no prompt is
    // armed. Once the state is submitted, isClickWanted() refuses clicks.
    if (terminal.submissionScanner.scan(bytes) && input == SemanticInputState::armed)
        input = SemanticInputState::submitted;
}

void sendUserInput(Terminal& terminal, Bytes bytes) {
    // Registered before sending, so the prompt state is up to date when the program gets the
    // bytes.
    registerUserInput(terminal, bytes);
    terminal.sendResponse(textOf(bytes));
}

// Looks at no position, so a click that passes here may still get no answer from
// handleSemanticPromptClick().
bool mightRouteSemanticPromptClick(const Terminal& terminal, SemanticPromptClickModifiers modifiers,
                                   const SemanticPromptPointerSnapshot& snapshot) {
    return isPlainClick(snapshot) && isClickWanted(terminal, modifiers) &&
           terminal.buffer().semantics.clickMode.kind != SemanticPromptClickMode::Kind::none;
}

bool handleSemanticPromptClick(Terminal& terminal, Position at, SemanticPromptClickModifiers modifiers,
                               const SemanticPromptPointerSnapshot& snapshot) {
    return isPlainClick(snapshot) && handleSemanticPromptClick(terminal, at, modifiers);
}

bool handleSemanticPromptClick(Terminal& terminal, Position at, SemanticPromptClickModifiers modifiers) {
    const std::string answer = answerToPromptClick(terminal, at, modifiers);
    if (!answer.empty()) terminal.sendResponse(answer);
    // False means that nothing was sent.
    return !answer.empty();
}

std::string answerToPromptClick(Terminal& terminal, Position at, SemanticPromptClickModifiers modifiers) {
    // The cheap tests come first, since building the CommandLine counts the cells of all its rows.
    if (!isClickWanted(terminal, modifiers) || at.col < 0 || at.col >= terminal.cols()) return {};
    const CommandLine commandLine(terminal);
    // The row must be checked before answerToClick(), whose helpers index the buffer's lines with
    // it unchecked. A command line without any typed character gets no answer in any click mode.
    if (!commandLine.hasInput() || !commandLine.containsRow(at.row)) return {};
    return answerToClick(terminal, commandLine, at);
}

} // namespace cobaltine
