#include "engine/view/TerminalView.h"

#include "engine/selection/SelectionService.h"
#include "engine/terminal/Terminal.h"
#include "engine/view/TerminalViewParts.h"
#include "platform/qt/Pasteboard.h"
#include "tests/engine/view/EventLoop.h"
#include "tests/engine/view/PlainOwner.h"

#include <QEventLoop>
#include <QImage>
#include <QPointer>
#include <QTimer>
#include <QVBoxLayout>
#include <gtest/gtest.h>
#include <thread>
#include <xkbcommon/xkbcommon-keysyms.h>

namespace cobaltine {
namespace {

/// Takes down what it hears, each call in a few words.
struct Owner : PlainOwner {
    std::vector<std::string> heard;

    void sizeChanged(TerminalView&, std::int64_t cols, std::int64_t rows) override {
        heard.push_back("size " + std::to_string(cols) + "x" + std::to_string(rows));
    }
    void setTerminalTitle(TerminalView&, std::string_view title) override {
        heard.push_back("title " + std::string(title));
    }
    void hostCurrentDirectoryUpdate(TerminalView&, const std::optional<std::string>& directory) override {
        heard.push_back("directory " + directory.value_or("-"));
    }
    void bell(TerminalView&) override { heard.push_back("bell"); }

    bool has(const std::string& words) const { return std::ranges::find(heard, words) != heard.end(); }
};

struct Screen {
    TerminalView view;
    Owner owner;

