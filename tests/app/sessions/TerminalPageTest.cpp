#include "app/sessions/TerminalPage.h"

#include "app/sessions/SSHTerminalView.h"
#include "app/sessions/SuggestionBar.h"
#include "app/shell/CommandKeys.h"
#include "tests/app/vault/TestMachine.h"

#include <QAbstractButton>
#include <QAccessible>
#include <QAction>
#include <QApplication>
#include <QKeyEvent>
#include <QLabel>
#include <QLineEdit>
#include <QMenu>
#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <stdexcept>

using namespace tidewell;
using testing::ElementsAre;

namespace {

/// The page with tabs to a server that refuses them.
struct TerminalPageTest : testing::Test {
    TestMachine machine;
    VaultStore store = machine.freshStore();
    AgentManager agent{*machine.surroundings};
    TerminalSessions sessions{store, agent, machine.mainQueue};
    UIState ui;
    TerminalPage page{store, sessions, ui};

    TerminalPageTest() {
        page.resize(800, 500);
        page.show();
    }

    void open(const std::string& label) {
        sessions.open({.label = label, .hostname = "127.0.0.1", .port = 1, .auth = AuthMethod::agent});
    }

    /// The chips with their states, the one in front in brackets.
    std::vector<std::string> chips() const {
        std::vector<std::string> result;
        for (const auto* button : page.findChildren<QAbstractButton*>()) {
            if (!button->isCheckable() || button->isHidden()) continue;
            const std::string name = button->accessibleName().toStdString();
            result.push_back(button->isChecked() ? "[" + name + "]" : name);
        }
        return result;
    }
    QAbstractButton& button(const QString& name) const {
        for (auto* button : page.findChildren<QAbstractButton*>())
            if (button->accessibleName() == name && !button->isHidden()) return *button;
        throw std::runtime_error("no button " + name.toStdString());
    }
    void perform(PageCommand command) { page.action(command)->trigger(); }
};

} // namespace

TEST_F(TerminalPageTest, keepsOnlyTheBeginningOfAProgramsTitle) {
    open("a");
    sessions.current()->view().feed("\033]2;" + std::string(1000, 'x') + "\a");
    waitUntil([&] { return sessions.current()->title() != "a"; });
    EXPECT_EQ(sessions.current()->title(), std::string(200, 'x'));
}

TEST_F(TerminalPageTest, keepsATabInFrontAsTabsComeAndGo) {
    EXPECT_EQ(page.title(), "Терминал");
    for (const char* name : {"a", "b", "c"}) open(name);
    EXPECT_THAT(chips(), ElementsAre("a", "b", "[c]"));
    perform(PageCommand::nextTab);
    EXPECT_THAT(chips(), ElementsAre("[a]", "b", "c"));
    perform(PageCommand::previousTab);
    perform(PageCommand::previousTab);
    EXPECT_EQ(page.title(), "b");
    perform(PageCommand::closeTab);
    EXPECT_THAT(chips(), ElementsAre("a", "[c]"));
    perform(PageCommand::closeTab);
    EXPECT_THAT(chips(), ElementsAre("[a]"));
    open("d");
    button("a").click();
    button("a").click();
    EXPECT_THAT(chips(), ElementsAre("[a]", "d"));
    EXPECT_TRUE(button("a").font().bold());
    EXPECT_FALSE(button("d").font().bold());
    button("d").findChild<QAbstractButton*>()->click();
    EXPECT_THAT(chips(), ElementsAre("[a]"));
    perform(PageCommand::closeTab);
    EXPECT_FALSE(sessions.selected());
    perform(PageCommand::nextTab);
}

TEST_F(TerminalPageTest, keepsTheChipInFrontInViewHoweverManyThereAre) {
    for (int i = 0; i < 20; ++i) {
        const std::string name = "server " + std::to_string(i);
        open(name);
        const QAbstractButton& chip = button(QString::fromStdString(name));
        const QWidget& strip = *chip.parentWidget()->parentWidget();
        const auto isInView = [&] {
            return strip.rect().contains(QRect(chip.mapTo(&strip, QPoint()), chip.sizeHint()));
        };
        if (page.isVisible()) EXPECT_TRUE(isInView()) << name;
        page.setVisible(i % 2 == 1); // tabs also come while another page is seen
        if (page.isVisible()) EXPECT_TRUE(isInView()) << name;
        QApplication::processEvents(); // the strip settles before the next one comes
    }
}

