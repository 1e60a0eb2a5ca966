/*
 * Follows the marks that a shell puts around its prompts, its input line and the output of
 * commands, and keeps what they tell in the semantics of the buffer. A payload such as
 * "A;k=s;cl=m" is split into a command and its options, and the command chooses which handler
 * runs. The handlers set the kind of content, the state of the input line and, for prompts, the
 * marks, the group and the click mode. Marks are ignored while the alternate screen is shown. Two
 * further functions bring the same state in order when the screen is switched or the terminal is
 * reset.
 */
#include "engine/reports/OscServices.h"
#include "engine/reports/Payload.h"
#include "engine/terminal/ControlFunctions.h"
#include "engine/terminal/Terminal.h"

#include <algorithm>

namespace cobaltine {

namespace {

using ClickMode = SemanticPromptClickMode;

// What the options of one sequence say. An option that is not given keeps its default here.
struct PromptOptions {
    SemanticPromptKind kind = SemanticPromptKind::initial;
    std::optional<ClickMode> clickEvents;
    std::optional<ClickMode> cursorKeys;
    bool usesSpecialCursorKeys = false;

    // Click events win over cursor keys: "cl=m;click_events=1" gives absolute click events, in
    // either order of the two. Without both, the kind is none.
    ClickMode clickMode() const { return clickEvents ? *clickEvents : cursorKeys.value_or(ClickMode()); }
};

/// The values of the options, in the order of what they stand for.
constexpr std::string_view kindValues[] = {"i", "r", "c", "s"};
constexpr std::string_view cursorKeyValues[] = {"line", "m", "v", "w"};
constexpr std::string_view clickEventValues[] = {"0", "1", "2"};
constexpr std::string_view switchValues[] = {"0", "1"};

/// Options that are not known don't matter; false for a known one with a value that it doesn't have.
bool readOption(std::string_view key, std::string_view value, PromptOptions& options) {
    // Finds the value in its list and hands over the index, which becomes the enumerator of the
    // same number: "k=c" is index 2, a continuation. The lists therefore have to stay in step with
    // the enums.
    const auto choose = [&](const auto& values, const auto& use) {
        const auto* found = std::ranges::find(values, value);
        if (found == std::end(values)) return false;
        use(static_cast<int>(found - std::begin(values)));
        return true;
    };
    if (key == "k")
        return choose(kindValues, [&](int kind) { options.kind = static_cast<SemanticPromptKind>(kind); });
    if (key == "cl")
        return choose(cursorKeyValues, [&](int mode) {
            options.cursorKeys = {ClickMode::Kind::cursorKeys,
                                  static_cast<SemanticPromptCursorClickMode>(mode)};
        });
    if (key == "click_events")
        return choose(clickEventValues, [&](int mode) {
            // The value 0 takes back an earlier click_events of the same sequence, so that the
            // cursor keys of "cl" count again.
            options.clickEvents.reset();
            if (mode == 1) options.clickEvents = {.kind = ClickMode::Kind::clickEventsAbsolute};
            if (mode == 2) options.clickEvents = {.kind = ClickMode::Kind::clickEventsRelative};
        });
    if (key == "special_key")
        return choose(switchValues, [&](int on) { options.usesSpecialCursorKeys = on == 1; });
    return true;
}

// Without options the result is the defaults. One known option with a bad value, as in "k=x",
// rejects them all, and the caller then drops the whole sequence.
std::optional<PromptOptions> parseOptions(std::optional<std::string_view> rest) {
    PromptOptions options;
    while (rest) {
        std::optional<std::string_view> value = takeField(rest, ';');
        const std::string_view key = takeField(value, '=');
        // A field without "=" has no value and is passed over, such as the "0" in "D;0".
        if (value && !readOption(key, *value, options)) return std::nullopt;
    }
    return options;
}

// The cursor's row counted from the start of the buffer's lines, not of the screen: with a base of
// 100 and the cursor on screen row 5 it is 105.
std::int64_t cursorRow(const Buffer& buffer) {
    return buffer.yBase() + buffer.y();
}

// Continuation prompts leave no mark. The mark takes a row of the buffer, but marking as dirty
// takes a row of the screen.
void markPrompt(Terminal& terminal, SemanticPromptKind kind) {
    if (kind == SemanticPromptKind::continuation) return;
    Buffer& buffer = terminal.buffer();
    buffer.semantics.addMark(kind, cursorRow(buffer), buffer.x());
    terminal.markRowDirty(buffer.y());
}

/// Text that the last command left without a line break stays what it is.
void goToFreshLine(Terminal& terminal) {
    const Buffer& buffer = terminal.buffer();
    const std::int64_t left = buffer.marginMode ? buffer.marginLeft() : 0;
    // Nothing to do at the first column or at the left margin. A pending wrap means that text has
    // filled the line, so the column alone doesn't decide.
    if ((buffer.x() == 0 || buffer.x() == left) && !buffer.pendingWrap()) return;
    cmdCarriageReturn(terminal);
    cmdLineFeed(terminal);
}

// Both values are overwritten even when the options didn't name them, so a prompt without click
// options doesn't inherit those of the one before.
void useClickMode(SemanticPrompts& semantics, const PromptOptions& options) {
    semantics.clickMode = options.clickMode();
    semantics.usesSpecialCursorKeys = options.usesSpecialCursorKeys;
}

/// Whether the shell draws the prompt again that it is at, or adds to it.
bool goesOnWithPrompt(Buffer& buffer, SemanticPromptKind kind) {
    // A secondary prompt goes on as soon as there is a start row at all, but other kinds only with
    // the cursor on the active start row.
    return kind == SemanticPromptKind::secondary ? buffer.semantics.startRow().has_value()
                                                 : buffer.semantics.isActiveStartRow(cursorRow(buffer));
}

// Tells the commands A and N apart: A may be the same prompt drawn again, N begins a new group in
// any case.
enum class PromptStart { goesOnWhereItCan, isAlwaysNew };

void startPrompt(Terminal& terminal, const PromptOptions& options, PromptStart start) {
    const SemanticPromptKind kind = options.kind;
    // A right prompt shares its line with text that is already there, so it must return before the
    // cursor can be moved to a fresh line.
    if (kind == SemanticPromptKind::right) return markPrompt(terminal, kind);
    goToFreshLine(terminal);

    Buffer& buffer = terminal.buffer();
    SemanticPrompts& semantics = buffer.semantics;
    if (kind != SemanticPromptKind::continuation) {
        const bool mayGoOn = start == PromptStart::goesOnWhereItCan;
        const bool goesOn = mayGoOn && goesOnWithPrompt(buffer, kind);
        if (!goesOn) {
            // A new prompt after A means that the shell is back, so the command before it has
            // ended. N doesn't say so.
            if (mayGoOn) programStatusProcessExited(terminal);
            // Has to come before markPrompt(), since a mark carries the group that is being
            // written.
            semantics.beginGroup(cursorRow(buffer));
            buffer.cursorLine().setSemanticHardContinuationGroup({});
        }
        // A first prompt that is drawn again may bring other click options. A secondary one that
        // goes on leaves those of its group alone.
        if (!goesOn || kind == SemanticPromptKind::initial) useClickMode(semantics, options);
        markPrompt(terminal, kind);
    }
    semantics.content = promptContent(kind);
    semantics.input = SemanticInputState::prompt;
}

// Unlike startPrompt(), it neither moves to a fresh line nor touches the state of the input. A
// group is begun only when the row isn't already the active start.
void startPartOfPrompt(Terminal& terminal, const PromptOptions& options) {
    Buffer& buffer = terminal.buffer();
    if (options.kind == SemanticPromptKind::initial) {
        if (!buffer.semantics.isActiveStartRow(cursorRow(buffer)))
            buffer.semantics.beginGroup(cursorRow(buffer));
        useClickMode(buffer.semantics, options);
    }
    markPrompt(terminal, options.kind);
    buffer.semantics.content = promptContent(options.kind);
}

// What follows is typed by the user, and the command line now waits to be submitted.
void startInput(Terminal& terminal) {
    terminal.buffer().semantics.content = SemanticContent::input;
    terminal.buffer().semantics.input = SemanticInputState::armed;
}

/// The Return that the shell echoed made this line look like a part of the input.
void startOutput(Terminal& terminal) {
    terminal.buffer().semantics.content = SemanticContent::output;
    terminal.buffer().semantics.input = SemanticInputState::submitted;
    terminal.buffer().cursorLine().setSemanticHardContinuationGroup({});
}

void clearMarksOnScreen(Terminal& terminal, Buffer& buffer) {
    // The buffer may hold fewer lines than the screen has rows, so the end is cut to what exists.
    const std::int64_t end = std::min(buffer.lines().count(), buffer.yBase() + terminal.rows());
    for (std::int64_t row = buffer.yBase(); row < end; ++row) {
        buffer.lines()[row].clearSemanticMarks();
        buffer.lines()[row].setSemanticHardContinuationGroup({});
    }
}

} // namespace

void oscSemanticPrompt(Terminal& terminal, Bytes payload) {
    std::optional<std::string_view> rest = utf8TextOf(payload);
    if (terminal.isCurrentBufferAlternate() || !rest) return;
    const std::string_view command = takeField(rest, ';');
    const auto options = parseOptions(rest);
    // The options are checked before the command is looked at, so a bad value voids any command,
    // even one that takes no options.
    if (command.size() != 1 || !options) return;
    switch (command[0]) {
    case 'A': return startPrompt(terminal, *options, PromptStart::goesOnWhereItCan);
    case 'N': return startPrompt(terminal, *options, PromptStart::isAlwaysNew);
    case 'P': return startPartOfPrompt(terminal, *options);
    case 'B':
    case 'I': return startInput(terminal);
    case 'C':
    case 'D': return startOutput(terminal);
    case 'L': return goToFreshLine(terminal);
    default: return;
    }
}

/// Whatever the user was typing, another program has the keyboard now.
void semanticNoteAlternateScreenSwitch(Terminal& terminal) {
    for (Buffer* buffer : {&terminal.normalBuffer(), &terminal.altBuffer()}) {
        SemanticContent& content = buffer->semantics.content;
        // A buffer that is at none stays so, and isn't taken for one with output.
        if (content != SemanticContent::none) content = SemanticContent::output;
        buffer->semantics.input = SemanticInputState::submitted;
    }
}

// Interrupts the semantics of both buffers, whichever is shown. The scanner starts afresh too, or
// a half-read key or an open paste would colour what the user types next.
void resetSemanticPromptState(Terminal& terminal, bool clearingScreenMarks) {
    for (Buffer* buffer : {&terminal.normalBuffer(), &terminal.altBuffer()}) {
        buffer->semantics.interrupt();
        if (clearingScreenMarks) clearMarksOnScreen(terminal, *buffer);
    }
    terminal.submissionScanner.reset();
}

} // namespace cobaltine
