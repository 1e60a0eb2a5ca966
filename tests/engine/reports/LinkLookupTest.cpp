/*
 * Looks for links in plain text and on terminal screens. The first tests hand UTF-16 text straight
 * to findImplicitLinks; the others feed a Screen and ask for the link at a cell, through
 * implicitLinkMatch, explicitLinkMatch or link, which picks the kinds by mode. Implicit links are
 * recognised from the text, explicit ones were set by the program with OSC 8.
 */
#include "engine/reports/LinkLookup.h"

#include "engine/reports/ImplicitLinks.h"
#include "platform/Text.h"
#include "tests/engine/terminal/ScreenFixture.h"

#include <ctime>

namespace cobaltine {
namespace {

using namespace std::literals;
using Mode = LinkLookupMode;

TEST(ImplicitLinks, areAddressesAndPaths) {
    struct Case {
        std::string_view text;
        std::vector<std::string> links;
    };
    // Punctuation after an address is left out, but a closing bracket stays when its opening one
    // is inside the address, as in Cell_(biology). A bare word with a slash is no path, and
    // neither is $1/a.txt, although $HOME/src is one.
    const Case cases[] = {
        {"see https://a.example/x?y=1&z=2, or mailto:me@b.example.",
         {"https://a.example/x?y=1&z=2", "mailto:me@b.example"}},
        {"(https://a.example/w/Cell_(biology)) done", {"https://a.example/w/Cell_(biology)"}},
        {"http://[::1]:8080/x", {"http://[::1]:8080/x"}},
        {"GET https://a.example/x/: 404; proxy_pass http://[::1]:3000; is it http://b.example/?!",
         {"https://a.example/x/", "http://[::1]:3000", "http://b.example/"}},
        {"ssh://host and file:/etc/hosts", {"ssh://host", "file:/etc/hosts"}},
        {"/usr/bin/env ~/.profile ./run ../up", {"/usr/bin/env", "~/.profile", "./run", "../up"}},
        {"src/main.cpp:12:3: error", {"src/main.cpp:12:3"}},
        {"either/or and 1/2", {}},
        {"\"$HOME/src\" \"lib/$ARCH/libc.so\"", {"$HOME/src", "lib/$ARCH/libc.so"}},
        {"$1/a.txt", {}},
        {"config in .config/tool", {".config/tool"}},
        {"два https://пример.рф/путь слова", {"https://пример.рф/путь"}},
        {"no links here. none", {}},
    };
    for (const Case& each : cases) {
        const auto text = std::make_shared<const std::u16string>(platform::utf16FromUtf8(each.text));
        std::vector<std::string> links;
        // The ranges count UTF-16 units, so the text is cut before it is converted to UTF-8.
        for (const platform::TextRange link : findImplicitLinks(text))
            links.push_back(platform::utf8FromUtf16(std::u16string_view(*text).substr(
                static_cast<std::size_t>(link.start), static_cast<std::size_t>(link.length()))));
        EXPECT_EQ(links, each.links) << each.text;
    }
}

TEST(ImplicitLinks, takeNoMinutesToFindInHostileText) {
    std::u16string text;
    while (text.size() < 200'000) text += u"http://";
    const std::clock_t start = std::clock(); // of this program's own work
    EXPECT_TRUE(findImplicitLinks(std::make_shared<const std::u16string>(text)).empty());
    EXPECT_LT(std::clock() - start, 20 * CLOCKS_PER_SEC);
}

// Rows count from the top of the buffer, scrollback included.
std::optional<LinkMatch> matchAt(Screen& screen, Position at) {
    return implicitLinkMatch(*screen, at, screen->buffer());
}

TEST(LinkLookup, findsAnAddressFromEveryCellOfIt) {
    // The emoji takes two units of text and two columns, the ideograph one and two.
    Screen screen({.cols = 12, .rows = 4});
    screen.feed("😀漢 http://a.b/c x\r\nhttp://d\r\n");
    // The two wide characters and the space fill columns 0 to 4, so the address starts at column 5
    // but at unit 4 of the text. Seven of its characters fit before column 12 and five go to the
    // next row. Range ends are exclusive.
    const std::vector<LinkMatch::RowRange> wrapped{{0, {5, 12}}, {1, {0, 5}}};
    const LinkMatch match{
        .text = "http://a.b/c", .row = 1, .range = {0, 5}, .isExplicit = false, .rowRanges = wrapped};
    EXPECT_EQ(matchAt(screen, {4, 1}), match);
    struct Case {
        const char* name;
        Position at;
        std::optional<std::string> text;
    };
    // A column left of the screen counts as column 0, but a row below the buffer finds nothing.
    const Case cases[] = {
        {"before it", {4, 0}, {}},
        {"first cell", {5, 0}, "http://a.b/c"},
        {"last cell", {4, 1}, "http://a.b/c"},
        {"after it", {5, 1}, {}},
        {"where nothing was written", {9, 1}, {}},
        {"another line", {3, 2}, "http://d"},
        {"left of the screen", {-5, 2}, "http://d"},
        {"below the buffer", {0, 99}, {}},
    };
    for (const Case& each : cases)
        EXPECT_EQ(link(*screen, {.position = each.at}, Mode::explicitAndImplicit), each.text) << each.name;
    EXPECT_EQ(link(*screen, {.position = {5, 0}}, Mode::explicitOnly), std::nullopt);
}

TEST(LinkLookup, findsTheLinkThatAProgramMadeOfAnyText) {
    Screen screen({.cols = 10, .rows = 3});
    // Only the first two semicolons after the 8 separate fields, so the address keeps its own. The
    // linked text covers columns 2 to 7, and column 5 is the right half of a wide character.
    screen.feed("ab\x1B]8;id=1;http://a.b/?c;d\a漢字 e\x1B]8;;\a http://x.y");
    const LinkMatch match{
        .text = "http://a.b/?c;d", .row = 0, .range = {2, 8}, .isExplicit = true, .rowRanges = {{0, {2, 8}}}};
    for (const std::int64_t column : {2, 5, 7})
        EXPECT_EQ(explicitLinkMatch(*screen, {column, 0}, screen->buffer()), match) << column;
    EXPECT_EQ(link(*screen, {.position = {1, 0}}, Mode::explicitAndImplicit), std::nullopt);
    EXPECT_EQ(link(*screen, {.position = {0, 1}}, Mode::explicitAndImplicit), "http://x.y");

    screen->setEnableOsc8Hyperlinks(false);
    EXPECT_EQ(link(*screen, {.position = {2, 0}}, Mode::explicitAndImplicit), std::nullopt);
}

TEST(LinkLookup, findsNoLinkAcrossAPromptAndWhatIsTypedThere) {
    Screen screen({.cols = 30, .rows = 3});
    // Without the marks this would read as one path, ~/src/usr/lib. The input starts at column 5,
    // and the link is cut there.
    screen.feed("\x1B]133;A\a~/src\x1B]133;B\a/usr/lib");
    EXPECT_EQ(link(*screen, {.position = {1, 0}}, Mode::explicitAndImplicit), "~/src");
    EXPECT_EQ(link(*screen, {.position = {5, 0}}, Mode::explicitAndImplicit), "/usr/lib");
}

TEST(LinkLookup, looksNoFurtherInALineThanALinkCanReach) {
    TerminalOptions options;
    options.scrollback = 5000;
    Screen screen({.cols = 100, .rows = 10}, options);
    const std::string text(100'000, 'x');
    // The address begins at character 100,001 of one wrapped line, which is row 1000, column 1.
    // The rows asked about below lie 100 or more rows above it.
    screen.feed(text + " http://a.b/c " + text);
    const std::int64_t row = 1000;
    EXPECT_EQ(matchAt(screen, {2, row})->text, "http://a.b/c");
    const std::clock_t start = std::clock(); // of this program's own work
    for (std::int64_t other = 0; other < 900; other += 10)
        EXPECT_EQ(matchAt(screen, {2, other}), std::nullopt);
    EXPECT_LT(std::clock() - start, 20 * CLOCKS_PER_SEC);
    // The line before takes 2001 rows, so this one starts at row 2001, and row 2300 is some 29,900
    // characters into it.
    screen.feed("\r\nhttp://a.b/" + std::string(50'000, 'y'));
    EXPECT_EQ(matchAt(screen, {2, 2300}), std::nullopt) << "nobody knows its beginning here";
}

TEST(LinkLookup, seesWhatChangedSinceTheLastLook) {
    Screen screen({.cols = 20, .rows = 2});
    screen.feed("http://a.b");
    EXPECT_EQ(matchAt(screen, {3, 0})->text, "http://a.b");
    screen.feed("/c");
    EXPECT_EQ(matchAt(screen, {3, 0})->text, "http://a.b/c");
    // The second line feed scrolls the two-row screen by one. The old line is still row 0 of the
    // buffer, while row 0 of the screen is now row 1 of the buffer.
    screen.feed("\r\n\n"); // into the scrollback, where it stays the same line in another row
    screen.feed("\x1B[Hhttp://d");
    EXPECT_EQ(matchAt(screen, {3, 0})->text, "http://a.b/c");
    EXPECT_EQ(link(*screen, {.position = {3, 0}, .rows = LinkLookupLocation::Rows::screen},
                   Mode::explicitAndImplicit),
              "http://d");
}

} // namespace
} // namespace cobaltine