TEST_F(TerminalPageTest, showsTheTerminalInFrontAndGivesItTheKeyboard) {
    open("a");
    open("b");
    const auto a = sessions.sessions()[0], b = sessions.sessions()[1];
    EXPECT_TRUE(b->view().isVisible());
    EXPECT_FALSE(a->view().isVisible());
    EXPECT_EQ(a->view().size(), b->view().size()) << "a tab must not change its size when it is shown";
    button("a").click();
    EXPECT_TRUE(a->view().isVisible());
    EXPECT_FALSE(b->view().isVisible());
    EXPECT_EQ(page.focusWidget(), &a->view());

    waitUntil([&] { return a->state().isClosed(); });
    QAccessibleInterface* group = QAccessible::queryAccessibleInterface(&a->view())->parent();
    EXPECT_EQ(group->role(), QAccessible::Grouping);
    EXPECT_EQ(group->text(QAccessible::Name), "a, закрыт") << "screen readers tell tabs by it";
}

TEST_F(TerminalPageTest, worksOnTabsOnlyWhileTheyAreSeen) {
    open("a");
    const QAction* paste = page.action(cobaltine::EditCommand::paste);
    EXPECT_TRUE(paste->isEnabled());
    page.hide();
    EXPECT_FALSE(paste->isEnabled());
    EXPECT_FALSE(page.action(PageCommand::closeTab)->isEnabled());
    EXPECT_TRUE(page.action(PageCommand::newSession)->isEnabled());
    page.show();
    EXPECT_TRUE(paste->isEnabled());
}

TEST_F(TerminalPageTest, startsNoSshForATabThatIsClosedAtOnce) {
    open("a");
    const auto closed = sessions.current();
    perform(PageCommand::closeTab);
    bool hadItsTurn = false;
    machine.mainQueue->async([&] { hadItsTurn = true; });
    waitUntil([&] { return hadItsTurn; });
    EXPECT_FALSE(closed->view().process().running() || closed->state().isClosed());
}

TEST_F(TerminalPageTest, letsAClosedTabReconnect) {
    EXPECT_FALSE(button("Переподключить").isEnabled());
    EXPECT_FALSE(button("Сниппеты").isEnabled());
    open("a");
    EXPECT_TRUE(button("Сниппеты").isEnabled());
    EXPECT_FALSE(button("Переподключить").isEnabled());
    EXPECT_EQ(button("a").accessibleDescription(), "подключается");
    waitUntil([&] { return sessions.current()->state().isClosed(); });
    EXPECT_EQ(button("a").accessibleDescription(), "закрыт");
    EXPECT_TRUE(page.action(PageCommand::reconnect)->isEnabled());
    button("Переподключить").click();
    EXPECT_EQ(button("a").accessibleDescription(), "подключается");
}

TEST_F(TerminalPageTest, takesAPasswordThatWasSavedSinceForTheSameLogin) {
    ASSERT_TRUE(QCoro::waitFor(store.create(secret("silver"))));
    HostEntry host{.label = "web", .hostname = "127.0.0.1", .port = 1, .auth = AuthMethod::agent};
    const auto save = [&] { store.saveHost(host, VaultStore::Announcement::none); };
    save();
    sessions.open(host);
    host.password = "saved";
    save();
    EXPECT_EQ(sessions.current()->host().password, "saved");
    host.username = "root";
    host.password = "another";
    save();
    EXPECT_EQ(sessions.current()->host().password, "saved") << "it is somebody else's";
}

/// Each login with what was corrected since is one more that fails, until the server bans the person.
TEST_F(TerminalPageTest, connectsAnewWithWhatTheVaultSaysByNow) {
    ASSERT_TRUE(QCoro::waitFor(store.create(secret("silver"))));
    HostEntry host{.label = "old", .hostname = "127.0.0.1", .port = 1, .auth = AuthMethod::agent};
    const auto save = [&] { store.saveHost(host, VaultStore::Announcement::none); };
    save();
    sessions.open(host, {.command = "apt upgrade", .title = "Обновления"});
    const auto endsAt = [&](const std::string& port) {
        SSHTerminalView& view = sessions.current()->view();
        waitUntil([&] { return sessions.current()->state().isClosed(); });
        const auto above = view.screen().above;
        const std::string text = above[0] + above[1] + above[2];
        EXPECT_THAT(text, testing::HasSubstr("port " + port + ":"));
        view.feed("\x1b[H\x1b[2J");
    };
    endsAt("1");

    host.label = "new";
    host.port = 2;
    save();
    perform(PageCommand::reconnect);
    EXPECT_THAT(chips(), ElementsAre("[new]"));
    EXPECT_EQ(page.title(), "new");
    EXPECT_EQ(sessions.current()->host().port, 2);
    endsAt("2");

    store.deleteHost(host.id);
    perform(PageCommand::reconnect);
    EXPECT_THAT(chips(), ElementsAre("[new]"));
    endsAt("2");
}