    explicit Screen(TerminalOptions options = {}) : view({.terminal = std::move(options)}) {
        view.setTerminalDelegate(&owner);
    }
    void press(Qt::Key key, const char* text, Qt::KeyboardModifiers modifiers = {}) {
        for (const QEvent::Type type : {QEvent::KeyPress, QEvent::KeyRelease}) {
            QKeyEvent event(type, key, modifiers, QString::fromUtf8(text));
            QCoreApplication::sendEvent(&view, &event);
        }
    }
    template <typename Body>
    auto locked(Body body) {
        return view.parts().locked(body);
    }
};

TEST(TerminalView, sendsKeysAsTheProgramWantsThem) {
    struct Case {
        const char* modes;
        Qt::Key key;
        Qt::KeyboardModifiers modifiers;
        const char* text;
        std::string bytes;
    };
    const Case cases[] = {
        {"", Qt::Key_A, {}, "a", "a"},
        {"", Qt::Key_C, Qt::ControlModifier, "с", "\x03"}, // under a Russian layout alone
        {"", Qt::Key_B, Qt::AltModifier, "b", "\033b"},
        {"", Qt::Key_Tab, {}, "\t", "\t"},
        {"", Qt::Key_Backtab, Qt::ShiftModifier, "", "\033[Z"},
        {"", Qt::Key_Backspace, {}, "\b", "\x7f"},
        {"", Qt::Key_Delete, {}, "\x7f", "\033[3~"},
        {"", Qt::Key_Up, {}, "", "\033[A"},
        {"\033[?1h", Qt::Key_Up, {}, "", "\033OA"},
        {"\033[?1049h", Qt::Key_PageUp, {}, "", "\033[5~"},
        {"\033[?1h\033=", Qt::Key_Left, Qt::KeypadModifier, "", "\033OD"},
        {"\033[?1h\033=", Qt::Key_Delete, Qt::KeypadModifier, "\x7f", "\033[3~"},
        {"\033[>1u", Qt::Key_Left, Qt::KeypadModifier, "", "\033[57417u"},
        {"\033[>1u", Qt::Key_I, Qt::ControlModifier, "\t", "\033[105;5u"},
    };
    for (const Case& each : cases) {
        Screen screen;
        screen.view.feed(each.modes);
        screen.press(each.key, each.text, each.modifiers);
        EXPECT_EQ(screen.owner.sent, each.bytes) << each.modes << " " << each.text;
    }
}

TEST(TerminalView, altWithAnArrowMovesByWordsUnlessAProgramHasTheScreen) {
    Screen screen;
    const auto sentAfter = [&](const char* output) {
        screen.view.feed(output);
        constexpr int left = 113; // as X11 and Wayland number the keys
        QKeyEvent event(QEvent::KeyPress, Qt::Key_Left, Qt::AltModifier, left, 0, 0);
        QCoreApplication::sendEvent(&screen.view, &event);
        return std::exchange(screen.owner.sent, {});
    };
    EXPECT_EQ(sentAfter(""), "\033b");
    EXPECT_EQ(sentAfter("\033[?1049h"), "\033[1;3D");
    EXPECT_EQ(sentAfter("\033[?1h"), "\033[1;3D");
    EXPECT_EQ(sentAfter("\033[?1049l"), "\033b");
    EXPECT_EQ(sentAfter("\r\nstatus\033[H"), "\033[1;3D") << "it stays on the normal screen";
}

TEST(TerminalView, anAccentWaitsForItsLetterOnlyWhileTheKeyboardIsItsOwn) {
    Screen screen;
    const auto press = [&](std::uint32_t symbol, const char* text) {
        QKeyEvent event(QEvent::KeyPress, Qt::Key_unknown, {}, 0, symbol, 0, QString::fromUtf8(text));
        QCoreApplication::sendEvent(&screen.view, &event);
    };
    press(XKB_KEY_dead_acute, "");
    press(XKB_KEY_e, "e");
    EXPECT_EQ(std::exchange(screen.owner.sent, {}), "é");

    press(XKB_KEY_dead_acute, "");
    QFocusEvent away(QEvent::FocusOut, Qt::ActiveWindowFocusReason);
    QCoreApplication::sendEvent(&screen.view, &away);
    press(XKB_KEY_e, "e");
    EXPECT_EQ(screen.owner.sent, "e");
}

TEST(TerminalView, typingHidesTheSelectionAndComesBackToTheCaret) {
    Screen screen;
    for (int line = 0; line < 100; ++line) screen.view.feed("line\r\n");
    screen.view.scrollTo(3);
    EXPECT_LT(screen.view.scrollPosition(), 0.1);
    screen.locked([&](Terminal&) { screen.view.selection().selectAll(); });
    screen.press(Qt::Key_X, "x");
    EXPECT_EQ(screen.view.scrollPosition(), 1);
    EXPECT_FALSE(screen.locked([&](Terminal&) { return screen.view.selection().isActive(); }));
    screen.press(Qt::Key_PageUp, "");
    EXPECT_LT(screen.view.scrollPosition(), 1);
    EXPECT_EQ(std::exchange(screen.owner.sent, {}), "x");

    screen.view.feed("\033[>10u"); // every key, and releases
    screen.press(Qt::Key_Control, "");
    EXPECT_EQ(screen.owner.sent, "\033[57442;5u\033[57442;1:3u");
    EXPECT_LT(screen.view.scrollPosition(), 1) << "a modifier key alone is for the text in view";
}

TEST(TerminalView, shiftWithInsertPastesTheSelection) {
    Screen screen;
    platform::MemoryPasteboard primary;
    primary.setText("selected");
    screen.view.parts().pointer.clipboard.primarySelectionPasteboard = &primary;
    screen.press(Qt::Key_Insert, "", Qt::ShiftModifier);
    EXPECT_EQ(std::exchange(screen.owner.sent, {}), "selected");
    screen.press(Qt::Key_Insert, "", Qt::ShiftModifier | Qt::ControlModifier);
    EXPECT_EQ(screen.owner.sent, "\033[2;6~");
}

TEST(TerminalView, goesBackToItsFirstFontWithTheSelectionInPlace) {
    Screen screen;
    const platform::Font first = screen.view.terminalFont();
    screen.view.feed("text");
    const auto isSelected = [&] {
        return screen.locked([&](Terminal&) { return screen.view.selection().isActive(); });
    };
    screen.view.perform(EditCommand::selectAll);
    screen.view.setTerminalFont(platform::Font::monospaced(20));
    EXPECT_FALSE(isSelected());
    screen.view.perform(EditCommand::selectAll);
    screen.view.resetFontSize();
    EXPECT_TRUE(isSelected());
    EXPECT_EQ(screen.view.terminalFont(), first);
}

TEST(TerminalView, leavesTheMenusTheirChords) {
    const auto isClaimed = [](Qt::Key key, Qt::KeyboardModifiers modifiers, KeyboardSettings settings = {},
                              std::string_view modes = {}) {
        Screen screen;
        screen.view.keyboardSettings() = std::move(settings);
        screen.view.feed(modes);
        screen.view.show();
        screen.view.activateWindow();
        EXPECT_TRUE(runUntil([&] { return screen.view.hasFocus(); }));
        QKeyEvent event(QEvent::ShortcutOverride, key, modifiers);
        event.ignore();
        QCoreApplication::sendEvent(&screen.view, &event);
        return event.isAccepted();
    };
    EXPECT_TRUE(isClaimed(Qt::Key_F, Qt::AltModifier));
    EXPECT_TRUE(isClaimed(Qt::Key_W, Qt::ControlModifier));
    EXPECT_TRUE(isClaimed(Qt::Key_A, Qt::ShiftModifier));
    EXPECT_FALSE(isClaimed(Qt::Key_C, Qt::ControlModifier | Qt::ShiftModifier));
    EXPECT_FALSE(isClaimed(Qt::Key_Q, Qt::MetaModifier));

    KeyboardSettings settings;
    settings.shouldSendCommandKeyToTerminal = [](const platform::KeyEvent&) { return true; };
    EXPECT_FALSE(isClaimed(Qt::Key_Q, Qt::MetaModifier, settings));
    EXPECT_TRUE(isClaimed(Qt::Key_Q, Qt::MetaModifier, settings, "\033[>1u")) << "it can tell it from others";
}

TEST(TerminalView, tellsProgramsOfTheFocusButNotOfMenus) {
    Screen screen;
    screen.view.feed("\033[?1004h");
    const auto focus = [&](QEvent::Type type, Qt::FocusReason reason) {
        QFocusEvent event(type, reason);
        QCoreApplication::sendEvent(&screen.view, &event);
    };
    focus(QEvent::FocusIn, Qt::MouseFocusReason);
    focus(QEvent::FocusOut, Qt::PopupFocusReason);
    focus(QEvent::FocusIn, Qt::PopupFocusReason);
    focus(QEvent::FocusOut, Qt::ActiveWindowFocusReason);
    focus(QEvent::FocusOut, Qt::OtherFocusReason);
    EXPECT_TRUE(runUntil([&] { return screen.owner.sent.size() >= 9; }));
    EXPECT_EQ(screen.owner.sent, "\033[O\033[I\033[O") << "first the present state, then its changes";
}

TEST(TerminalView, tellsItsOwnerWhatTheTerminalSays) {
    Screen screen;
    std::thread([&] {
        screen.view.feed("\033]2;first\a\033]2;second\a\a\033[c");
        screen.view.feed("\033]2;" + std::string(60'000, 'x') + "\a");
    }).join();
    EXPECT_TRUE(screen.owner.heard.empty()) << "it was called on another thread";
    EXPECT_TRUE(runUntil([&] { return screen.owner.has("title " + std::string(1000, 'x')); }));
    EXPECT_TRUE(screen.owner.has("title first"));
    EXPECT_TRUE(screen.owner.has("title second"));
    EXPECT_TRUE(screen.owner.has("bell"));
    EXPECT_TRUE(screen.owner.sent.starts_with("\033[?"));
}

TEST(TerminalView, makesItsTerminalAsLargeAsItself) {
    Screen screen({.cols = 100, .rows = 40});
    EXPECT_EQ(screen.view.terminalDimensions(), (FrameTerminalSize{100, 40}));
    screen.view.resize(screen.view.sizeFor(90, 30).toSize());
    screen.view.show();
    EXPECT_EQ(screen.view.terminalDimensions(), (FrameTerminalSize{90, 30}));
    EXPECT_TRUE(screen.owner.has("size 90x30"));

    // A dragged edge: the terminal follows with the frames.
    for (int cols = 90; cols <= 100; ++cols) screen.view.resize(screen.view.sizeFor(cols, 31).toSize());
    EXPECT_TRUE(runUntil([&] { return screen.owner.has("size 100x31"); }));
    EXPECT_EQ(screen.view.terminalDimensions(), (FrameTerminalSize{100, 31}));

    QResizeEvent late(QSize(50, 50), QSize()); // its own size is past
    QCoreApplication::sendEvent(&screen.view, &late);
    const FrameDriver& driver = screen.view.parts().frames.driver();
    const std::int64_t frames = driver.counters().frames;
    EXPECT_TRUE(runUntil([&] { return driver.counters().frames > frames; }));
    EXPECT_EQ(screen.view.terminalDimensions(), (FrameTerminalSize{100, 31}));

    screen.owner.heard.clear();
    for (int width = 7; width > 2; --width) screen.view.parts().size.process({width, 100});
    EXPECT_EQ(screen.owner.heard.size(), 1) << "narrower than a cell, and yet unchanged";
}

TEST(TerminalView, takesItsNewFontIntoAccountWhenItIsSeenAgain) {
    Screen screen;
    screen.view.resize(screen.view.sizeFor(90, 30).toSize());
    screen.view.show();
    screen.view.hide();
    screen.owner.heard.clear();
    for (const double points : {30, 20}) screen.view.setTerminalFont(platform::Font::monospaced(points));
    EXPECT_EQ(screen.view.terminalDimensions(), (FrameTerminalSize{90, 30}));
    screen.view.show();
    TerminalView fresh({.font = platform::Font::monospaced(20)});
    fresh.resize(screen.view.size());
    fresh.show();
    EXPECT_EQ(screen.view.terminalDimensions(), fresh.terminalDimensions());
    EXPECT_EQ(screen.owner.heard.size(), 1) << "a program hears of each size, and paints anew";
}

TEST(TerminalView, knowsWhereItsCaretStands) {
    struct Case {
        const char* output;
        double column, row, width; ///< in cells
    };
    const Case cases[] = {
        {"ab", 2, 0, 1},
        {"\033[3;5H", 4, 2, 1},
        {"日本\033[3D", 1, 0, 1},
        {"日本\033[2D", 2, 0, 2},
        // a line of double width
        {"\033#6abc", 6, 0, 2},
    };
    for (const Case& each : cases) {
        SCOPED_TRACE(each.output);
        Screen screen;
        screen.view.resize(screen.view.sizeFor(80, 24).toSize());
        screen.view.show();
        screen.view.feed(each.output);
        const platform::Size cell = screen.view.parts().size.geometry().cell;
        const auto rect = screen.view.liveCaretRect();
        ASSERT_TRUE(rect);
        EXPECT_EQ(rect->x, each.column * cell.width);
        EXPECT_EQ(rect->maxY(), (24 - each.row) * cell.height);
        EXPECT_EQ(rect->width, each.width * cell.width);
    }
}

int inkIn(const QImage& image) {
    int ink = 0;
    for (int y = 0; y < image.height(); ++y)
        for (int x = 0; x < image.width(); ++x) ink += qGray(image.pixel(x, y)) > 128;
    return ink;
}

TEST(TerminalView, showsItsTextAgainAfterItWasHidden) {
    Screen screen;
    screen.view.resize(400, 200);
    screen.view.show();
    screen.view.feed("\033[?25l");
    EXPECT_TRUE(runUntil([&] { return inkIn(screen.view.grab().toImage()) == 0; }));
    screen.view.feed("hello");
    EXPECT_TRUE(runUntil([&] { return inkIn(screen.view.grab().toImage()) > 0; }));
    const QImage before = screen.view.grab().toImage();
    screen.view.hide();
    EXPECT_TRUE(screen.view.parts().frames.picture.isEmpty()) << "a hidden view keeps its pixels";
    screen.view.feed("\r");
    screen.view.show();
    EXPECT_TRUE(runUntil([&] { return !screen.view.parts().frames.picture.isEmpty(); }));
    EXPECT_EQ(screen.view.grab().toImage(), before);
}

TEST(TerminalView, givesAnUpToDatePictureOfItselfWhileItIsHidden) {
    Screen screen;
    screen.view.resize(400, 200);
    const auto ink = [&] { return inkIn(screen.view.grab().toImage()); };
    screen.view.feed("\033[?25l");
    EXPECT_EQ(ink(), 0);
    screen.view.feed("hello");
    EXPECT_GT(ink(), 0);
    screen.view.feed("\033[2J");
    EXPECT_EQ(ink(), 0);
}

TEST(TerminalView, fillsItsNewSizeWhileAProgramHoldsItsScreenBack) {
    Screen screen;
    screen.view.resize(400, 200);
    screen.view.show();
    const TerminalPicture& picture = screen.view.parts().frames.picture.picture;
    EXPECT_TRUE(runUntil([&] { return picture.width() == 400; }));
    screen.view.feed("\033[?2026h");
    screen.view.resize(401, 201); // not enough for another cell
    EXPECT_EQ(picture.width(), 401);
}

TEST(TerminalView, mayBeGoneAfterWhateverAFrameTells) {
    struct Closing : Owner {
        std::unique_ptr<TerminalView> view = std::make_unique<TerminalView>();
        enum class At : std::uint8_t { never, size, range, scroll };
        At at = At::never;

        void end(At now) {
            if (now == at) view.reset();
        }
        void sizeChanged(TerminalView&, std::int64_t, std::int64_t) override { end(At::size); }
        void rangeChanged(TerminalView&, std::int64_t, std::int64_t) override { end(At::range); }
        void scrolled(TerminalView&, double) override { end(At::scroll); }
    };
    for (const auto at : {Closing::At::size, Closing::At::range, Closing::At::scroll}) {
        Closing owner;
        owner.view->setTerminalDelegate(&owner);
        owner.view->setNotifyUpdateChanges(true);
        owner.view->show();
        owner.at = at;
        owner.view->parts().renderOwner->mailbox.state.withLock(
            [](auto& state) { state.pendingSize = FrameTerminalSize{50, 10}; });
        owner.view->feed(std::string(30, '\n'));
        EXPECT_TRUE(runUntil([&] { return !owner.view; }));
    }
}

TEST(TerminalView, staysForTheCallInWhichItsOwnerAsksTheUserWhileItIsDeleted) {
    struct Asking : Owner {
        QPointer<TerminalView> view = new TerminalView;
        bool isKept = false;

        void ask() {
            if (view) view->deleteLater();
            QEventLoop question;
            QTimer::singleShot(0, &question, &QEventLoop::quit);
            question.exec();
            isKept = view != nullptr;
        }
        void send(TerminalView&, Bytes) override { ask(); }
        void scrolled(TerminalView&, double) override { ask(); }
        void bell(TerminalView&) override { ask(); }
    };
    const std::function<void(Asking&)> calls[] = {
        [](Asking& owner) {
            QKeyEvent key(QEvent::KeyPress, Qt::Key_A, {}, "a");
            QCoreApplication::sendEvent(owner.view, &key);
        },
        [](Asking& owner) { owner.view->scrollUp(5); },
        [](Asking& owner) { owner.view->feed("\a"); },
    };
    for (const auto& call : calls) {
        Asking owner;
        owner.view->feed(std::string(100, '\n'));
        owner.view->setTerminalDelegate(&owner);
        call(owner);
        EXPECT_TRUE(runUntil([&] { return !owner.view; }));
        EXPECT_TRUE(owner.isKept);
    }
}

TEST(TerminalView, outputMayStillComeWhenItGoes) {
    for (int round = 0; round < 20; ++round) {
        auto screen = std::make_unique<Screen>();
        const std::shared_ptr<ViewOutput> output = screen->view.parts().output;
        std::atomic<bool> isGone = false;
        std::thread program([&] {
            const std::string text = "\033]2;title\a\033[c\a text\r\n";
            while (!isGone) output->feed({reinterpret_cast<const std::uint8_t*>(text.data()), text.size()});
        });
        QCoreApplication::processEvents();
        screen.reset();
        isGone = true;
        program.join();
        QCoreApplication::processEvents();
    }
}

} // namespace
} // namespace cobaltine
