#include "engine/interaction/TerminalFindBarView.h"
#include "engine/selection/SelectionService.h"
#include "tests/engine/view/ShownView.h"

#include <QAbstractButton>
#include <QAccessible>
#include <QApplication>
#include <QCheckBox>
#include <QLineEdit>
#include <QMouseEvent>
#include <QWheelEvent>
#include <cctype>

namespace cobaltine {
namespace {

struct ViewSearchTest : testing::Test {
    ShownView shown;
    TerminalView& view = shown.view;

    ViewSearchTest() {
        platform::Pasteboard& remembered = *view.parts().find.commands.findPasteboard;
        remembered.setText("");
        view.resize(800, 200);
        view.show();
        view.activateWindow();
        QApplication::setActiveWindow(&view);
        for (int line = 0; line < 300; ++line) view.feed("line " + std::to_string(line) + "\r\n");
    }

    /// To whatever has the keyboard.
    static void press(int key, const QString& text = {}, Qt::KeyboardModifiers modifiers = {}) {
        for (const auto type : {QEvent::KeyPress, QEvent::KeyRelease}) {
            QKeyEvent event(type, key, modifiers, text);
            QCoreApplication::sendEvent(QApplication::focusWidget(), &event);
        }
    }
    static void type(const char* text) {
        for (const char* letter = text; *letter; ++letter)
            press(std::toupper(*letter), QString(QLatin1Char(*letter)));
    }
    QLineEdit* field() const { return view.findBar() ? view.findBar()->findChild<QLineEdit*>() : nullptr; }
    std::string selected() const { return view.selectedText().value_or("-"); }
    std::int64_t selectedRow() const {
        return view.parts().locked([&](Terminal&) { return view.selection().start().row; });
    }
};

TEST_F(ViewSearchTest, findsWhatIsTypedAndKeepsItFromTheProgram) {
    shown.sent.clear();
    view.perform(EditCommand::find);
    type("e 25");
    EXPECT_EQ(selected(), "e 25");
    EXPECT_EQ(selectedRow(), 25);
    EXPECT_GT(view.scrollPosition(), 0);
    EXPECT_LT(view.scrollPosition(), 0.2) << "the match was not brought into view";
    press(Qt::Key_Return);
    EXPECT_EQ(selectedRow(), 250);
    press(Qt::Key_Return, {}, Qt::ShiftModifier);
    EXPECT_EQ(selectedRow(), 25);
    for (const int key : {Qt::Key_Up, Qt::Key_PageDown, Qt::Key_F5}) press(key);
    press(Qt::Key_C, "\x03", Qt::ControlModifier);
    ASSERT_TRUE(field());
    EXPECT_TRUE(field()->hasFocus());
    press(Qt::Key_Escape);
    EXPECT_FALSE(view.findBar());
    EXPECT_TRUE(view.hasFocus());
    EXPECT_EQ(shown.sent, "");
    EXPECT_EQ(selected(), "e 25") << "closing the bar keeps the match";
}

TEST_F(ViewSearchTest, findsALineThatWasCopiedWithItsEnd) {
    view.perform(EditCommand::find);
    for (const char* end : {"\n", "\r\n"}) {
        field()->clear();
        field()->insert(QLatin1String("line 2") + QLatin1String(end));
        EXPECT_EQ(selected(), "line 2");
        type("5");
        EXPECT_EQ(selected(), "line 25");
    }
}

TEST_F(ViewSearchTest, saysWhyNothingIsFound) {
    view.perform(EditCommand::find);
    const int height = view.findBar()->height();
    const auto problem = [&] { return field()->accessibleDescription().toStdString(); };
    type("line 7");
    EXPECT_EQ(problem(), "");
    type("x");
    EXPECT_EQ(problem(), "Nothing found");
    EXPECT_TRUE(field()->property(TerminalFindBarView::invalid).toBool());
    EXPECT_GT(view.findBar()->height(), height) << "there is no room for the words";
    press(Qt::Key_Backspace);
    EXPECT_EQ(problem(), "");
    EXPECT_EQ(view.findBar()->height(), height);
    type("(");
    EXPECT_EQ(problem(), "Nothing found");
    view.findBar()->findChildren<QCheckBox*>()[1]->toggle();
    EXPECT_EQ(problem(), "Invalid regular expression");
    const QLineEdit& input = *field();
    press(Qt::Key_Escape);
    EXPECT_EQ(input.accessibleDescription(), "")
        << "it would be read when the bar is shown for something else";
}

TEST_F(ViewSearchTest, letsScreenReadersHearTheLineOfEachMatch) {
    const auto heard = [&] {
        std::vector<std::string> texts;
        for (QWidget* part : view.findBar()->findChildren<QWidget*>())
            if (part->isVisible() &&
                QAccessible::queryAccessibleInterface(part)->role() == QAccessible::Notification)
                texts.push_back(part->accessibleName().toStdString());
        return texts;
    };
    using Texts = std::vector<std::string>;
    view.perform(EditCommand::find);
    type("ne 25");
    EXPECT_EQ(heard(), Texts{"line 25"});
    press(Qt::Key_Return);
    EXPECT_EQ(heard(), Texts{"line 250"});
    type("x");
    EXPECT_EQ(heard(), Texts{"Nothing found"});
    const std::string endOfRow(view.terminalDimensions().cols - 2, '-');
    view.feed(endOfRow + "needle");
    field()->clear();
    type("needle");
    EXPECT_EQ(heard(), Texts{endOfRow + "needle"}) << "it runs over the edge";
}

TEST_F(ViewSearchTest, movesTheKeyboardStraightThereAndBack) {
    std::vector<const QWidget*> stops;
    const QMetaObject::Connection follower = QObject::connect(
        qApp, &QApplication::focusChanged, [&](QWidget*, const QWidget* stop) { stops.push_back(stop); });
    view.perform(EditCommand::find);
    const QWidget* const fieldBefore = field();
    press(Qt::Key_Escape);
    EXPECT_EQ(stops, (std::vector<const QWidget*>{fieldBefore, &view})) << "a screen reader reads each stop";
    QObject::disconnect(follower);
}

TEST_F(ViewSearchTest, leadsTheKeyboardToItsOptions) {
    view.perform(EditCommand::find);
    type("LINE 7");
    EXPECT_EQ(selected(), "line 7");
    press(Qt::Key_Tab);
    press(Qt::Key_Space, " ");
    EXPECT_EQ(selected(), "-") << "now the case counts";
    press(Qt::Key_Space, " ");
    press(Qt::Key_Return);
    EXPECT_EQ(selectedRow(), 70);
    for (int stop = 0; stop < 3; ++stop) press(Qt::Key_Tab);
    EXPECT_TRUE(field()->hasFocus());
    press(Qt::Key_Backtab, {}, Qt::ShiftModifier);
    press(Qt::Key_Escape);
    EXPECT_TRUE(view.hasFocus());
}

TEST_F(ViewSearchTest, keepsClicksAndTheWheelBesideTheButtons) {
    view.feed("\033[?1000h");
    view.perform(EditCommand::find);
    shown.sent.clear();
    QMouseEvent press(QEvent::MouseButtonPress, QPointF(2, 2), view.findBar()->mapToGlobal(QPointF(2, 2)),
                      Qt::LeftButton, Qt::LeftButton, {});
    QCoreApplication::sendEvent(view.findBar(), &press);
    QWheelEvent turn(QPointF(2, 2), view.findBar()->mapToGlobal(QPointF(2, 2)), {}, {0, 120}, {}, {},
                     Qt::NoScrollPhase, false);
    QCoreApplication::sendEvent(view.findBar(), &turn);
    EXPECT_EQ(shown.sent, "");
}

TEST_F(ViewSearchTest, meansTheFieldByCopyAndPasteWhileTheUserIsThere) {
    platform::Pasteboard::clipboard().setText("line 7");
    view.perform(EditCommand::find);
    shown.sent.clear();
    view.perform(EditCommand::paste);
    EXPECT_EQ(field()->text(), "line 7");
    EXPECT_EQ(selected(), "line 7") << "pasting is typing";
    press(Qt::Key_V, "\x16", Qt::ControlModifier | Qt::ShiftModifier); // where no menu has the key
    EXPECT_EQ(field()->text(), "line 7line 7");
    EXPECT_EQ(shown.sent, "");
}

TEST_F(ViewSearchTest, bringsAMatchOutFromUnderTheBar) {
    const std::string farRight(80, ' ');
    view.feed("\033[H" + farRight + "needle\033[H\033[4Bneedle");
    view.perform(EditCommand::find);
    const double before = view.scrollPosition();
    type("needle");
    EXPECT_LT(view.scrollPosition(), before) << "the bar hides it";
    press(Qt::Key_Return);
    const double shown = view.scrollPosition();
    press(Qt::Key_Return);
    EXPECT_EQ(view.scrollPosition(), shown) << "both are seen now";
}

TEST_F(ViewSearchTest, leavesTheFieldRoomInANarrowWindow) {
    view.resize(340, 200);
    view.perform(EditCommand::find);
    QCoreApplication::processEvents();
    for (const auto* button : view.findBar()->findChildren<QAbstractButton*>())
        EXPECT_FALSE(button->geometry().intersects(field()->geometry())) << qPrintable(button->toolTip());
}

TEST_F(ViewSearchTest, looksForTheSelectionUnlessItHasSeveralLines) {
    const auto select = [&](Position start, Position end) {
        view.parts().locked([&](Terminal&) {
            view.selection().setSelection(start, end);
            view.selection().activate();
        });
    };
    select({0, 10}, {7, 10});
    view.perform(EditCommand::find);
    EXPECT_EQ(field()->text(), "line 10");
    press(Qt::Key_Escape);
    view.perform(EditCommand::find);
    view.findBar()->findChild<QCheckBox*>()->toggle();
    EXPECT_EQ(selectedRow(), 10) << "it is a match still";
    press(Qt::Key_Return);
    EXPECT_EQ(selectedRow(), 100);
    press(Qt::Key_Escape);
    select({0, 10}, {3, 12});
    const std::string lines = selected();
    view.perform(EditCommand::find);
    EXPECT_EQ(selected(), lines);
}

/// Counts, and says so.
struct CountingBar final : TerminalFindBar {
    std::string text;
    std::vector<TerminalFindStatus> heard;