TEST_F(TerminalPageTest, hidesNoLineBehindItsWarning) {
    open("a");
    SSHTerminalView& view = sessions.current()->view();
    const auto warning = [&] {
        const QString reason = QStringLiteral("Сервер перезагрузится или выключится");
        for (const auto* widget : page.findChildren<QWidget*>())
            if (widget->accessibleName() == reason) return widget->parentWidget()->geometry();
        return QRect();
    };
    view.send("reboot");
    view.feed("me$ reboot");
    view.send("\r"); // held back
    EXPECT_EQ(warning().bottomLeft(), view.parentWidget()->rect().bottomLeft());
    view.send("\x1b");
    for (const std::string& line : {std::string("me$ reboot"), std::string(300, 'x') + " reboot"}) {
        view.feed(std::string(100, '\n') + "\r" + line);
        view.send("\r");
        EXPECT_FALSE(warning().intersects(view.linePlace().translated(view.pos()))) << line;
        EXPECT_TRUE(view.parentWidget()->rect().contains(warning()));
        view.send("\x1b");
    }
}

TEST(SuggestionBar, fadesNeitherOverAnotherTabNorBelowAWarning) {
    QWidget terminal;
    SuggestionBar bar(&terminal);
    terminal.show();
    const CommandHints offer{.suggestion = "docker ps", .typedPart = "doc"}, nothing;
    const auto showsOffer = [&] {
        const auto widgets = bar.findChildren<QWidget*>();
        return std::ranges::any_of(widgets, [](const QWidget* widget) {
            return widget->accessibleName() == "docker ps" && widget->isVisible();
        });
    };
    bar.showHints(offer);
    EXPECT_TRUE(showsOffer());
    bar.showHints(nothing);
    EXPECT_TRUE(showsOffer());
    waitUntil([&] { return bar.isHidden(); });

    bar.showHints(offer);
    bar.showHints({.warning = CommandWarning{.level = CommandWarning::Level::danger, .reason = "careful"}});
    EXPECT_FALSE(showsOffer());

    bar.showHints(offer);
    bar.showHints(nothing);
    bar.hide(); // another tab comes to the front
    bar.showHints(nothing);
    EXPECT_TRUE(bar.isHidden());
}

TEST_F(TerminalPageTest, asksWhoMayReadTheClipboardInTheirOwnTab) {
    open("a");
    open("b");
    waitUntil([&] { return sessions.sessions()[0]->state().kind == SessionState::Kind::closed; });
    std::optional<bool> answer;
    SSHTerminalView& view = sessions.sessions()[0]->view();
    view.processDelegate()->clipboardReadRequested(view, [&](bool isAllowed) { answer = isAllowed; });
    EXPECT_TRUE(button("Разрешить").parentWidget()->isHidden());
    button("a").click();
    EXPECT_FALSE(button("Разрешить").parentWidget()->isHidden());
    button("Разрешить").click();
    EXPECT_FALSE(answer) << "nobody has seen the question yet";
    waitUntil([&] {
        button("Разрешить").click();
        return answer.has_value();
    });
    EXPECT_EQ(answer, true);
    EXPECT_TRUE(button("Разрешить").parentWidget()->isHidden());

    QAction* const refuse = page.action(PageCommand::refuseClipboard);
    EXPECT_FALSE(refuse->isEnabled()) << "nobody asks";
    view.processDelegate()->clipboardReadRequested(view, [&](bool isAllowed) { answer = isAllowed; });
    EXPECT_TRUE(refuse->isEnabled());
    refuse->trigger();
    EXPECT_EQ(answer, true) << "nobody has seen this question either";
    waitUntil([&] {
        refuse->trigger();
        return answer == false;
    });
    EXPECT_FALSE(refuse->isEnabled());

    answer = true;
    view.processDelegate()->clipboardReadRequested(view, [&](bool isAllowed) { answer = isAllowed; });
    view.processDelegate()->processTerminated(view, 255);
    EXPECT_EQ(answer, false) << "nobody waits for it any more";
    EXPECT_TRUE(button("Разрешить").parentWidget()->isHidden());
}

TEST_F(TerminalPageTest, asksForTheClipboardAgainOnceTheVaultWasLocked) {
    ASSERT_TRUE(QCoro::waitFor(store.create(secret("silver"))));
    open("a");
    TerminalSession& session = *sessions.current();
    waitUntil([&] { return session.state().isClosed(); });
    const auto asks = [&] {
        session.view().feed("\033]52;c;?\a");
        waitUntil([&] { return session.asksForClipboard(); });
        return session.asksForClipboard();
    };
    ASSERT_TRUE(asks());
    session.answerClipboard(true);
    store.lock();
    EXPECT_TRUE(asks());
}

TEST_F(TerminalPageTest, saysWhatIsAskedInANarrowWindowToo) {
    page.resize(408, 300);
    open("the second machine behind the balancer");
    SSHTerminalView& view = sessions.current()->view();
    view.processDelegate()->clipboardReadRequested(view, [](bool) {});
    QCoreApplication::processEvents();
    const auto* question = button("Разрешить").parentWidget()->findChild<QLabel*>();
    ASSERT_TRUE(question);
    const QFontMetrics metrics = question->fontMetrics();
    const int lines = metrics.horizontalAdvance(question->text()) / question->width() + 1;
    EXPECT_GE(question->height(), lines * metrics.height());
}

