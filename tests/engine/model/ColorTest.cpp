#include "engine/model/Color.h"

#include <cstdio>
#include <gtest/gtest.h>

using namespace cobaltine;

TEST(Color, readsWhatHostsWriteStrictly) {
    const std::pair<const char*, std::optional<Color>> cases[] = {
        {"#fff", Color{0xF0F0, 0xF0F0, 0xF0F0}},
        {"#ffffff", Color{0xFFFF, 0xFFFF, 0xFFFF}},
        {"#abcabcabc", Color{0xABEB, 0xABEB, 0xABEB}},
        {"#123456789abc", Color{0x1234, 0x5678, 0x9ABC}},
        {"rgb:f/f/f", Color{0xF0F0, 0xF0F0, 0xF0F0}},
        {"rgb:ff/f/0", Color{0xFFFF, 0x0F0F, 0}},
        {"rgb:1/2/3/4", {}},
        {"rgb:12345/0/0", {}},
        {"rgb:/1/2", {}},
        {"rgb:1/2/", {}},
        {"rgb:1/2", {}},
        {"#ffff", {}},
        {"#ggg", {}},
        {"#", {}},
        {" #fff", {}},
        {"RGB:ff/ff/ff", {}},
    };
    for (const auto& [text, color] : cases) EXPECT_EQ(Color::parse(text), color) << text;
}

TEST(Color, readsWhatProgramsWriteLeniently) {
    EXPECT_EQ(Color::parseLenient("#1z2233"), (Color{0x0101, 0x2222, 0x3333}));
    EXPECT_EQ(Color::parseLenient("rgb:fffff/0/0"), (Color{0xFFFF, 0x000F, 0}));
    EXPECT_EQ(Color::parseLenient("rgb:"), std::nullopt);
    EXPECT_EQ(Color::defaultForeground.formatted(), "rgb:8a3d/8a3d/8a3d");
}

TEST(Color, derives256ColorsFrom16) {
    const auto hex = [](const Color& color) {
        char text[8];
        std::snprintf(text, sizeof text, "%02x%02x%02x", color.red >> 8, color.green >> 8, color.blue >> 8);
        return std::string(text);
    };
    const auto entries = [&](const std::vector<Color>& palette, std::initializer_list<int> indexes) {
        std::vector<std::string> result;
        for (const int i : indexes) result.push_back(hex(palette.at(i)));
        return result;
    };
    using Entries = std::vector<std::string>;

    const auto& base = Color::terminalAppColors;
    EXPECT_EQ(entries(Color::xtermAnsi256Palette(base), {1, 16, 21, 196, 231, 232, 255}),
              (Entries{"c23621", "000000", "0000ff", "ff0000", "ffffff", "080808", "eeeeee"}));

    LabPalette dark{Color::defaultBackground, Color::defaultForeground};
    EXPECT_EQ(entries(Color::labAnsi256Palette(base, dark), {16, 196, 46, 226, 21, 201, 51, 231, 232, 255}),
              (Entries{"000000", "c23621", "25bc24", "adad27", "492ee1", "d338d3", "33bbc8", "8a8a8a",
                       "080808", "848484"}));

    LabPalette light{Color::fromRgb8(255, 255, 255), Color::fromRgb8(0, 0, 0)};
    EXPECT_EQ(entries(Color::labAnsi256Palette(base, light), {16, 231}), (Entries{"000000", "ffffff"}));
    light.harmonious = true;
    EXPECT_EQ(entries(Color::labAnsi256Palette(base, light), {16, 231}), (Entries{"ffffff", "000000"}));
}

TEST(Color, movesAForegroundOnlyAsFarAsTheContrastNeeds) {
    const platform::Color grey{0.5, 0.5, 0.5, 0.25};
    const platform::Color white{1, 1, 1};
    EXPECT_EQ(withMinimumContrast(grey, 1, grey), grey);
    EXPECT_EQ(withMinimumContrast(grey, 3, white), grey);
    const platform::Color darker = withMinimumContrast(grey, 7, white);
    EXPECT_NEAR(darker.red, 0x59 / 255.0, 0.001); // 7:1 on white
    EXPECT_EQ(darker.alpha, grey.alpha);
    // Towards black nothing reaches 4.5 on a dark background, so it turns light.
    EXPECT_GT(withMinimumContrast({0.1, 0.1, 0.1}, 4.5, {0.15, 0.15, 0.15}).red, 0.45);
}
