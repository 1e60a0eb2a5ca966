#include "tests/engine/view/ShownView.h"

#include <QAccessible>

namespace cobaltine {
namespace {

/// Listens to a view as a screen reader does, and takes down what it is told.
struct HeardView : ShownView {
    std::vector<std::string> told;

    HeardView() {
        QAccessible::setActive(true);
        view.parts().accessibility.tell = [&](const QAccessibleEvent& event) { hear(event); };
        view.resize(view.sizeFor(10, 4).toSize());
        view.show();
        feed("");
    }
    ~HeardView() override { QAccessible::setActive(false); }

    void hear(const QAccessibleEvent& event) {
        if (event.type() == QAccessible::TextUpdated) {
            const auto& update = static_cast<const QAccessibleTextUpdateEvent&>(event);
            told.push_back(std::to_string(update.changePosition()) + " -" +
                           update.textRemoved().toStdString() + " +" + update.textInserted().toStdString());
        } else if (event.type() == QAccessible::TextCaretMoved) {
            const auto& caret = static_cast<const QAccessibleTextCursorEvent&>(event);
            told.push_back("caret " + std::to_string(caret.cursorPosition()));
        } else if (event.type() == QAccessible::TextSelectionChanged) {
            const auto& selected = static_cast<const QAccessibleTextSelectionEvent&>(event);
            told.push_back("selected " + std::to_string(selected.selectionStart()) + " to " +
                           std::to_string(selected.selectionEnd()));
        }
    }

    QAccessibleTextInterface& text() {
        return *QAccessible::queryAccessibleInterface(&view)->textInterface();
    }
    std::string all() { return text().text(0, text().characterCount()).toStdString(); }