TEST_F(TerminalPageTest, offersTheSnippetsOfTheVault) {
    const auto items = [&] {
        auto* menu = page.findChild<QMenu*>();
        Q_EMIT menu->aboutToShow();
        std::vector<std::string> texts;
        for (const QAction* action : menu->actions()) texts.push_back(action->text().toStdString());
        return texts;
    };
    EXPECT_THAT(items(), ElementsAre("Сниппетов пока нет", "", "Новый сниппет…"));
    ASSERT_TRUE(QCoro::waitFor(store.create(secret("silver"))));
    store.saveSnippet({.command = "apt update && apt upgrade"});
    store.saveSnippet({.name = "Кто я", .command = "id"});
    store.saveSnippet({.command = "cut\t-f1\nid"});
    store.saveSnippet({.name = "Обновить всё", .command = "apt update\napt upgrade\n"});
    store.saveSnippet({.command = std::string(1000, 'x')});
    const auto isShort =
        testing::ResultOf([](const std::string& text) { return text.size(); }, testing::Lt(200));
    EXPECT_THAT(items(), ElementsAre("apt update &&&& apt upgrade", "Кто я", "cut -f1 … ещё 1 строка",
                                     "Обновить всё\t2 строки", isShort, "", "Новый сниппет…"));
    page.findChild<QMenu*>()->actions().back()->trigger();
    EXPECT_EQ(ui.editingSnippet()->command, "");
    button("Новый сеанс").click();
    EXPECT_TRUE(ui.quickConnect());
}

TEST_F(TerminalPageTest, keepsTheVaultOpenWhileSomebodyTypes) {
    open("a");
    open("b");
    EXPECT_EQ(store.lastSessionInput(), platform::BootClock::time_point());
    sessions.sessions()[0]->view().send("x");
    EXPECT_GT(store.lastSessionInput(), platform::BootClock::time_point());
}

TEST_F(TerminalPageTest, findsItsCommandsByThePlaceOfTheirKeys) {
    const CommandKeys commandKeys;
    page.activateWindow();
    waitUntil([&] { return page.isActiveWindow(); });
    open("a");
    open("b");
    const auto press = [&](int key, quint32 scanCode) {
        QKeyEvent event(QEvent::KeyPress, key, Qt::ControlModifier | Qt::ShiftModifier, scanCode, 0, 0);
        QApplication::sendEvent(&sessions.current()->view(), &event);
    };
    press(0x425, 34); // Х, where others have a bracket
    EXPECT_THAT(chips(), ElementsAre("[a]", "b"));
    press(0x426, 25); // Ц, where others have W
    EXPECT_THAT(chips(), ElementsAre("[b]"));

    ASSERT_FALSE(page.action(PageCommand::reconnect)->isEnabled());
    press(Qt::Key_R, 27);
    press(0x41A, 27); // К
    EXPECT_EQ(store.lastSessionInput(), platform::BootClock::time_point()) << "it is no Ctrl+R for the shell";
}

TEST_F(TerminalPageTest, findsTextInTheTabInFrontBesideAQuestion) {
    open("a");
    SSHTerminalView& view = sessions.current()->view();
    view.feed("\r\nneedle");
    view.processDelegate()->clipboardReadRequested(view, [](bool) {});
    const QWidget& question = *button("Разрешить").parentWidget();
    EXPECT_EQ(question.geometry().top(), 0);
    page.action(cobaltine::EditCommand::find)->trigger();
    ASSERT_TRUE(view.findBar());
    const QPoint below = view.findBar()->mapTo(question.parentWidget(), view.findBar()->rect().bottomLeft());
    EXPECT_GT(question.geometry().top(), below.y());
    view.findBar()->findChild<QLineEdit*>()->setText("needle");
    page.action(cobaltine::EditCommand::findNext)->trigger();
    EXPECT_EQ(view.selectedText(), "needle");
    button("Close").click();
    EXPECT_EQ(question.geometry().top(), 0);
}

TEST_F(TerminalPageTest, takesNoPathOfAServerForOneOfThisMachine) {
    open("a");
    const SSHTerminalView& view = sessions.current()->view();
    for (const char* link : {"/etc/hosts", "~/x", "main.cpp:12", "file:///etc/hosts", "FILE:/etc/hosts"})
        EXPECT_FALSE(view.isLink(link)) << link;
    for (const char* link : {"https://a.example/etc", "mailto:a@b.example", "ssh://a.example"})
        EXPECT_TRUE(view.isLink(link)) << link;
}
