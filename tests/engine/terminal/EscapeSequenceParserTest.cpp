/*
 * Feeds byte streams to the parser and compares a written log of the handler calls it makes with
 * the expected one. callsFor is the hub: it gives a fresh parser the stream in pieces of a chosen
 * length and returns what its recorder wrote down. A table fixes the log of known streams, and
 * random streams must give the same log whether they come whole, bytewise or in irregular pieces.
 * The last two tests parse from inside a handler call and count the allocations of repeated
 * parsing.
 */
#include "tests/engine/terminal/RecordedCalls.h"

#include "platform/testing/AllocationCounter.h"

#include <functional>
#include <gtest/gtest.h>
#include <random>

using namespace cobaltine;
using cobaltine::testing::bytesOf;
using cobaltine::testing::RecordedCalls;

namespace {

// The limit counts the code and its semicolon as well: in the table, `2;` and 9,998 letters make
// exactly 10,000 bytes and are dispatched, while one letter more is skipped.
constexpr std::int64_t oscLimit = 10'000;

/// What a parser calls for a stream that comes in pieces; `pieceLength` is asked for each of them.
std::string callsFor(std::string_view stream, const std::function<std::size_t()>& pieceLength,
                     std::int64_t maximumOscBytes = oscLimit) {
    EscapeSequenceParser parser(maximumOscBytes);
    RecordedCalls calls;
    // A length of 0 would keep this loop going forever. One beyond the rest is fine, as substr
    // cuts it down; so the size of the piece is removed below, not the length asked for.
    while (!stream.empty()) {
        // A copy of its own lets the sanitizer see a step beyond the piece.
        const std::string piece(stream.substr(0, pieceLength()));
        parser.parse(bytesOf(piece), calls);
        stream.remove_prefix(piece.size());
    }
    // Nothing is flushed at the end. The log of `a` with 0xE2 0x82 behind it is just `text a`, for
    // the two bytes still wait for a third.
    return calls.text();
}

std::string callsFor(std::string_view stream, std::int64_t maximumOscBytes = oscLimit) {
    // The lambda sees this function's own `stream`, which stays whole while the callee shortens
    // its copy, so a single piece takes it all.
    return callsFor(stream, [&] { return stream.size(); }, maximumOscBytes);
}

std::string repeated(std::string_view text, int count) {
    std::string result;
    for (int i = 0; i < count; ++i) result += text;
    return result;
}

struct StreamCase {
    const char* name;
    std::string stream;
    // One line per call, with text bytes outside printable ASCII as a backslash and two hex
    // digits. One-byte pieces must give the same log, so text that comes in several calls still
    // has to read as one line.
    std::string calls;
};

using namespace std::string_literals;

// Some literals are split because a hex escape takes every hex digit that follows: `\x9B` right
// before `31m` would swallow the 31. Omitted numbers count, too: 23 semicolons give 24 zeros,
// which still fit, while 24 semicolons spoil the device control string in the last case. Code 7501
// takes a payload of 4,087 bytes but not 4,088, and 7577 takes 8,192 but not 8,193, although the
// general limit is 10,000 here.
const StreamCase streams[] = {
    // Text
    {"text ends at a control", "ab\r\ncd", "text ab\ncontrol 0D\ncontrol 0A\ntext cd\n"},
    {"all from 0x20 up is text in the ground state", "\x7F\x9B"s + "31m\xFF", "text \\7F\\9B31m\\FF\n"},
    {"a cut character waits for the next feed", "a\xE2\x82", "text a\n"},
    {"a control ends a cut character", "\xE2\x82\n\xAC", "text \\E2\\82\ncontrol 0A\ntext \\AC\n"},

    // Control sequences
    {"no number is one 0", "\x1B[m", "CSI 0 m\n"},
    {"omitted numbers are 0", "\x1B[;5;H", "CSI 0;5;0 H\n"},
    {"numbers end at 65535", "\x1B[65535;65536;99999999999999999999C", "CSI 65535;65535;65535 C\n"},
    {"colons join numbers for m", "\x1B[4:3;38:2m", "CSI 4:3;38:2 m\n"},
    {"colons mean nothing to others", "\x1B[4:3n", "CSI 4;3 n\n"},
    {"no colon may come first", "\x1B[:m", "error 3A in state 3\ntext m\n"},
    {"a colon may follow a marker", "\x1B[?:m", "CSI ? 0:0 m\n"},
    {"24 numbers are enough", "\x1B[" + repeated(";", 23) + "m", "CSI 0" + repeated(";0", 23) + " m\n"},
    {"25 are too many", "\x1B[" + repeated("1;", 24) + "1mx\x1B[2m", "text x\nCSI 2 m\n"},
    {"marker and intermediates", "\x1B[?25$p\x1B[ q", "CSI ?$ 25 p\nCSI   0 q\n"},
    {"16 intermediates are kept", "\x1B[" + repeated("!", 40) + "p", "CSI " + repeated("!", 16) + " 0 p\n"},
    {"a late marker or number spoils it", "\x1B[1?2hA\x1B[!1pB", "text AB\n"},
    {"controls act at once", "\x1B[3\n1\x7Fm", "control 0A\nCSI 31 m\n"},
    {"CAN gives it up", "\x1B[1;2\x18m", "control 18\ntext m\n"},
    {"ESC begins anew", "\x1B[1;2\x1B[3m", "CSI 3 m\n"},
    {"a letter beyond ASCII spoils it", "\x1B[1\xC3m", "error C3 in state 4\ntext m\n"},

    // ESC sequences
    {"ESC sequences", "\x1B"s + "7\x1B(0\x1B #8", "ESC 7\nESC ( 0\nESC  # 8\n"},
    {"8-bit controls act behind ESC only", "\x1B\x9B"s + "31m\x1B\x85", "CSI 31 m\ncontrol 85\n"},
    {"SOS and PM are dropped", "\x1BXabc\n\x1B\\\x1B^abc\x9Cx", "ESC \\\ntext x\n"},

    // OSC strings
    {"BEL ends a title", "\x1B]2;hi;you\x07x", "OSC 2\npayload hi;you\nend 07\ntext x\n"},
    {"ESC \\ ends it", "\x1B]2;hi\x1B\\", "OSC 2\npayload hi\nend 1B\nESC \\\n"},
    {"so does the 8-bit end", "\x1B]2;hi\x9Cx", "OSC 2\npayload hi\nend 9C\ntext x\n"},
    {"but not inside a character", "\x1B]2;\xE2\x9C\x9C\xF0\x9F\x9C\x9C.\x07",
     "OSC 2\npayload \\E2\\9C\\9C\\F0\\9F\\9C\\9C.\nend 07\n"},
    {"other 8-bit controls are text", "\x1B]2;a\x85\x9B\x07", "OSC 2\npayload a\\85\\9B\nend 07\n"},
    {"unless nothing stands before them", "\x1B]\x85x", "control 85\ntext x\n"},
    {"a control inside is dropped", "\x1B]2;a\nb\x07", "OSC 2\npayload ab\nend 07\n"},
    {"an 8-bit control behind it acts", "\x1B]2;a\n\x85"s + "b\x07", "control 85\ntext b\ncontrol 07\n"},
    {"CAN gives it up silently", "\x1B]2;hi\x18x", "text x\n"},
    {"without a semicolon all is the code", "\x1B]104\x07", "OSC 104\npayload \nend 07\n"},
    {"a code is a number", "\x1B]x;y\x07\x1B];y\x07\x1B]-1;y\x07\x1B]99999999999999999999;y\x07\x1B]\x07",
     ""},
    {"a long string is skipped to a control", "\x1B]2;" + repeated("a", oscLimit - 1) + "\x9Cz\x07x",
     "text x\n"},
    {"the limit itself fits", "\x1B]2;" + repeated("a", oscLimit - 2) + "\x07",
     "OSC 2\npayload " + repeated("a", oscLimit - 2) + "\nend 07\n"},

    // The two codes with strict ends
    {"program status needs all of ESC \\", "\x1B]7501;k=v\x1B\\x", "OSC 7501\npayload k=v\nend 1B\ntext x\n"},
    {"another byte gives it up and acts", "\x1B]7501;k=v\x1B[5nx", "CSI 5 n\ntext x\n"},
    {"BEL ends it too", "\x1B]7501;k=v\x07", "OSC 7501\npayload k=v\nend 07\n"},
    {"controls are its text", "\x1B]7501;a\n\x85\x07", "OSC 7501\npayload a\\0A\\85\nend 07\n"},
    {"no control may hide in its code", "\x1B]75\n01;a\x07\x1B]75\n77;a\x07", ""},
    {"nor other ways to write it", "\x1B]07501;a\x07\x1B]7501\x07\x1B]07577;a\x07", ""},
    {"its limit is lower",
     "\x1B]7501;" + repeated("a", 4087) + "\x07\x1B]7501;" + repeated("a", 4088) + "\x07",
     "OSC 7501\npayload " + repeated("a", 4087) + "\nend 07\n"},
    {"a long one still ends at 0x9C", "\x1B]7501;" + repeated("a", 5000) + "\xE2\x9C\x9C\x9Cx", "text x\n"},
    {"7577 needs a 7-bit end and beginning", "\x1B]7577;a\x9C\x1B\x9D"s + "7577;a\x07\x1B]7577;a\x07",
     "OSC 7577\npayload a\nend 07\n"},
    {"7577 has a limit of its own",
     "\x1B]7577;" + repeated("a", 8193) + "\x07\x1B]7577;" + repeated("a", 8192) + "\x1B\\",
     "OSC 7577\npayload " + repeated("a", 8192) + "\nend 1B\n"},

    // APC strings
    {"APC keeps 0x9C", "\x1B_Ga\x9C"s + "b\x1B\\", "APC\npayload Ga\\9Cb\nESC \\\n"},
    {"an empty or cancelled APC is nothing", "\x1B_\x07\x1B_G\x1A", ""},

    // Device control strings
    {"DCS", "\x1BP$qm\x1B\\", "DCS $ 0 q\nput m\nunhook\nESC \\\n"},
    {"DCS data are bytes from 0xA0 up and controls", "\x1BP1;2q#\n\xC3\x7F\xA9\x9Cx",
     "DCS 1;2 q\nput #\\0A\\C3\\A9\nunhook\ntext x\n"},
    {"an abandoned DCS is not unhooked", "\x1BP1qab\x18x", "DCS 1 q\nput ab\ncontrol 18\ntext x\n"},
    {"DCS without a handler", "\x1BPzab\x1B\\", "ESC \\\n"},
    {"a colon spoils a DCS", "\x1BP1:2qab\x1B\\x", "ESC \\\ntext x\n"},
    {"as do too many numbers", "\x1BPqa\x18\x1BP" + repeated(";", 24) + "qb\x1B\\",
     "DCS 0 q\nput a\ncontrol 18\nESC \\\n"},
};

/// Pieces of sequences in any order: most of it is nonsense that just misses being right.
std::string randomStream(std::mt19937& random) {
    // Two runs of twelve semicolons make 25 numbers, one more than fit, and two runs of twelve
    // exclamation marks pass the 16 intermediates that are kept. Lone lead bytes such as 0xE2
    // leave characters cut, and `75` with `01;` builds a code from halves.
    static const std::string pieces[] = {
        "\x1B",
        "\x1B[",
        "\x1B]",
        "\x1BP",
        "\x1B_",
        "\x1B\\",
        "\x1BX",
        "[",
        "]",
        "\\",
        "?",
        ">",
        ":",
        ";",
        "1",
        "38",
        "70000",
        " ",
        "$",
        "m",
        "H",
        "q",
        "c",
        "7501;",
        "7577;",
        "2;",
        "75",
        "01;",
        "abc",
        "\n",
        "\x07",
        "\x18",
        "\x7F",
        "\x80",
        "\x85",
        "\x90",
        "\x9B",
        "\x9C",
        "\x9D",
        "\x9F",
        "\xA0",
        "\xC2",
        "\xE2",
        "\xE2\x9C",
        "\xD0\x96",
        "\xF0",
        "\xFF",
        ";;;;;;;;;;;;",
        "!!!!!!!!!!!!",
        "plain text that fills more than one block of bytes",
    };
    std::string stream;
    // Takes 0 to 39 pieces. The standard lays down the engine's numbers but not those of the
    // library's distributions, so with plain remainders a seed gives the same streams with any
    // library.
    for (std::size_t count = random() % 40; count > 0; --count)
        stream += pieces[random() % std::size(pieces)];
    return stream;
}

} // namespace

