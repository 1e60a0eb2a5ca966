#include "tests/engine/terminal/ScreenFixture.h"

#include <fstream>
#include <iterator>

using namespace cobaltine;

namespace {

using CellColor = Attribute::Color;

/// What real programs wrote on a screen of 80 by 24, up to the moment before they quit.
struct Recording {
    const char* name;
    std::string_view screen; ///< as a person reads it
    Position cursor;
};

std::string recorded(const std::string& name) {
    std::ifstream file(std::string(RECORDINGS) + "/" + name + ".out", std::ios::binary);
    return {std::istreambuf_iterator<char>(file), {}};
}

std::string lines(const ScreenState& state) {
    std::string text;
    for (const std::string& row : state.rows) text += "\n" + row;
    return text;
}

constexpr Recording recordings[] = {
    {"vim",
     R"(
  1   4     tabs    and     more    tabs
  2   5 The quick brown fox jumps over the lazy dog.
+  3   6 Съешь же ещё этих мягких французских булок, да выпей чаю.
  4   7 A line that is longer than the screen is wide, so that the pager has to
~    wrap it or to cut it off.
  5   8 日本語のテキストも表示できます。
  6   9     tabs    and     more    tabs
  7  10 The quick brown fox jumps over the lazy dog.
+  8  11 Съешь же ещё этих мягких французских булок, да выпей чаю.
  9  12 A line that is longer than the screen is wide, so that the pager has to
~    wrap it or to cut it off.
notes.txt [+]                                                 1,3            Top
  2
  3 /* Приветствие на двух языках */
  4 new words main(void)
  5         {
  6                 const char *names[] = { "мир", "world", "世界" };
  7
  8         for (int i = 0; i < 3; i++)
  9                 printf("Hello, %s!\n", names[i]);
 10         return 0;
 11 }
hello.c [+]                                                   7,0-1          Bot
3 fewer lines)",
     {6, 0}},
    {"less",
     R"(
 30 The quick brown fox jumps over the lazy dog.
 31 Съешь же ещё этих мягких французских булок, да выпей чаю.
 32 A line that is longer than the screen is wide, so that the pager has to wrap
~ it or to cut it off.
 33 日本語のテキストも表示できます。
 34     tabs    and     more    tabs
 35 The quick brown fox jumps over the lazy dog.
 36 Съешь же ещё этих мягких французских булок, да выпей чаю.
 37 A line that is longer than the screen is wide, so that the pager has to wrap
~ it or to cut it off.
 38 日本語のテキストも表示できます。
 39     tabs    and     more    tabs
 40 The quick brown fox jumps over the lazy dog.
 41 Съешь же ещё этих мягких французских булок, да выпей чаю.
 42 A line that is longer than the screen is wide, so that the pager has to wrap
~ it or to cut it off.
 43 日本語のテキストも表示できます。
 44     tabs    and     more    tabs
 45 The quick brown fox jumps over the lazy dog.
 46 Съешь же ещё этих мягких французских булок, да выпей чаю.
 47 A line that is longer than the screen is wide, so that the pager has to wrap
~ it or to cut it off.
 48 日本語のテキストも表示できます。
notes.txt lines 30-48/60 82%)",
     {28, 23}},
    {"top",
     R"(
top - 01:18:27 up 49 min,  0 user,  load average: 40.82, 39.80, 34.85
Tasks:   3 total,   1 running,   2 sleeping,   0 stopped,   0 zombie
%Cpu(s): 17.9 us, 22.8 sy, 59.3 ni,  0.0 id,  0.0 wa,  0.0 hi,  0.0 si,  0.0 st
MiB Mem :  24103.8 total,  17602.8 free,   2350.3 used,   4476.1 buff/cache
MiB Swap:      0.0 total,      0.0 free,      0.0 used.  21753.5 avail Mem

  PID USER      PR  NI    VIRT    RES    SHR S  %CPU  %MEM     TIME+ COMMAND
28076 root      20   0    2920   1808   1700 S   0.0   0.0   0:00.04 sleep 1001
28078 root      20   0    2920   1740   1628 S   0.0   0.0   0:00.03 backup --+
28038 root      20   0    9068   5364   3252 R   0.0   0.0   0:00.14 top -d 2 +













)",
     {0, 23}},
    {"mc",
     R"(
  Left     File     Command     Options     Right
┌<─ /tmp/recdir ──────────────────.[^]>┐┌<┌─────────────────────────┐─────.[^]>┐
│.n     Name      │ Size  │Modify time ││.│ File listing            │dify time │
│/..              │UP--DIR│Dec 25 01:18││/│ Quick view         C-x q│c 25 01:18│
│/docs            │   4096│Mar  1  2026││/│ Info               C-x i│r  1  2026│
│/src             │   4096│Mar  1  2026││/│ Tree                    │r  1  2026│
│ hello.c         │    228│Mar  1  2026││ ├─────────────────────────┤r  1  2026│
│ notes.txt       │   4032│Mar  1  2026││ │ Listing format...       │r  1  2026│
│                 │       │            ││ │ Sort order...           │          │
│                 │       │            ││ │ Filter...               │          │
│                 │       │            ││ │ Encoding...        M-e  │          │
│                 │       │            ││ ├─────────────────────────┤          │
│                 │       │            ││ │ FTP link...             │          │
│                 │       │            ││ │ Shell link...           │          │
│                 │       │            ││ │ SFTP link...            │          │
│                 │       │            ││ │ Panelize                │          │
│                 │       │            ││ ├─────────────────────────┤          │
│                 │       │            ││ │ Rescan             C-r  │          │
├──────────────────────────────────────┤├─└─────────────────────────┘──────────┤
│ hello.c                              ││UP--DIR                               │
└────────────────── 232G / 252G (92%) ─┘└────────────────── 232G / 252G (92%) ─┘
Hint: Tab changes your current panel.
#
 1Help   2Menu   3View   4Edit   5Copy   6RenMov 7Mkdir  8Delete 9PullDn10Quit)",
     {2, 22}},
    {"tmux",
     R"(
 булок, да выпей чаю.                   │21
  2 A line that is longer than the scree│22
n is wide, so that the pager has to wrap│23
 it or to cut it off.                   │24
  3 日本語のテキストも表示できます。    │25
  4     tabs    and     more    tabs    │26
$                                       │27
                                        │28
                                        │29
                                        │30
                                        │$
                                        ├───────────────────────────────────────
                                        │$ printf "\033[1;31mred\033[0m\n"
                                        │red
                                        │$
                                        │
                                        │
                                        │
                                        │
                                        │
                                        │
                                        │
                                        │
[work] 0:bash*)",
     {2, 6}},
};

} // namespace

