#include "engine/view/LocalProcessTerminalView.h"

#include "engine/terminal/Terminal.h"
#include "engine/view/TerminalViewParts.h"
#include "platform/qt/Pasteboard.h"
#include "tests/engine/view/EventLoop.h"

#include <gtest/gtest.h>

namespace cobaltine {
namespace {

/// A view whose input passes a filter, and its owner.
struct Tab final : LocalProcessTerminalView {
    struct Owner final : LocalProcessTerminalViewDelegate {
        std::vector<std::string> heard;

        void sizeChanged(LocalProcessTerminalView&, std::int64_t, std::int64_t) override {}
        void setTerminalTitle(LocalProcessTerminalView&, std::string_view title) override {
            heard.push_back("title " + std::string(title));
        }
        void hostCurrentDirectoryUpdate(LocalProcessTerminalView&,
                                        const std::optional<std::string>&) override {}
        void processTerminated(LocalProcessTerminalView&, std::optional<int> exitCode) override {
            heard.push_back("end " + (exitCode ? std::to_string(*exitCode) : "by a signal"));
        }
        void processFailedToStart(LocalProcessTerminalView&, const LocalProcessError&) override {
            heard.push_back("failure");
        }
        bool allowsClipboard = true;
        void clipboardReadRequested(LocalProcessTerminalView&,
                                    const std::function<void(bool)>& answer) override {
            heard.push_back("clipboard");
            answer(allowsClipboard);
        }
    };

    Owner owner;
    std::vector<std::string> typed;
    bool holdsBack = false;

    Tab() { setProcessDelegate(&owner); }

    void send(TerminalView& source, Bytes data) override {
        typed.emplace_back(data.begin(), data.end());
        if (!holdsBack) LocalProcessTerminalView::send(source, data);
    }
    using LocalProcessTerminalView::send;