TEST(EscapeSequenceParser, callsWhatAStreamSaysHoweverItIsCut) {
    for (const StreamCase& each : streams) {
        SCOPED_TRACE(each.name);
        EXPECT_EQ(callsFor(each.stream), each.calls);
        EXPECT_EQ(callsFor(each.stream, [] { return 1; }), each.calls);
        // Cuts end at byte 99, or the strings of thousands of bytes would be parsed anew for each
        // of their bytes.
        for (std::size_t cut = 1; cut < std::min<std::size_t>(each.stream.size(), 100); ++cut) {
            std::size_t next = cut;
            // The first call yields `cut`, the next one the full size, which callsFor trims to the
            // rest: ten bytes cut at 3 come as 3 and 7.
            EXPECT_EQ(callsFor(each.stream, [&] { return std::exchange(next, each.stream.size()); }),
                      each.calls)
                << "cut at " << cut;
        }
    }
}

TEST(EscapeSequenceParser, readsWholeSequencesLikeSingleBytes) {
    std::mt19937 random(1);
    for (int i = 0; i < 20'000; ++i) {
        const std::string stream = randomStream(random);
        const std::int64_t limit = i % 20;
        const std::string whole = callsFor(stream, limit);
        // There is no expected log for a random stream, so the whole feed is the yardstick. The
        // message shows control bytes escaped.
        ASSERT_EQ(callsFor(stream, [] { return 1; }, limit), whole) << ::testing::PrintToString(stream);
        // Lengths run from 1 to 9; the added 1 rules out the empty piece on which callsFor would
        // hang.
        ASSERT_EQ(callsFor(
                      stream, [&] { return 1 + random() % 9; }, limit),
                  whole)
            << ::testing::PrintToString(stream);
    }
}

