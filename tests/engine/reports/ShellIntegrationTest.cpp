/*
 * Feeds OSC 133 shell marks and checks what the terminal makes of them: which cells are prompt,
 * input or output, where prompts begin, and whether a command line is being edited or already
 * submitted. The later tests build on that state, because a click becomes cursor keys or a report
 * only while there is input to edit. The small screen of ten columns and four rows makes lines
 * wrap and scroll early. Feeding stands for the program's output, while sendUserInput and
 * registerUserInput stand for typing.
 */
#include "engine/reports/OscServices.h"
#include "engine/reports/PromptClicks.h"
#include "tests/engine/reports/ServiceHost.h"

namespace cobaltine {
namespace {

using Kind = SemanticPromptKind;
using ClickKind = SemanticPromptClickMode::Kind;
using Snapshot = SemanticPromptPointerSnapshot;

Bytes bytesOf(std::string_view text) {
    return {reinterpret_cast<const std::uint8_t*>(text.data()), text.size()};
}

struct ShellIntegration : testing::Test {
    ServiceHost host{{.cols = 10, .rows = 4}};
    Terminal& terminal = *host.terminal;

    SemanticPrompts& semantics() { return terminal.buffer().semantics; }
    /// What the rows from the top are, a letter for each cell, and their marks.
    std::string cells(std::int64_t row) {
        std::string text;
        for (std::int64_t column = 0; column < 10; ++column)
            text += ".PRCSio"[static_cast<int>(*semantics().contentAt({column, row}))];
        text.erase(text.find_last_not_of('.') + 1);
        for (const SemanticPromptAnchor& anchor : semantics().anchors(row))
            text += " " + std::to_string(anchor.position.col) + "ircs"[static_cast<int>(anchor.kind)];
        return text;
    }
    std::string click(Position at, SemanticPromptClickModifiers modifiers = {}) {
        host.log.clear();
        const bool isHandled = handleSemanticPromptClick(terminal, at, modifiers);
        // A click counts as handled exactly when something was sent for it.
        EXPECT_EQ(isHandled, !host.log.empty());
        return host.log;
    }
};

TEST_F(ShellIntegration, tellsPromptInputAndOutputApart) {
    // The x leaves the cursor in column 1, so A first moves to a new line and the prompt lands in
    // row 1.
    terminal.feed("x\033]133;A\a$ \033]133;B\als\r\n\033]133;C\aout\r\n\033]133;D\a\033]133;A;k=i\a$ ");
    EXPECT_EQ(cells(0), "");
    EXPECT_EQ(cells(1), "PPii 0i");
    EXPECT_EQ(cells(2), "ooo");
    EXPECT_EQ(cells(3), "PP 0i");
    // Both ends are included, so one row of output is {2, 2}.
    EXPECT_EQ(semantics().commandOutputRows(), (RowRange{2, 2}));
    EXPECT_EQ(semantics().rowKind(2), std::nullopt) << "the echoed Return is no part of the input";
}

TEST_F(ShellIntegration, marksEveryKindOfPrompt) {
    // A right prompt stays in the line even when it is announced with A. Its two marks fall on the
    // same column and count once, and the continuation leaves no mark at all.
    terminal.feed("\033]133;A\a$\033]133;A;k=r\a\033]133;P;k=r\ar\033]133;P;k=c\ac\033]133;P;k=s\as");
    EXPECT_EQ(cells(0), "PRCS 0i 1r 3s");
    terminal.feed("\033]133;B\a1\r\n\033]133;A;k=s\a> ");
    EXPECT_EQ(cells(1), "SS 0s");
    EXPECT_EQ(semantics().activeGroup(), 1U) << "a second line belongs to the first";
    terminal.feed("\r\n\033]133;A;k=c\a> ");
    EXPECT_EQ(cells(2), "CC");
    EXPECT_EQ(semantics().rowKind(2), Kind::continuation);
}

TEST_F(ShellIntegration, countsPrompts) {
    // A prompt announced again in the same row is taken for a redrawn one and not counted. N
    // counts each time, and so does P, unless an A has just opened the prompt.
    const std::pair<std::string_view, std::uint64_t> cases[] = {
        {"\033]133;A\a\033]133;A\a", 1}, {"\033]133;A\a$ \r\033]133;A\a", 1}, {"\033]133;N\a\033]133;N\a", 2},
        {"\033]133;A\a\033]133;P\a", 1}, {"\033]133;P\a\033]133;P\a", 2},
    };
    for (const auto& [input, count] : cases) {
        ServiceHost fresh;
        fresh.after(input);
        EXPECT_EQ(fresh.terminal->buffer().semantics.activeGroup(), count) << input;
    }
}

TEST_F(ShellIntegration, ignoresWhatItDoesNotKnow) {
    // An unknown option is passed over, but a bad value for a known one refuses the whole command,
    // even if a good value follows. Accepted commands move the cursor from behind the x to the
    // next row; refused ones leave it there and open no group.
    const std::pair<std::string_view, bool> cases[] = {
        {"A", true},
        {"A;aid=7;k", true},
        {"A;k=i;special_keys=7", true},
        {"A;k=x", false},
        {"A;k=", false},
        {"A;cl=q", false},
        {"AB", false},
        {"a", false},
        {"", false},
        {"A;k=i\xFF", false},
        {"A;\xD0\xB6=\xD0\xB6", true},
        {"A;click_events=3;click_events=1", false},
    };
    for (const auto& [payload, isPrompt] : cases) {
        ServiceHost fresh;
        fresh.after("x\033]133;" + std::string(payload) + "\a");
        EXPECT_EQ(fresh.terminal->getCursorLocation(), (isPrompt ? Position{0, 1} : Position{1, 0}))
            << payload;
        EXPECT_EQ(fresh.terminal->buffer().semantics.activeGroup(), isPrompt ? 1U : 0U) << payload;
    }
    // On the alternate screen neither L nor A starts a new line.
    terminal.feed("\033[?1049hx\033]133;L\a\033]133;A\a");
    EXPECT_EQ(terminal.getCursorLocation(), (Position{1, 0}));
}

TEST_F(ShellIntegration, choosesWhatClicksDo) {
    // click_events wins over cl unless it is 0, and the last of two values counts. The rows share
    // a terminal, so the empty one shows that each prompt starts from the defaults again.
    const std::pair<std::string_view, SemanticPromptClickMode> cases[] = {
        {"click_events=1;cl=line", {.kind = ClickKind::clickEventsAbsolute}},
        {"click_events=1;click_events=0;cl=m",
         {ClickKind::cursorKeys, SemanticPromptCursorClickMode::multiple}},
        {"cl=w", {ClickKind::cursorKeys, SemanticPromptCursorClickMode::smartVertical}},
        {"click_events=2", {.kind = ClickKind::clickEventsRelative}},
        {"", {}},
    };
    for (const auto& [options, mode] : cases) {
        terminal.feed("\033]133;A;" + std::string(options) + "\a");
        EXPECT_EQ(semantics().clickMode, mode) << options;
    }
}

TEST_F(ShellIntegration, startsOverOnTheScreenOnly) {
    // Four line feeds on four rows scroll one row away, so the first prompt is in the scrollback
    // as row 0 and the second is on the screen as row 4.
    terminal.feed("\033]133;A\a1\r\n\n\n\n\033]133;A\a2\033]133;B\a");
    // The soft reset removes the mark of row 4 but leaves its cells as they were.
    terminal.feed("\033[!p");
    EXPECT_EQ(cells(0), "P 0i") << "in the scrollback";
    EXPECT_EQ(cells(4), "P");
    EXPECT_EQ(semantics().input, SemanticInputState::idle);

    // Coming back from the alternate screen ends the prompt, so the star counts as output.
    terminal.feed("\033]133;A\a\033[?1049h\033[?1049l*");
    EXPECT_EQ(semantics().input, SemanticInputState::submitted);
    EXPECT_EQ(semantics().content, SemanticContent::output);
}

TEST_F(ShellIntegration, findsLinesUntilTheyAreRecycled) {
    const BufferLine& line = terminal.buffer().lines()[1];
    const auto identity = line.renderIdentity();
    const auto generation = line.recycleGeneration();
    EXPECT_EQ(semantics().findRow(identity, generation), 1);
    // A line object is used again for other text, and its generation tells the uses apart.
    EXPECT_EQ(semantics().findRow(identity, generation + 1), std::nullopt);
    EXPECT_EQ(semantics().contentAt({10, 0}), std::nullopt);
}

TEST_F(ShellIntegration, noticesWhenACommandLineIsSubmitted) {
    // Return inside a bracketed paste is text, but one after the paste submits. In 13;1:3 the 3
    // marks the release of the key, which does not submit, while the press and the repeat do. A
    // sequence may arrive in two pieces. The one with the long run of zeros still submits,
    // although it ends like a release.
    const std::pair<std::vector<std::string_view>, bool> cases[] = {
        {{"a\r"}, true},
        {{"a", "\n"}, true},
        {{"a"}, false},
        {{"\033[200~a\n\033[201~"}, false},
        {{"\033[200~a\n\033[201~", "\r"}, true},
        {{"\033OM"}, true},
        {{"\033OA"}, false},
        {{"\033[13u"}, true},
        {{"\033[13;5u"}, true},
        {{"\033[13;1:2u"}, true},
        {{"\033[13;1:3u"}, false},
        {{"\033[9u"}, false},
        {{"\033[13~"}, false}, // F3
        {{"\033\033[13u"}, true},
        {{"\033[1", "3u"}, true},
        {{"\033[13;00000000000000000000000000000000000001:3u"}, true},
    };
    for (const auto& [inputs, submits] : cases) {
        // A new prompt with input puts each case back to an unsubmitted command line.
        terminal.feed("\033]133;A\a\033]133;B\a");
        host.log.clear();
        std::string all;
        for (const std::string_view input : inputs) {
            sendUserInput(terminal, bytesOf(input));
            all += input;
        }
        // Watching for Return must not change, hold back or reorder what the program receives.
        EXPECT_EQ(host.log, all);
        EXPECT_EQ(semantics().input == SemanticInputState::submitted, submits) << testing::PrintToString(all);
    }
    terminal.feed("\033]133;A\a");
    // This prompt has no B after it, so input has not begun and Return leaves the state alone.
    registerUserInput(terminal, bytesOf("\r"));
    EXPECT_EQ(semantics().input, SemanticInputState::prompt) << "nothing was typed";
}

/// Three lines: "ab日c" after a prompt, which wraps, and "de" after a second prompt.
struct PromptClicks : ShellIntegration {
    void type(std::string_view options) {
        // The prompt takes columns 0 to 6 and ab takes 7 and 8. The wide character does not fit
        // into column 9 and wraps to row 1, with c behind it. The second prompt is in row 2, and
        // the cursor ends at column 4 there.
        terminal.feed("\033]133;A;" + std::string(options) +
                      "\a12345$ \033]133;B\aab\xE6\x97\xA5"
                      "c\r\n\033]133;P;k=s\a> \033]133;B\ade");
    }
};

TEST_F(PromptClicks, moveTheCursorWithKeys) {
    type("cl=m");
    ASSERT_EQ(cells(0), "PPPPPPPii 0i");
    ASSERT_EQ(cells(1), "iii");
    struct Case {
        std::string_view name;
        std::string_view setup;
        Position at;
        std::string_view keys;
    };
    // Going from the end to c takes four keys: two for de, one for the line break and one for c
    // itself. The wide character is one more, whichever half was clicked. Keys are only logged
    // here, so the cursor stays put until a setup moves it: the two steps left still hold in the
    // last case, where column 3 is therefore one to the right.
    const Case cases[] = {
        {"at the cursor", "", {4, 2}, ""},
        {"one to the left", "", {3, 2}, "\033[D"},
        {"to the line above", "", {2, 1}, "\033[D\033[D\033[D\033[D"},
        {"on the right half of a character", "", {1, 1}, "\033[D\033[D\033[D\033[D\033[D"},
        {"on its left half", "", {0, 1}, "\033[D\033[D\033[D\033[D\033[D"},
        {"behind the input", "\033[2D", {9, 2}, "\033[C\033[C"},
        {"below it", "", {0, 3}, ""},
        {"outside the screen", "", {10, 2}, ""},
        {"in application mode", "\033[?1h", {3, 2}, "\033OC"},
    };
    for (const Case& each : cases) {
        terminal.feed(each.setup);
        EXPECT_EQ(click(each.at), each.keys) << each.name;
    }
}

TEST_F(PromptClicks, keepToTheLineOrGoUpAndDown) {
    type("cl=line");
    EXPECT_EQ(click({0, 1}), "");
    EXPECT_EQ(click({2, 2}), "\033[D\033[D");
    terminal.feed("\033[H\033[J");
    type("cl=v");
    // Two keys go to the start of de, one goes up and one goes right to b. A single key up crosses
    // two screen rows, because it moves by lines of input.
    EXPECT_EQ(click({8, 0}), "\033[D\033[D\033[A\033[C");
    terminal.feed("\033[H\033[J");
    type("cl=v;special_key=1");
    // The same four steps as with arrow keys, each written as the special key instead.
    EXPECT_EQ(click({2, 1}), "\033[1;1u\033[1;1u\033[1;1u\033[1;1u");
}

TEST_F(PromptClicks, areReportedToShellsThatWantThem) {
    type("click_events=1");
    EXPECT_EQ(click({4, 2}), "\033[<0;5;3M");
    terminal.feed("\033[H\033[J");
    type("click_events=2");
    // Here the row counts from 0 at the prompt's own row, while the column still counts from 1.
    EXPECT_EQ(click({8, 0}), "\033[<0;9;0M");
    EXPECT_EQ(click({1, 1}), "\033[<0;2;1M");
    EXPECT_EQ(click({1, 2}), "\033[<0;2;0M") << "counted from the second prompt";
}

TEST_F(PromptClicks, needTheUsersConsentAndACommandLine) {
    using Modifier = SemanticPromptClickModifier;
    type("cl=m");
    const Snapshot plain{.clickCount = 1, .pressWasSemanticEligible = true};
    EXPECT_TRUE(mightRouteSemanticPromptClick(terminal, {}, plain));
    // Each of these differs from plain in one respect: the press did not qualify, it was a double
    // click, the mouse was dragged, or there was a selection.
    for (const Snapshot& other :
         {Snapshot{.clickCount = 1}, Snapshot{.clickCount = 2, .pressWasSemanticEligible = true},
          Snapshot{.didDrag = true, .clickCount = 1, .pressWasSemanticEligible = true},
          Snapshot{.selectionWasActive = true, .clickCount = 1, .pressWasSemanticEligible = true}}) {
        EXPECT_FALSE(mightRouteSemanticPromptClick(terminal, {}, other));
        EXPECT_FALSE(handleSemanticPromptClick(terminal, {2, 2}, {}, other));
    }
    EXPECT_EQ(click({2, 2}, Modifier::command), "");
    terminal.semanticPromptClickBehavior = {.kind = SemanticPromptClickBehavior::Kind::requireModifier,
                                            .modifiers = Modifier::command};
    // The modifiers must match exactly, so an additional Shift is refused as well.
    EXPECT_EQ(click({2, 2}, {Modifier::command, Modifier::shift}), "");
    EXPECT_EQ(click({3, 2}, Modifier::command), "\033[D");
    terminal.semanticPromptClickBehavior = {};
    // After Return the command line is no longer there to edit, and the click that has just worked
    // does nothing.
    registerUserInput(terminal, bytesOf("\r"));
    EXPECT_EQ(click({3, 2}), "");
    EXPECT_FALSE(mightRouteSemanticPromptClick(terminal, {}, plain));
}

} // namespace
} // namespace cobaltine
