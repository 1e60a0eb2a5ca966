/*
 * Checks which bytes sendHostKey, sendHostText and sendHostTextPaste send to a program and what
 * they return. A key case makes a new Host, feeds it the output by which a program would switch
 * modes, sends one event and compares the result with what the delegate heard.
 */
#include "engine/process/HostInput.h"

#include "engine/terminal/Terminal.h"

#include <gtest/gtest.h>
#include <mutex>

namespace cobaltine {
namespace {

/// What a host's program hears.
struct Host : TerminalDelegate {
    std::string heard;
    std::shared_ptr<Terminal> terminal = std::make_shared<Terminal>(this);
    // Held for the Host's whole life. As the last member it is released before the terminal is
    // destroyed.
    std::unique_lock<TerminalLock> lock{terminal->terminalLock};

    void send(Terminal&, Bytes data) override { heard.append(data.begin(), data.end()); }
};

// Bits of HostKeyEvent::modifiers. Shift is 1, and a Kitty sequence carries the sum plus one,
// hence "97;2u" for Shift alone.
constexpr std::uint32_t alt = 2, control = 4;
constexpr auto notHandled = HostKeyResult::notHandled;
constexpr auto sent = HostKeyResult::sent;
constexpr auto nothing = HostKeyResult::nothingToSend;

TEST(HostInput, keysSendWhatTheyDoInAView) {
    // Type 3 is a release, which is sent only if the program asked for it, and 4 is no type at
    // all. On the Russian keyboard the letter itself has no control code, so baseLayoutKey 'c'
    // gives 0x03, and Alt puts an ESC before it. The output is what the program wrote before the
    // key.
    const struct {
        const char* what;
        HostKeyEvent event;
        HostKeyResult result;
        std::string bytes = {};
        const char* output = "";
    } cases[] = {
        {"a letter comes as text", {{"a", "KeyA"}}, notHandled},
        {"its release", {.names = {"a", "KeyA"}, .type = 3}, nothing},
        {"no such event", {.names = {"Enter", "Enter"}, .type = 4}, nothing},
        {"Control", {{"c", "KeyC"}, control}, sent, "\x03"},
        {"on a Russian keyboard",
         {.names = {"с", "KeyC"}, .modifiers = control, .baseLayoutKey = 'c'},
         sent,
         "\x03"},
        {"with Alt",
         {.names = {"с", "KeyC"}, .modifiers = control | alt, .baseLayoutKey = 'c'},
         sent,
         "\033\x03"},
        {"a key without a name here", {{"LaunchMail", ""}, control}, notHandled},
        {"an arrow", {{"ArrowUp", "ArrowUp"}}, sent, "\033OA", "\033[?1h"},
        {"the keypad", {{"ArrowLeft", "Numpad4"}}, sent, "\033Ot", "\033="},
        {"Backspace", {{"Backspace", "Backspace"}}, sent, "\x7f"},
        {"as Control-H", {.names = {"Backspace", ""}, .backspaceSendsControlH = true}, sent, "\b"},
        {"half a surrogate pair is no key",
         {.names = {"a", "KeyA"}, .modifiers = 1, .text = "A", .shiftedKey = 0xD800},
         sent,
         "\033[97;2u",
         "\033[>12u"},
        {"a release that is reported",
         {.names = {"a", "KeyA"}, .type = 3},
         sent,
         "\033[97;1:3u",
         "\033[>11u"},
    };
    for (const auto& [what, event, result, bytes, output] : cases) {
        Host host;
        host.terminal->feed(output);
        EXPECT_EQ(sendHostKey(*host.terminal, event), result) << what;
        EXPECT_EQ(host.heard, bytes) << what;
    }
}

TEST(HostInput, textsAndPastes) {
    // One Host hears all four calls, but only two of them send. The paste with a line break is
    // refused when the last argument is false; when it is true, CR LF arrives as a single CR.
    Host host;
    EXPECT_FALSE(sendHostText(*host.terminal, ""));
    EXPECT_TRUE(sendHostText(*host.terminal, "日本"));
    EXPECT_FALSE(sendHostTextPaste(*host.terminal, "a\nb", false));
    EXPECT_TRUE(sendHostTextPaste(*host.terminal, "a\r\nb", true));
    EXPECT_EQ(host.heard, "日本a\rb");
}

} // namespace
} // namespace cobaltine