namespace {

/// Does something at a bell, as a terminal or its host may.
struct ActsOnBell : RecordedCalls {
    // Must be set before a bell arrives, since calling an empty std::function throws.
    std::function<void()> action;

    void executeControl(std::uint8_t control) {
        // Recorded first, so that the bell stands before whatever the action causes.
        RecordedCalls::executeControl(control);
        if (control == 0x07) action();
    }
};

} // namespace

TEST(EscapeSequenceParser, mayBeFedFromInsideACall) {
    EscapeSequenceParser parser(oscLimit);
    ActsOnBell calls;
    // The inner stream starts as if nothing were pending: `in` is text although the outer sequence
    // is still open. Its own unfinished `2` is lost, and the outer sequence goes on from 3 with
    // `;1m`, which makes 3;1.
    calls.action = [&] { parser.parse(bytesOf("in\x1B[2"), calls); };
    parser.parse(bytesOf("\x1B[3"), calls);
    parser.parse(bytesOf("\x07;1m"), calls);
    EXPECT_EQ(calls.text(), "control 07\ntext in\nCSI 3;1 m\n");
}

TEST(EscapeSequenceParser, allocatesNothingInSteadyState) {
    struct Deaf {
        void print(Bytes, std::size_t) {}
        void executeControl(std::uint8_t) {}
        void escDispatch(std::string_view, char) {}
        void csiDispatch(char, const CsiParameters&, std::string_view) {}
        std::unique_ptr<DcsHandler> dcsHandler(std::string_view, const CsiParameters&, char) { return {}; }
        void oscDispatch(const OscCommand&) {}
        void apcDispatch(Bytes) {}
        void parseError(const ParsingState&) {}
    } deaf;
    // Ends in the first half of a two-byte character, so each repetition starts with a byte held
    // back from the round before.
    const Bytes stream = bytesOf(
        "text "
        "\xD0\x96\r\n\x1B[1;38:2:1:2:3mx\x1B[?25h\x1B(0\x1B]8;;http://host/path\x1B\\\x1B_Gabc\x1B\\\xD0");
    EscapeSequenceParser parser(oscLimit);
    // This first round may still allocate buffers that the parser goes on using; the counted ones
    // must not.
    parser.parse(stream, deaf);
    const std::uint64_t before = platform::AllocationCounter::thisThread();
    for (int i = 0; i < 100; ++i) parser.parse(stream, deaf);
    EXPECT_EQ(platform::AllocationCounter::thisThread(), before);
}