    void run(const std::string& command) { startProcess({.executable = "/bin/sh", .args = {"-c", command}}); }
    std::string text() const {
        std::string all;
        for (const std::string& row : visibleRowsText(0, 25)) all += row + "\n";
        return all;
    }
    bool shows(const std::string& words) const { return text().find(words) != std::string::npos; }
    bool hasEnded(int times = 1) const {
        return std::ranges::count_if(owner.heard,
                                     [](const auto& words) { return words.starts_with("end"); }) == times;
    }
};

TEST(LocalProcessTerminalView, inputPassesTheFilterAndAnswersDont) {
    Tab tab;
    tab.run("stty raw -echo; printf '\\033[5n'; answer=$(head -c 4); stty sane; echo ${#answer} bytes;"
            "read line; echo got $line");
    ASSERT_TRUE(runUntil([&] { return tab.shows("4 bytes"); })) << tab.text();
    EXPECT_TRUE(tab.typed.empty()) << "an answer came along";
    tab.holdsBack = true;
    tab.send("held\r");
    tab.holdsBack = false;
    tab.send("ok\r");
    EXPECT_TRUE(runUntil([&] { return tab.hasEnded(); }));
    EXPECT_TRUE(tab.shows("got ok")) << tab.text();
    EXPECT_FALSE(tab.shows("held"));
    EXPECT_EQ(tab.typed, (std::vector<std::string>{"held\r", "ok\r"}));
}

TEST(LocalProcessTerminalView, aPasteThatIsHeldBackSubmitsNoCommandLine) {
    Tab tab;
    const auto isSubmitted = [&] {
        return tab.parts().locked([](const Terminal& terminal) {
            return terminal.buffer().semantics.input == SemanticInputState::submitted;
        });
    };
    tab.feed("\033]133;A\a$ \033]133;B\a");
    tab.holdsBack = true;
    tab.pasteText("rm -rf /\n");
    EXPECT_EQ(tab.typed, (std::vector<std::string>{"rm -rf /\r"}));
    EXPECT_FALSE(isSubmitted());
    tab.holdsBack = false;
    tab.pasteText("ls\n");
    EXPECT_TRUE(isSubmitted());
}

TEST(LocalProcessTerminalView, findsFilesFromWhereItsShellStands) {
    Tab tab;
    tab.feed("\033]7;file:///etc\a");
    EXPECT_TRUE(runUntil([&] { return tab.pointerShowsHand("./passwd", false); }));
}

TEST(LocalProcessTerminalView, theNextProgramFindsNothingSwitchedOn) {
    Tab tab;
    const std::int64_t cols = tab.terminalDimensions().cols;
    tab.run("printf "
            "'\\033[?40;3hbefore\\r\\n\\033[?1049h\\033[?1003;1006;2004;1004h\\033[?25l\\033[>31u\\033[5;10r"
            "\\033(0\\033]10;#ff0000\\a\\033]4;1;#00ff00\\a\\033]2;kept\\aon the other screen\\033]2;cut';"
            "exit 3");
    ASSERT_TRUE(runUntil([&] { return tab.hasEnded(); }));
    EXPECT_EQ(tab.owner.heard, (std::vector<std::string>{"title kept", "end 3"}));
    EXPECT_TRUE(tab.shows("before"));
    EXPECT_EQ(tab.terminalDimensions().cols, cols);
    tab.parts().locked([](Terminal& terminal) {
        EXPECT_FALSE(terminal.isCurrentBufferAlternate());
        EXPECT_EQ(terminal.mouse.mode, MouseMode::off);
        EXPECT_FALSE(terminal.modes.bracketedPaste || terminal.modes.sendFocus ||
                     terminal.modes.cursorHidden);
        EXPECT_TRUE(terminal.normalKeyboard.flags.isEmpty() && terminal.altKeyboard.flags.isEmpty());
        EXPECT_EQ(terminal.buffer().scrollTop(), 0);
        EXPECT_EQ(terminal.colors.foreground, Color::defaultForeground);
        EXPECT_EQ(terminal.colors.palette, terminal.colors.defaults);
        EXPECT_EQ(terminal.getCursorLocation(), (Position{.col = 0, .row = 1}));
    });

    tab.run("printf 'next q\\n'");
    ASSERT_TRUE(runUntil([&] { return tab.hasEnded(2); }));
    EXPECT_TRUE(tab.shows("before\nnext q\n")) << tab.text();

    tab.run("printf '\\033[22;0t\\033]2;editing\\a\\033[23;0t'");
    ASSERT_TRUE(runUntil([&] { return tab.hasEnded(3); }));
    EXPECT_EQ(std::vector(tab.owner.heard.end() - 3, tab.owner.heard.end()),
              (std::vector<std::string>{"title editing", "title ", "end 0"}))
        << "an editor brought back what another program left";
}

TEST(LocalProcessTerminalView, asksForEachProgramWhetherItMayReadTheClipboard) {
    platform::MemoryPasteboard clipboard;
    for (const bool isAllowed : {true, false}) {
        Tab tab;
        tab.parts().pointer.clipboard.selectionPasteboard = &clipboard;
        tab.owner.allowsClipboard = isAllowed;
        for (const int times : {1, 2}) {
            tab.run("printf '\\033]52;c;?\\a\\033]52;c;?\\a'");
            ASSERT_TRUE(runUntil([&] { return tab.hasEnded(times); }));
        }
        EXPECT_EQ(tab.owner.heard, (std::vector<std::string>{"clipboard", "end 0", "clipboard", "end 0"}));
    }
}

/// Editors copy there whatever is selected.
TEST(LocalProcessTerminalView, thePrimarySelectionIsNotTheClipboard) {
    struct Board final : platform::MemoryPasteboard {
        bool isThere = true;
        bool exists() const override { return isThere; }
    };
    platform::MemoryPasteboard clipboard;
    Board primary;
    Tab tab;
    tab.parts().pointer.clipboard.selectionPasteboard = &clipboard;
    tab.parts().pointer.clipboard.primarySelectionPasteboard = &primary;
    clipboard.setText("hi");
    tab.run("stty raw -echo; printf '\\033]52;p;?\\a'; head -c 9 | tr '\\033' ^; "
            "printf '\\033]52;p;eW8=\\a\\033]52;p;?\\a'; head -c 13 | tr '\\033' ^");
    ASSERT_TRUE(runUntil([&] { return tab.hasEnded(); }));
    EXPECT_TRUE(tab.shows("^]52;p;^\\^]52;p;eW8=^\\")) << tab.text();
    EXPECT_EQ(clipboard.text(), "hi");
    EXPECT_EQ(primary.text(), "yo");

    primary.isThere = false;
    tab.run("printf '\\033]52;p;eW8=\\a'");
    ASSERT_TRUE(runUntil([&] { return tab.hasEnded(2); }));
    EXPECT_EQ(clipboard.text(), "yo") << "the only place that this desktop has";
}

TEST(LocalProcessTerminalView, programsKnowTheSizeOfTheWindow) {
    Tab tab;
    tab.resize(tab.sizeFor(70, 20).toSize());
    tab.show();
    tab.run("stty size; read x; stty size");
    ASSERT_TRUE(runUntil([&] { return tab.shows("20 70"); }));
    tab.resize(tab.sizeFor(72, 21).toSize());
    ASSERT_TRUE(runUntil([&] { return tab.terminalDimensions().cols == 72; }));
    tab.send("\r");
    EXPECT_TRUE(runUntil([&] { return tab.hasEnded(); }));
    EXPECT_TRUE(tab.shows("21 72")) << tab.text();
}

TEST(LocalProcessTerminalView, saysWhyAProgramDidNotStart) {
    Tab tab;
    tab.startProcess({.executable = "/no/such/program"});
    EXPECT_TRUE(runUntil([&] { return !tab.owner.heard.empty(); }));
}

TEST(LocalProcessTerminalView, mayGoWhileItsProgramFloodsIt) {
    for (int round = 0; round < 5; ++round) {
        Tab tab;
        tab.run("while :; do printf '\\033]2;title\\a\\033[c text\\n'; done");
        ASSERT_TRUE(runUntil([&] { return !tab.owner.heard.empty(); }));
    }
}

} // namespace
} // namespace cobaltine
