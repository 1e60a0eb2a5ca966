#include "engine/selection/SelectionService.h"
#include "tests/engine/view/ShownView.h"

#include <QApplication>
#include <QTextCharFormat>
#include <cmath>

namespace cobaltine {
namespace {

/// A shown view, to which an input method talks.
struct ComposingView : ShownView {
    ComposingView() {
        view.resize(400, 100);
        view.show();
        EXPECT_TRUE(runUntil([&] { return !view.parts().frames.picture.isEmpty(); }));
    }

    void compose(const QString& text, const QString& committed = {}) {
        QInputMethodEvent event(text, {});
        event.setCommitString(committed);
        QApplication::sendEvent(&view, &event);
    }
    /// The column and row of its first character; none while nothing is composed.
    std::optional<std::pair<int, int>> start() {
        const platform::PixelRect cells = view.parts().frames.picture.picture.composedTextStart();
        if (cells.isEmpty()) return std::nullopt;
        const auto cell = view.parts().size.geometry().cellPixels;
        return std::pair(cells.x / int(cell.width), cells.y / int(cell.height));
    }
    /// Where the input method believes the cursor to be.
    long toldColumn() {
        QInputMethodQueryEvent question(Qt::ImCursorRectangle);
        QApplication::sendEvent(&view, &question);
        return std::lround(question.value(Qt::ImCursorRectangle).toRect().x() /
                           view.parts().size.geometry().cell.width);
    }
    bool hasSelection() {
        return view.parts().locked([&](Terminal&) { return view.selection().isActive(); });
    }
    std::string takeSent() { return std::exchange(sent, {}); }
};

using Place = std::optional<std::pair<int, int>>;

TEST(ViewInputMethod, sendsWhatIsSettledAndShowsWhatIsNot) {
    ComposingView shown;
    shown.compose("ni");
    EXPECT_EQ(shown.start(), Place({0, 0}));
    EXPECT_EQ(shown.takeSent(), "");
    shown.compose("hao", "你"); // the commit is first
    EXPECT_EQ(shown.takeSent(), "你");
    EXPECT_EQ(shown.start(), Place({0, 0}));
    shown.compose("");
    EXPECT_EQ(shown.start(), Place());
    shown.compose("", "好");
    EXPECT_EQ(shown.takeSent(), "好");

    shown.view.feed("\x1b[=8;1u"); // all keys as escape codes
    shown.compose("", "é");
    EXPECT_EQ(shown.takeSent(), "é") << "no key typed it";
    shown.view.feed("\x1b[=24;1u"); // with their text
    shown.compose("", "é");
    EXPECT_EQ(shown.takeSent(), "\x1b[0;;233u");
}

TEST(ViewInputMethod, followsTheCursorWhateverMovesIt) {
    ComposingView shown;
    shown.compose("日");
    shown.view.feed("ab");
    EXPECT_TRUE(runUntil([&] { return shown.start() == Place({2, 0}); }));
    EXPECT_GE(shown.toldColumn(), 2);
    shown.view.setTerminalFont(platform::Font::monospaced(20));
    EXPECT_TRUE(runUntil([&] { return shown.start() == Place({2, 0}); }));
}

TEST(ViewInputMethod, followsTheCursorAlsoWhileTheGpuDraws) {
    ComposingView shown;
    shown.view.setAttribute(Qt::WA_InputMethodEnabled);
    ASSERT_TRUE(shown.view.setUseGpu(true));
    shown.view.feed("ab");
    EXPECT_TRUE(runUntil([&] { return shown.toldColumn() == 2; }));
}

TEST(ViewInputMethod, composingBringsTheCursorIntoViewAndEndsTheSelection) {
    ComposingView shown;
    for (int i = 0; i < 100; ++i) shown.view.feed("line\r\n");
    const auto prepare = [&] {
        shown.view.scrollTo(0);
        shown.view.perform(EditCommand::selectAll);
    };
    prepare();
    shown.compose(""); // comes with the keyboard
    EXPECT_TRUE(shown.hasSelection());
    EXPECT_LT(shown.view.scrollPosition(), 1);
    shown.compose("日");
    EXPECT_FALSE(shown.hasSelection());
    EXPECT_EQ(shown.view.scrollPosition(), 1);
    EXPECT_TRUE(runUntil([&] { return shown.start().has_value(); }));
    shown.view.scrollTo(0);
    EXPECT_TRUE(runUntil([&] { return !shown.start(); })) << "over old lines";
    prepare();
    shown.compose("", "日");
    EXPECT_FALSE(shown.hasSelection());
    EXPECT_EQ(shown.view.scrollPosition(), 1);
}

TEST(ViewInputMethod, keysThatItRefusesAndPastesGoOnAsEver) {
    ComposingView shown;
    shown.compose("ni");
    QKeyEvent interrupt(QEvent::KeyPress, Qt::Key_C, Qt::ControlModifier, 54, 'c', 0, "\x03");
    QApplication::sendEvent(&shown.view, &interrupt);
    EXPECT_EQ(shown.takeSent(), "\x03");
    EXPECT_TRUE(shown.start());
    shown.view.pasteText("text");
    EXPECT_EQ(shown.takeSent(), "text");
    EXPECT_FALSE(shown.start());
}

} // namespace
} // namespace cobaltine
