#include "platform/Text.h"
#include "tests/engine/terminal/ScreenFixture.h"

using namespace cobaltine;

using CellColor = Attribute::Color;
using Style = CharacterStyle;

TEST(CharacterAttributes, followTheSequence) {
    constexpr Attribute plain;
    constexpr CellColor custom = CellColor::trueColor(1, 2, 3);
    const auto underlined = [](UnderlineStyle style) {
        return Attribute{.style = {Style::underline}, .underlineStyle = style};
    };
    const struct {
        std::string_view parameters;
        Attribute attribute;
    } cases[] = {
        {"1;31", {.fg = CellColor::ansi256(1), .style = {Style::bold}}},
        {"1;31;0", plain},
        {"1;31;;3", {.style = {Style::italic}}},
        {"1;2;3;5;7;8;9;22;23;25;27;28;29", plain},
        {"1;2;22", plain},
        {"1;21", {.style = {Style::bold, Style::underline}, .underlineStyle = UnderlineStyle::doubled}},
        {"97;107", {.fg = CellColor::ansi256(15), .bg = CellColor::ansi256(15)}},
        {"31;44;39;49", plain},
        {"6;10;98;999", plain},

        {"4", underlined(UnderlineStyle::single)},
        {"4:3", underlined(UnderlineStyle::curly)},
        {"4:9", underlined(UnderlineStyle::single)},
        {"4:3;4:0", plain},
        {"4;3", {.style = {Style::underline, Style::italic}, .underlineStyle = UnderlineStyle::single}},
        {"1:3", {.style = {Style::bold, Style::italic}}},

        {"38;5;300", {.fg = CellColor::ansi256(255)}},
        {"38;5", plain},
        {"38", plain},
        {"38;2;1;2;300;1", {.fg = CellColor::trueColor(1, 2, 255), .style = {Style::bold}}},
        {"38;2;1;2", {.style = {Style::bold, Style::dim}}},
        {"38;7;1", {.style = {Style::bold}}},
        {"38:2:1:2:3", {.fg = custom}},
        {"38:2::1:2:3", {.fg = custom}},
        {"38:2:9:1:2:3:0:1;3", {.fg = custom, .style = {Style::italic}}},
        {"48:5:1;1", {.bg = CellColor::ansi256(1), .style = {Style::bold}}},
        {"48:5;1", {.style = {Style::bold}}},
        {"58;2;1;2;3", {.underlineColor = custom}},
        {"58;2;1;2;3;59", plain},
    };
    for (const auto& [parameters, attribute] : cases) {
        Screen screen;
        screen.feed("\033[" + std::string(parameters) + "m");
        EXPECT_EQ(screen->pen.attribute, attribute) << parameters;
        screen.feed("x");
        EXPECT_EQ(screen->getCharData({0, 0})->attribute, attribute) << parameters << " on a letter";
        screen.feed("\033[>4;2m\033[?4m");
        EXPECT_EQ(screen->pen.attribute, attribute) << "these are about keys";
        screen.feed("\033[m");
        EXPECT_EQ(screen->pen.attribute, plain);
    }
}

// A program that uses one colour after another never runs out of them, as long as few are on the screen.
TEST(CharacterAttributes, makeRoomForNewOnes) {
    Screen screen({.cols = 10, .rows = 4}, {.scrollback = 0});
    screen.feed("\033[1;4mold\033[m ");
    for (int i = 0; i < 70'000; ++i)
        screen.feed("\033[48;2;" + std::to_string(i >> 16) + ";" + std::to_string(i >> 8 & 255) + ";" +
                    std::to_string(i & 255) + "m");
    screen.feed("new\033[K");
    const CellColor last = CellColor::trueColor(1, 70'000 >> 8 & 255, (70'000 & 255) - 1);
    EXPECT_EQ(screen->getCharData({0, 0})->attribute.style, (CharacterStyles{Style::bold, Style::underline}));
    EXPECT_EQ(screen->getCharData({4, 0})->attribute.bg, last);
    EXPECT_EQ(screen->getCharData({9, 0})->attribute.bg, last);
}

// Pictures made of characters may use up all styles there are. Those that scroll away keep them only roughly.
TEST(CharacterAttributes, goOnInColorBehindPicturesOfCharacters) {
    std::string picture = "\r\n"; // behind an empty line, as between two pictures
    for (int i = 0; i < 70'000; ++i)
        picture += "\033[38;2;" + std::to_string(i >> 16) + ";" + std::to_string(i >> 8 & 255) + ";" +
                   std::to_string(i & 255) + "m#";
    const CellColor vivid = CellColor::trueColor(200, 100, 50);
    const CellColor roughlyVivid = CellColor::trueColor(170, 85, 85);
    const struct {
        const char* where;
        Terminal::Size size;
        CellColor shown;
    } cases[] = {{"the picture has scrolled away", {.cols = 100, .rows = 4}, vivid},
                 {"it is still on the screen", {.cols = 1000, .rows = 80}, roughlyVivid}};
    for (const auto& [where, size, shown] : cases) {
        Screen screen(size, {.scrollback = 1000});
        screen.feed(picture + "\r\n\033[1;35mls\033[0;48;2;200;100;50mvivid\033[K");
        const std::int64_t row = screen->buffer().y();
        const Attribute listed = screen->getCharData({0, row})->attribute;
        EXPECT_EQ(listed.fg, CellColor::ansi256(5)) << where;
        EXPECT_EQ(listed.style, CharacterStyles(Style::bold)) << where;
        EXPECT_EQ(screen->getCharData({2, row})->attribute.bg, shown) << where;
        EXPECT_EQ(screen->getCharData({99, row})->attribute.bg, shown) << where;
        EXPECT_EQ(screen->pen.attribute.bg, vivid) << where;
    }
}

TEST(CharacterAttributes, keepTheirColorsWhenOnlyAccentedLettersRunOut) {
    Screen screen({.cols = 1000, .rows = 4}, {.scrollback = 1000});
    std::string letters = "\033[38;2;200;100;50m";
    for (char32_t letter = 0x4E00; letter < 0x4E00 + 1000; ++letter)
        for (char32_t accent = 0x300; accent < 0x300 + 70; ++accent) {
            platform::appendScalar(letters, letter);
            platform::appendScalar(letters, accent);
        }
    screen.feed(letters);
    EXPECT_EQ(screen->buffer().lines()[0].charData(0).attribute.fg, CellColor::trueColor(200, 100, 50));
}
