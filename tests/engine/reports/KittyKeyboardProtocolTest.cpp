/*
 * Feeds keyboard protocol sequences to a terminal and compares the flags it reports back. Program
 * is the terminal's delegate: flagsAfter feeds the sequences, asks with CSI ? u, and the reply
 * arrives through send before it reads what was heard. The flags and the stack under them belong
 * to one screen, so the second test switches screens between questions.
 */
#include "engine/terminal/Terminal.h"

#include <gtest/gtest.h>
#include <mutex>

namespace cobaltine {
namespace {

struct Program : TerminalDelegate {
    std::string heard;
    std::shared_ptr<Terminal> terminal = std::make_shared<Terminal>(this);
    std::unique_lock<TerminalLock> lock{terminal->terminalLock};

    void send(Terminal&, Bytes data) override { heard.append(data.begin(), data.end()); }

    /// The answer to a question after the sequences.
    std::string flagsAfter(std::string_view sequences) {
        heard.clear();
        terminal->feed(sequences);
        terminal->feed("\x1b[?u");
        return heard;
    }
};

std::string repeated(std::string_view text, int count) {
    std::string result;
    for (int i = 0; i < count; ++i) result += text;
    return result;
}

TEST(KittyKeyboardProtocol, keepsFlagsAndAStackOfThem) {
    struct Case {
        std::string sequences;
        std::string_view flags;
    };
    // A push saves the current flags, then replaces them. Pushing 1, 2 and 3 saves 0, 1 and 2, so
    // popping two restores 1. Popping more than was saved gives 0, not the 7 set before. With =,
    // mode 2 adds bits (5 and 2 make 7), mode 3 removes them (7 without 1 is 6) and mode 4 changes
    // nothing.
    const Case cases[] = {
        {"", "\033[?0u"},
        {"\033[>1u", "\033[?1u"},
        {"\033[>u", "\033[?0u"},
        {"\033[>31u\033[>32u", "\033[?0u"},
        {"\033[>31u\033[>32u\033[<u", "\033[?31u"},
        {"\033[>1u\033[>2u\033[>3u\033[<0u", "\033[?2u"},
        {"\033[>1u\033[>2u\033[>3u\033[<2u", "\033[?1u"},
        {"\033[>1u\033[>2u\033[>3u\033[<3u", "\033[?0u"},
        {"\033[=7u\033[>1u\033[<2u", "\033[?0u"},
        {"\033[=7u\033[>1u\033[<2u\033[<u", "\033[?0u"},
        {repeated("\033[>1u", 17) + "\033[<16u", "\033[?1u"},
        {"\033[=5u", "\033[?5u"},
        {"\033[=5u\033[=2;2u", "\033[?7u"},
        {"\033[=7u\033[=1;3u", "\033[?6u"},
        {"\033[=7u\033[=1;4u", "\033[?7u"},
        {"\033[=7u\033[=u", "\033[?0u"},
        {"\033[=7u\033[>>1u\033[u", "\033[?7u"},
    };
    for (const Case& each : cases) {
        SCOPED_TRACE(each.sequences);
        EXPECT_EQ(Program().flagsAfter(each.sequences), each.flags);
    }
}

TEST(KittyKeyboardProtocol, keepsTheScreensApartUntilAReset) {
    Program program;
    program.terminal->feed("\033[>1u");
    program.terminal->activateAltBuffer(false);
    EXPECT_EQ(program.flagsAfter(""), "\033[?0u");
    EXPECT_EQ(program.flagsAfter("\033[>2u"), "\033[?2u");
    program.terminal->activateNormalBuffer(false);
    program.terminal->modes.send8bit = true;
    EXPECT_EQ(program.flagsAfter(""), "\233?1u");
    program.terminal->setup(true);
    // The answer starts with ESC [ again, so the reset has also undone send8bit.
    EXPECT_EQ(program.flagsAfter("\033[<u"), "\033[?0u");
    EXPECT_TRUE(program.terminal->altKeyboard.flags.isEmpty());
}

} // namespace
} // namespace cobaltine
