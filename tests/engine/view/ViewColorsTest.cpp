#include "engine/view/ViewColors.h"

#include "tests/engine/view/ShownView.h"

namespace cobaltine {
namespace {

/// From "#rrggbb".
platform::Color color(std::string_view text) {
    return Color::parse(text).value().platformColor();
}

std::string name(const platform::Color& color) {
    return Color::fromPlatform(color).formatted();
}

TEST(ViewColors, belongToTheProgramUntilItGivesThemBack) {
    struct Step {
        const char* what;
        std::function<void(TerminalView&)> host;
        const char* output;
        const char* text;
        const char* ground;
        const char* caret;
    };
    const auto nothing = [](TerminalView&) {};
    const Step steps[] = {
        {"a new view has the engine's own colours", nothing, "", "rgb:8a3d/8a3d/8a3d", "#000000",
         "rgb:8a3d/8a3d/8a3d"},
        {"the host chooses",
         [](TerminalView& view) {
             view.setNativeForegroundColor(color("#111111"));
             view.setNativeBackgroundColor(color("#222222"));
             view.setCaretColor(color("#333333"));
         },
         "", "#111111", "#222222", "#333333"},
        {"a program does", nothing, "\033]10;#aa0000;#00aa00;#0000aa\a", "#aa0000", "#00aa00", "#0000aa"},
        {"and again, quickly", nothing, "\033]11;#00bb00\a\033]11;#00cc00\a", "#aa0000", "#00cc00",
         "#0000aa"},
        {"in reverse video", nothing, "\033[?5h", "#00cc00", "#aa0000", "#0000aa"},
        {"it takes all back", nothing, "\033[?5l\033]110\a\033]111\a\033]112\a", "#111111", "#222222",
         "#333333"},
        {"the host chooses while the program's colours are shown",
         [](TerminalView& view) {
             view.feed("\033]11;#444444\a\033]12;#555555\a");
             view.setNativeBackgroundColor(color("#444444"));
             view.setCaretColor(color("#666666"));
         },
         "\033]111\a\033]112\a", "#111111", "#444444", "#666666"},
    };
    ShownView shown;
    for (const Step& step : steps) {
        SCOPED_TRACE(step.what);
        step.host(shown.view);
        shown.view.feed(step.output);
        FrameAppearance appearance;
        shown.view.parts().colors.fill(appearance);
        EXPECT_EQ(name(appearance.effectiveForegroundColor), name(color(step.text)));
        EXPECT_EQ(name(appearance.effectiveBackgroundColor), name(color(step.ground)));
        EXPECT_EQ(name(appearance.caretColor), name(color(step.caret)));
        EXPECT_EQ(shown.answerTo("\033]12;?\a"), "^]12;" + name(color(step.caret)) + "^\\");
    }
}

TEST(ViewColors, anOpacityOutlivesTheColorsOfPrograms) {
    ShownView shown;
    shown.view.setNativeBackgroundColor({.red = 1, .alpha = 0.8});
    shown.view.feed("\033]11;#00ff00\a");
    EXPECT_EQ(shown.view.backgroundOpacity(), 0.8);
    for (const auto& [given, kept] : {std::pair(1.5, 1.0), {-0.2, 0.0}, {std::nan(""), 1.0}, {0.5, 0.5}}) {
        shown.view.setBackgroundOpacity(given);
        EXPECT_EQ(shown.view.backgroundOpacity(), kept);
    }
    shown.view.feed("\033]111\a");
    EXPECT_EQ(name(shown.view.nativeBackgroundColor()), name({.red = 1})) << "the program's color was kept";
}

TEST(ViewColors, tellProgramsWhetherTheWindowIsLight) {
    ShownView shown;
    EXPECT_EQ(shown.answerTo("\033[?996n\033[?2031h"), "^[?997;1n");
    shown.view.setNativeBackgroundColor(color("#fafaf7"));
    shown.view.setNativeBackgroundColor(color("#ffffff"));
    EXPECT_EQ(shown.answerTo(""), "^[?997;2n") << "once for each change";
    EXPECT_EQ(shown.answerTo("\033]11;#000000\a\033[?996n"), "^[?997;2n") << "a program's own color counts";
    shown.view.setNativeBackgroundColor(color("#1c1e23"));
    EXPECT_EQ(shown.answerTo(""), "^[?997;1n");
}

} // namespace
} // namespace cobaltine
