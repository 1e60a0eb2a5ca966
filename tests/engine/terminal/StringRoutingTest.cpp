#include "tests/engine/terminal/ScreenFixture.h"

using namespace cobaltine;

namespace {

/// Writes what it is told into a text.
struct Listener : DcsHandler {
    explicit Listener(std::string& heard) : heard(heard) {}
    std::string& heard;

    void hook(std::string_view collect, const CsiParameters& parameters, char final) override {
        heard += "<" + std::string(collect) + std::to_string(parameters[0]) + final + ":";
    }
    void put(Bytes data) override { heard.append(data.begin(), data.end()); }
    void unhook() override { heard += ">"; }
};

} // namespace

TEST(StringRouting, letsTheHostHandleRequestsItself) {
    Screen screen;
    std::vector<std::string> heard;
    screen->oscHandlers[2] = [&](Bytes payload) {
        heard.emplace_back(payload.begin(), payload.end());
        screen->oscHandlers.erase(2);
        heard.back() += "!"; // the handler must outlive its place in the table
    };
    screen.feed("\033]2;one\a\033]2;two\a");
    EXPECT_EQ(heard, (std::vector<std::string>{"one!"}));
    EXPECT_EQ(*screen->titles.window, "two");
}

TEST(StringRouting, takesLongTextsOnlyWherePicturesAndClipboardsCome) {
    Screen screen;
    std::size_t heard = 0;
    for (const int code : {2, 52})
        screen->oscHandlers[code] = [&](Bytes payload) { heard += payload.size(); };
    const std::string text(100'000, 'x');
    screen.feed("\033]2;" + text + "\a\033]5");
    screen.feed("2;" + text + "\a\033]2;" + text + "\x9Cgoes on");
    EXPECT_EQ(heard, text.size());
    EXPECT_EQ(screen.text(), "goes on") << "the 8-bit end closes a long text, too";
}

TEST(StringRouting, handsDeviceControlStringsToTheHostFirst) {
    Screen screen;
    std::string heard;
    screen->dcsHandlerFactory = [&](std::string_view, const CsiParameters&,
                                    char final) -> std::unique_ptr<DcsHandler> {
        if (final != 'z') return nullptr;
        return std::make_unique<Listener>(heard);
    };
    screen.feed("\033P7$zone\033\\text\033P1ytwo\033\\\033Pzthree\x18.");
    EXPECT_EQ(heard, "<$7z:one><0z:three");
    EXPECT_EQ(screen.text(), "text.");
}
