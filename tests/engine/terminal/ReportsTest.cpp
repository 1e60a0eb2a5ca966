#include "tests/engine/terminal/ScreenFixture.h"

using namespace cobaltine;

namespace {

struct Question {
    std::string_view asked;
    std::string_view answer;
};

void expectAnswers(std::span<const Question> questions, const TerminalOptions& options = {},
                   std::string_view before = {}) {
    for (const auto& [asked, answer] : questions) {
        Screen screen({.cols = 80, .rows = 24}, options);
        screen.feed(before).feed(asked);
        EXPECT_EQ(screen.replies(), answer) << testing::PrintToString(asked);
        EXPECT_EQ(screen.text(), "") << testing::PrintToString(asked);
    }
}

} // namespace

TEST(Reports, answerQuestions) {
    const Question questions[] = {
        {"\033[5n", "\033[0n"},
        {"\033[3;5H\033[6n", "\033[3;5R"},
        {"\033[3;5H\033[?6n", "\033[?3;5;1R"},
        {"\033[?15n\033[?25n\033[?26n", "\033[?10n\033[?21n\033[?27;1;0;0n"},
        {"\033[?55n\033[?56n\033[?62n", "\033[?53n\033[?57;1n\033[0*{"},
        {"\033[?63;7n\033[?63n", "\033P7!~0000\033\\\033P0!~0000\033\\"},
        {"\033[?75n\033[?85n", "\033[?70n\033[?83n"},
        {"\033[?998n", "\033[?999;1n"},
        {"\033[7n\033[?7n\033[>5n", ""},
        {"\033[c", "\033[?65;4;1;2;6;21;22;17;28c"},
        {"\033Z", "\033[?65;4;1;2;6;21;22;17;28c"},
        {"\033[>c\033[>0c", "\033[>65;20;1c\033[>65;20;1c"},
        {"\033[=c\033[1c", ""},
        {"\033[>1q\033[>0;0q", ""},
        {"\033 G\033[5n\033 F\033[5n", "\x9B"
                                       "0n\033[0n"},
        {"\033 G\033[?63n", "\x90"
                            "0!~0000\x9C"},
    };
    expectAnswers(questions);

    Screen screen;
    screen.feed("\033[>q");
    EXPECT_TRUE(screen.replies().starts_with("\033P>|Cobaltine")) << screen.replies();
    EXPECT_TRUE(screen.replies().ends_with(":\033\\")) << screen.replies();
}

TEST(Reports, countTheCursorFromTheOrigin) {
    const Question questions[] = {
        {"\033[2;3H\033[6n", "\033[2;3R"},
        {"\033[2;3H\033[?6n", "\033[?2;3;1R"},
        {"\033[?6l\033[1;1H\033[?6h\033[6n", "\033[1;1R"},
        {"\033[?69l\033[9;9H\033[?6n", "\033[?9;9;1R"},
    };
    expectAnswers(questions, {}, "\033[10;20r\033[?69h\033[5;70s\033[?6h");
}

TEST(Reports, nameTheTerminalThatWasAskedFor) {
    const struct {
        const char* name;
        std::string_view answer;
    } cases[] = {
        {"xterm", "\033[?65;1;2;6;21;22;17;28c"},
        {"screen-256color", "\033[?1;2c"},
        {"rxvt-unicode-256color", "\033[?1;2c"},
        {"linux", "\033[?6c"},
        {"vt100", ""},
    };
    for (const auto& [name, answer] : cases) {
        const Question question{"\033[c", answer};
        expectAnswers({&question, 1}, {.termName = name, .enableSixelReported = false});
    }
}

TEST(Reports, tellWhatModeIsOn) {
    const Question questions[] = {
        {"\033[?2004$p", "\033[?2004;2$y"},
        {"\033[?2004h\033[?2004$p", "\033[?2004;1$y"},
        {"\033[?2004;7$p", "\033[?2004;2$y"},
        {"\033[20$p\033[4h\033[4$p", "\033[20;2$y\033[4;1$y"},
        {"\033[3$p\033[5$p\033[6$p", "\033[3;2$y\033[5;4$y\033[6;0$y"},
        {"\033[?2027$p\033[?117$p\033[?12345$p", "\033[?2027;3$y\033[?117;4$y\033[?12345;0$y"},
        {"\033[?47h\033[?47$p\033[?1049$p", "\033[?47;1$y\033[?1049;0$y"},
        {"\033[?5522$p", "\033[?5522;0$y"},
        {"\033[62\"p\033[4$p", ""},
    };
    expectAnswers(questions);
}
