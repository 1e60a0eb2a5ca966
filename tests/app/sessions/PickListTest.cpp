#include "app/sessions/PickList.h"

#include "engine/terminal/Terminal.h"

#include <gtest/gtest.h>

using namespace tidewell;

namespace {

struct ListCase {
    const char* what;
    std::string_view output;
    bool isList = true;
    CursorPlace cursor = CursorPlace::elsewhere;
};

const ListCase lists[] = {
    {"fzf", "> reboot\r\n  2/3 +S ─────\r\n> 9 ls\x1b[A\x1b[A\x1b[6G> re\x1b[K"},
    {"fzf, with what it counts above", "  9 ls\r\n  2/3 (1) ────\r\n> re"},
    {"fzf in a frame", "╭────────╮\r\n│ > re  < 2/3 +S ─── │\x1b[7G"},
    {"a search in fish", "❯ reboot\r\nsearch: re\r\n► reboot\x1b[A\x1b[11G"},
    {"a menu of zsh", "$ ls /sbin/reboot\r\nreadlink*  \x1b[7mreboot*  \x1b[m\x1b[A\x1b[18G", true,
     CursorPlace::atPrompt},
    {"a menu of fish", "❯ ls /sbin/reboot\r\n\x1b[7m…bin/reboot\x1b[m  …bin/rev\x1b[A\x1b[18G", true,
     CursorPlace::atPrompt},
    {"a list of zsh where nothing is chosen", "$ ls /sbin/reboot\r\nreadlink*  reboot*\x1b[A\x1b[18G", false,
     CursorPlace::atPrompt},
    {"the bar of a multiplexer", "$ sudo reboot\r\n\x1b[7m0:bash* 1:vim\x1b[m\x1b[A\x1b[14G", false,
     CursorPlace::atPrompt},
    {"a line below such numbers", "2/3\r\n$ reboot", false, CursorPlace::atPrompt},
    {"a line below a program's output", "2/3 tests passed\r\n~ ❯ reboot", false},
};

} // namespace

TEST(PickList, isKnownByItsLooks) {
    for (const ListCase& example : lists) {
        SCOPED_TRACE(example.what);
        const auto terminal =
            std::make_shared<cobaltine::Terminal>(nullptr, cobaltine::TerminalOptions{.cols = 40, .rows = 6});
        const std::lock_guard guard(terminal->terminalLock);
        terminal->feed(example.output);
        EXPECT_EQ(showsPickList(*terminal, example.cursor), example.isList);
    }
}