TEST(Recordings, lookAsTheirProgramsMeantThem) {
    for (const auto& [name, expected, cursor] : recordings) {
        const std::string stream = recorded(name);
        ASSERT_FALSE(stream.empty()) << name;
        Screen screen({.cols = 80, .rows = 24});
        screen.feed(stream);
        EXPECT_EQ(lines(screen.state()), expected) << name;
        EXPECT_EQ(screen.state().cursor, cursor) << name;
    }
}

TEST(Recordings, haveTheColorsOfTheirPrograms) {
    const struct {
        const char* name;
        Position at;
        std::string_view text;
        Attribute attribute;
    } cases[] = {
        {"vim", {45, 16}, "м", {.fg = CellColor::ansi256(1)}},
        {"vim", {0, 11}, "n", {.style = {CharacterStyle::bold, CharacterStyle::inverse}}},
        {"less", {41, 1}, "б", {.style = {CharacterStyle::inverse}}},
        {"mc", {1, 3}, "/", {.fg = CellColor::ansi256(15), .bg = CellColor::ansi256(4)}},
        {"mc", {45, 3}, "u", {.fg = CellColor::ansi256(15), .bg = CellColor::ansi256(6)}},
        {"mc", {45, 4}, "n", {.fg = CellColor::ansi256(15), .bg = CellColor::ansi256(0)}}, // chosen
        {"tmux", {41, 13}, "r", {.fg = CellColor::ansi256(1), .style = {CharacterStyle::bold}}},
        {"tmux", {79, 23}, " ", {.fg = CellColor::ansi256(0), .bg = CellColor::ansi256(2)}},
    };
    for (const auto& [name, at, text, attribute] : cases) {
        Screen screen({.cols = 80, .rows = 24});
        screen.feed(recorded(name));
        EXPECT_EQ(screen->getText(at), text) << name;
        EXPECT_EQ(screen->getCharData(at)->attribute, attribute) << name << " " << text;
    }
}