    std::string searchText() const override { return text; }
    void setSearchText(const std::string& wanted) override { text = wanted; }
    SearchOptions searchOptions() const override { return {.regex = true}; }
    void focusSearchField() override { setFocus(); }
    bool showsMatchCount() const override { return true; }
    void setFindStatus(const TerminalFindStatus& status) override { heard.push_back(status); }
};

TEST_F(ViewSearchTest, tellsAHostsBarWhatThereIs) {
    view.perform(EditCommand::find);
    type("line 29");
    CountingBar* bar = nullptr;
    view.setFindBarProvider([&] { return bar = new CountingBar; });
    ASSERT_EQ(view.findBar(), bar);
    EXPECT_EQ(bar->text, "line 29");
    const auto matches = [&] { return std::get_if<TerminalFindStatus::Matches>(&bar->heard.back().value); };
    ASSERT_TRUE(runUntil(matches));
    EXPECT_EQ(matches()->total, 11);
    view.feed("line 29");
    ASSERT_TRUE(runUntil([&] { return matches() && matches()->total == 12; }));
    bar->text = "(";
    view.perform(EditCommand::findNext);
    EXPECT_TRUE(std::holds_alternative<TerminalFindStatus::Message>(bar->heard.back().value));
}

TEST_F(ViewSearchTest, countsNothingThatIsGone) {
    const SearchPattern pattern{.term = "line"};
    EXPECT_EQ(view.searchMatchSummary(pattern, 1000).total, 300);
    view.operations().clearScrollback();
    EXPECT_EQ(view.searchMatchSummary(pattern, 1000).total, view.terminalDimensions().rows - 1);
}

} // namespace
} // namespace cobaltine