    /// Returns what is told of a program's output.
    std::vector<std::string> feed(std::string_view output) {
        view.feed(output);
        return nextFrame();
    }
    std::vector<std::string> nextFrame() {
        showFrame();
        view.parts().accessibility.keyPressed(); // a pause may hold something back
        return std::exchange(told, {});
    }
    void showFrame() {
        view.parts().frames.driver().drainPendingEvents();
        const auto frames = view.parts().frames.driver().counters().frames;
        view.requestRedraw();
        EXPECT_TRUE(runUntil([&] { return view.parts().frames.driver().counters().frames > frames; }));
    }
};

using Told = std::vector<std::string>;

TEST(ViewAccessibility, readsWhatIsInView) {
    HeardView heard;
    const QAccessibleInterface& terminal = *QAccessible::queryAccessibleInterface(&heard.view);
    EXPECT_EQ(terminal.role(), QAccessible::Terminal);
    heard.feed("0123456789wraps\r\n日本 a\r\n$ ");
    EXPECT_EQ(heard.all(), "0123456789wraps\n日本 a\n$ ");
    EXPECT_EQ(heard.text().cursorPosition(), 23);
    EXPECT_EQ(heard.text().text(16, 18), QString::fromUtf8("日本"));

    const QRect cell = heard.text().characterRect(17);
    EXPECT_EQ(cell.width(), 2 * heard.text().characterRect(0).width());
    EXPECT_EQ(heard.text().offsetAtPoint(cell.center()), 17);
    EXPECT_EQ(heard.text().offsetAtPoint(cell.bottomRight() + QPoint(100, 0)), -1);

    heard.text().setSelection(0, 16, 18);
    EXPECT_EQ(heard.view.selectedText(), "日本");
    EXPECT_EQ(heard.nextFrame(), (Told{"selected 16 to 18"}));
    EXPECT_EQ(heard.text().selectionCount(), 1);
}

TEST(ViewAccessibility, knowsTheWordAtEachPlaceToTheEnd) {
    HeardView heard;
    heard.feed("$ ls --");
    Told words;
    int start = 0;
    int end = 0;
    for (int offset = -1; offset <= heard.text().characterCount() + 1; ++offset)
        words.push_back(
            heard.text().textAtOffset(offset, QAccessible::WordBoundary, &start, &end).toStdString());
    EXPECT_EQ(words, (Told{"-", "$", " ", "ls", "ls", " ", "-", "-", "-", ""}));
    EXPECT_EQ(heard.text().textAtOffset(7, QAccessible::SentenceBoundary, &start, &end), "$ ls --");
    EXPECT_EQ(heard.text().textAtOffset(7, QAccessible::CharBoundary, &start, &end), "");
    EXPECT_EQ(start, 7) << "readers look for a typed letter before it";
}

TEST(ViewAccessibility, tellsOnlyWhatIsNew) {
    HeardView heard;
    EXPECT_EQ(heard.feed("$ "), (Told{"0 - +$ ", "caret 2"}));
    EXPECT_EQ(heard.feed("ls"), (Told{"2 - +ls", "caret 4"}));
    EXPECT_EQ(heard.feed("\033[D"), (Told{"caret 3"}));
    EXPECT_EQ(heard.feed("\b \b\033[C"), (Told{"2 -l + "}));
    EXPECT_EQ(heard.feed("\r\nb\r\nc\r\nd"), (Told{"5 - +b\nc\nd", "caret 10"}));
    EXPECT_EQ(heard.feed("\r\ne\r\nf"), (Told{"0 -$  s\nb\n +", "4 - +e\nf", "caret 7"})) << "it scrolled";
    heard.view.scrollUp(1);
    EXPECT_EQ(heard.nextFrame().front(), "0 - +b\n");
    heard.view.scrollTo(0, TerminalView::Notify::no);
    EXPECT_EQ(heard.nextFrame(), Told());
}

TEST(ViewAccessibility, tellsNoRowAgainWhenTheViewFillsAndScrollsAtOnce) {
    HeardView heard;
    heard.feed("a\r\nb\r\nc");
    EXPECT_EQ(heard.feed("\r\nd\r\ne"), (Told{"0 -a\n +", "4 - +d\ne", "caret 7"}));
}

TEST(ViewAccessibility, tellsWhatAChattyProgramAddsInAPauseAsOne) {
    HeardView heard;
    const auto show = [&](std::string_view output) {
        heard.view.feed(output);
        heard.showFrame();
        return std::exchange(heard.told, {});
    };
    const auto press = [&](bool isRepeat) {
        QKeyEvent event(QEvent::KeyPress, Qt::Key_A, {}, "a", isRepeat);
        QCoreApplication::sendEvent(&heard.view, &event);
        return std::exchange(heard.told, {});
    };
    auto& pause = heard.view.parts().accessibility.pauseLength;
    pause = std::chrono::hours(1);
    EXPECT_EQ(show("1"), (Told{"0 - +1", "caret 1"}));
    EXPECT_EQ(show("2"), Told());
    EXPECT_EQ(show("3"), Told());
    EXPECT_EQ(press(false), (Told{"1 - +23", "caret 3"}));
    EXPECT_EQ(show("a"), (Told{"3 - +a", "caret 4"})) << "the key has ended the pause";
    EXPECT_EQ(show("a"), Told());
    EXPECT_EQ(press(true), Told()) << "a key that is held down is chatty, too";

    heard.view.parts().accessibility.keyPressed();
    pause = std::chrono::milliseconds(1);
    for (const char* last : {"6", "7", "8"}) heard.view.feed(last);
    EXPECT_TRUE(runUntil([&] { return !heard.told.empty() && heard.told.back() == "caret 8"; }));
}

TEST(ViewAccessibility, doesNothingWhileNobodyListens) {
    HeardView heard;
    QAccessible::setActive(false);
    EXPECT_EQ(heard.feed("text"), Told());
    EXPECT_EQ(heard.all(), "text");
    QAccessible::setActive(true);
    EXPECT_EQ(heard.feed("s"), Told()) << "it asks for the rest by itself";
    EXPECT_EQ(heard.feed("!").front(), "5 - +!");
}

} // namespace
} // namespace cobaltine
