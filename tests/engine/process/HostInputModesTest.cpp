/*
 * Feeds a terminal one mode-setting sequence at a time and checks the bit it sets in the word of
 * hostInputModes, then that keyboardModes reads the keyboard's part back. Bits 2 and 3 are no
 * keyboard modes, so their cases expect the defaults. The Kitty flags start at bit 8.
 */
#include "engine/process/HostInputModes.h"

#include "engine/terminal/Terminal.h"

#include <gtest/gtest.h>
#include <mutex>

namespace cobaltine {
namespace {

TEST(HostInputModes, packsWhatAProgramSwitchedOn) {
    struct Case {
        std::string_view sequence;
        std::uint32_t word;
        TerminalKeyboardModes modes;
    };
    const Case cases[] = {
        {"", 0, {}},
        {"\033[?1h", 1, {.kittyFlags = {}, .applicationCursor = true}},
        {"\033=", 1 << 1, {.kittyFlags = {}, .applicationKeypad = true}},
        {"\033[?2004h", 1 << 2, {}},
        {"\033[?5522h", 1 << 3, {}},
        {"\033[>18u", 18 << 8, {.kittyFlags = KittyKeyboardFlags::fromRaw(18)}},
        {"\033[?67h", 1 << 16, {.kittyFlags = {}, .backarrowKeyMode = true}},
    };
    for (const Case& each : cases) {
        SCOPED_TRACE(each.sequence);
        // A new terminal for each case keeps modes from adding up. The lock is declared after it
        // and so released before it goes.
        const auto terminal = std::make_shared<Terminal>(nullptr);
        const std::unique_lock lock(terminal->terminalLock);
        terminal->feed(each.sequence);
        EXPECT_EQ(hostInputModes(*terminal), each.word);
        EXPECT_EQ(keyboardModes(each.word), each.modes);
    }
}

} // namespace
} // namespace cobaltine
