/*
 * Checks how links opened with OSC 8 are kept and let go. A printed cell holds a 16-bit code, and
 * a table shared by all terminals leads from the code to the link's text. Codes can therefore run
 * out: the tests fill the table, overwrite or erase linked text and destroy a terminal, to see
 * that codes come free again.
 */
#include "engine/reports/OscServices.h"
#include "tests/engine/reports/ServiceHost.h"

namespace cobaltine {
namespace {

struct HyperlinksTest : testing::Test {
    ServiceHost host;

    std::uint16_t code(std::int64_t column) { return host.terminal->buffer().cursorLine()[column].payload(); }
    /// The payload of the cell; nothing when it has none.
    std::string link(std::int64_t column) {
        const std::any payload = TinyAtom{code(column)}.target();
        return payload.has_value() ? std::any_cast<std::string>(payload) : "";
    }
    // Each call prints one linked asterisk and so moves the cursor on by one column.
    void print(std::string_view payload) {
        host.terminal->feed("\033]8;" + std::string(payload) + "\a*\033]8;;\a");
    }
};

TEST_F(HyperlinksTest, belongToTextPrintedWhileTheyAreOpen) {
    host.terminal->feed("a\033]8;id=1;x:y;z\ab\xD0\xB6\033]8;id=1;\ac");
    const std::string links[] = {"", "id=1;x:y;z", "id=1;x:y;z", ""};
    for (std::int64_t column = 0; column < 4; ++column) EXPECT_EQ(link(column), links[column]) << column;
    EXPECT_EQ(code(1), code(2));

    // An OSC 8 without any fields closes the link, as an empty address does, so the fourth cell
    // has code 0.
    host.terminal->feed("\r\033]8;;x\a*\033]8;;x\a*\033]8;;y\a*\033]8\a*");
    EXPECT_EQ(link(0), ";x");
    EXPECT_EQ(code(1), code(0)) << "the same link, opened again";
    EXPECT_NE(code(2), code(0));
    EXPECT_EQ(code(3), 0);
}

TEST_F(HyperlinksTest, areRefusedWhenTooLongOrSwitchedOff) {
    // With the semicolon before it this address makes a payload of 16,384 bytes, which is still
    // taken; one x more is refused.
    const std::string longest(16'383, 'x');
    host.terminal->feed("\033]8;;a\a*\033]8;;" + longest + "x\a*\033]8;;" + longest + "\a*");
    EXPECT_EQ(link(1), "") << "and the link before it ends";
    EXPECT_EQ(link(2), ";" + longest);
    // The long link is still open here, and switching off ends it as well.
    host.terminal->setEnableOsc8Hyperlinks(false);
    host.terminal->feed("*\033]8;;a\a*");
    EXPECT_EQ(link(3) + link(4), "");
}

TEST_F(HyperlinksTest, releaseCodesThatNoTextCarriesAnyMore) {
    print(";kept");
    host.terminal->feed("\r\n");
    // Each round overwrites the same cell, so in the end just two links are still on the screen.
    for (int i = 0; i < 5000; ++i) {
        host.terminal->feed("\r");
        print(";" + std::to_string(i));
    }
    EXPECT_LE(host.terminal->hyperlinks.held.count(), 1024U);
    EXPECT_EQ(link(0), ";4999");
    host.terminal->feed("\033[A");
    EXPECT_EQ(link(0), ";kept");
}

/// The table of codes belongs to all terminals. This is what others hold of it: all but so many.
struct OtherLinks {
    explicit OtherLinks(std::size_t left) {
        while (const auto atom = TinyAtom::lookup(0)) codes.push_back(atom->code);
        release(left);
    }
    // Without this, later tests in the same process would find the table short of codes.
    ~OtherLinks() { release(codes.size()); }

    void release(std::size_t count) {
        // The count mustn't exceed the codes held, or the subtraction wraps round. The last codes
        // are given back, and the vector shrinks only afterwards because the span points into it.
        const std::size_t kept = codes.size() - count;
        TinyAtom::state().withLock(
            [&](TinyAtom::State& table) { table.release(std::span(codes).subspan(kept)); });
        codes.resize(kept);
    }

    std::vector<std::uint16_t> codes;
};

TEST_F(HyperlinksTest, giveWayWhenTheTableIsFull) {
    OtherLinks others(0);
    print(";a");
    EXPECT_EQ(host.terminal->getText({0, 0}), "*");
    EXPECT_EQ(code(0), 0) << "the text stands without its link";
    others.release(others.codes.size());
    print(";a");
    EXPECT_EQ(link(1), ";a");
}

TEST_F(HyperlinksTest, searchTheScrollbackRarelyForOneThatIsGone) {
    const OtherLinks others(2000);
    host.terminal->changeScrollback(8000);
    constexpr std::size_t unsearched = 1 << 20;
    std::size_t& next = host.terminal->hyperlinks.collectAtCount; // which a search sets
    int searches = 0;
    for (int i = 0; i < 16'000; ++i) {
        // Set anew in each round, so that any other value afterwards shows a search in this round.
        next = unsearched;
        print(";" + std::to_string(i));
        host.terminal->feed("\r\n");
        if (next != unsearched) ++searches;
    }
    EXPECT_LE(searches, 32) << "one for 500 links";

    // Erasing the scrollback takes away the text that held the codes, so a new link finds one
    // again.
    host.terminal->feed("\033[3J");
    print(";new");
    EXPECT_EQ(link(0), ";new") << "all the others are gone";
}

TEST(Hyperlinks, goWithTheirTerminal) {
    std::uint16_t code = 0;
    {
        ServiceHost host;
        code = makePayload(*host.terminal, std::string("x"))->code;
        host.lock.unlock();
    }
    EXPECT_FALSE(TinyAtom{code}.target().has_value());
}

} // namespace
} // namespace cobaltine
