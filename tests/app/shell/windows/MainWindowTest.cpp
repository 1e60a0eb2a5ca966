#include "app/sessions/SSHTerminalView.h"
#include "app/shell/ScreenReader.h"
#include "app/shell/ScrollArea.h"
#include "app/shell/TimeToSee.h"
#include "engine/interaction/LinkAlert.h"
#include "tests/app/shell/windows/TestWindow.h"
#include "tests/platform/qt/CannedServer.h"

#include <QClipboard>
#include <QComboBox>
#include <QContextMenuEvent>
#include <QDialog>
#include <QLabel>
#include <QLineEdit>
#include <QListView>
#include <QMenu>
#include <QMenuBar>
#include <QScreen>
#include <QWheelEvent>
#include <cstdlib>
#include <gmock/gmock.h>

namespace tidewell {
namespace {

using Phase = VaultStore::Phase;
using namespace std::chrono_literals;

/// Whether somewhere in the window one can read this.
bool shows(const TestWindow& test, const QString& text) {
    return std::ranges::any_of(test.window.findChildren<QLabel*>(), [&](const QLabel* label) {
        return label->isVisible() && label->text().contains(text);
    });
}

HostEntry hostNamed(std::string name) {
    HostEntry host;
    host.label = std::move(name);
    host.hostname = "192.0.2.1";
    return host;
}

/// Servers and snippets, named by their numbers.
VaultData hundredOfEach() {
    VaultData vault;
    for (int i = 0; i < 100; ++i) {
        vault.hosts.push_back(hostNamed(std::to_string(i)));
        vault.snippets.push_back({.name = std::to_string(i), .command = "uptime"});
    }
    return vault;
}

TEST(MainWindow, makesAVaultOnlyWithAPasswordTypedTwice) {
    NoVault machine;
    const TestWindow test(machine);
    struct Attempt {
        const char* password;
        const char* again;
        const char* error;
    };
    for (const auto& [password, again, error] : {
             Attempt{"", "", "Введите пароль"},
             Attempt{"tide", "tied", "Пароли не совпадают"},
         }) {
        test.type("Мастер-пароль", password);
        test.type("Мастер-пароль ещё раз", again);
        TestWindow::pressKey(Qt::Key_Return);
        auto* refused = qobject_cast<QLineEdit*>(QApplication::focusWidget());
        ASSERT_TRUE(refused);
        EXPECT_EQ(refused->accessibleDescription(), error);
        EXPECT_EQ(refused->selectedText().size(), refused->text().size()) << "to be typed anew";
        EXPECT_EQ(machine.store.phase(), Phase::setup);
    }

    auto* pasted = test.find<QLineEdit>("Мастер-пароль");
    pasted->clear();
    pasted->insert("tide\n"); // a line break that came along can't be seen, and not be typed later
    test.type("Мастер-пароль ещё раз", "tide");
    TestWindow::pressKey(Qt::Key_Return);
    EXPECT_FALSE(test.find("Создать хранилище")) << "the button says what runs";
    waitUntil([&] { return machine.store.phase() == Phase::unlocked; });
    EXPECT_TRUE(test.find("Импорт из ~/.ssh/config"));
}

TEST(MainWindow, givesTheFocusBackWhenAMenuIsLeft) {
    OpenVault machine;
    const TestWindow test(machine);
    const QWidget* const before = test.window.focusWidget();
    ASSERT_TRUE(before);
    QMenuBar* const bar = test.window.menuBar();
    QTest::mouseClick(bar, Qt::LeftButton, {}, bar->actionGeometry(bar->actions().first()).center());
    ASSERT_TRUE(QApplication::activePopupWidget());
    QTest::keyClick(QApplication::activePopupWidget(), Qt::Key_Escape);
    QCoreApplication::processEvents();
    EXPECT_FALSE(QApplication::activePopupWidget());
    EXPECT_EQ(test.window.focusWidget(), before);
}

TEST(MainWindow, leadsThroughTheFieldsInTheirOrder) {
    NoVault machine;
    const TestWindow test(machine);
    const auto expectOrder = [&](std::initializer_list<const char*> fields) {
        for (const char* field : fields) {
            EXPECT_EQ(QApplication::focusWidget(), test.find(field)) << field;
            TestWindow::pressKey(Qt::Key_Tab);
        }
    };
    test.press("Подключить существующее");
    expectOrder({"E-mail", "Мастер-пароль", "Адрес сервера синхронизации"});
    test.press("Создать новое хранилище");
    expectOrder({"Мастер-пароль", "Мастер-пароль ещё раз", "E-mail", "Адрес сервера синхронизации"});
}

TEST(MainWindow, showsTheFontSizeThatAShortcutHasSet) {
    OpenVault machine;
    const TestWindow test(machine);
    test.press("Настройки");
    const auto* size = test.find<QComboBox>("Размер шрифта в терминале");
    ASSERT_TRUE(size);
    const int before = size->currentText().toInt();
    for (QAction* command : test.window.findChildren<QAction*>())
        if (command->text() == "Крупнее") command->trigger();
    EXPECT_EQ(size->currentText().toInt(), before + 1);
}

TEST(MainWindow, changesNoChoiceWhileAFormIsScrolled) {
    OpenVault machine;
    const TestWindow test(machine);
    test.press("Настройки");
    auto* choice = test.find<QComboBox>("Автоблокировка");
    ASSERT_TRUE(choice);
    const QString before = choice->currentText();
    const QPointF place = choice->rect().center();
    QWheelEvent notch(place, choice->mapToGlobal(place), {}, {0, -120}, Qt::NoButton, Qt::NoModifier,
                      Qt::NoScrollPhase, false);
    QApplication::sendEvent(choice, &notch);
    EXPECT_EQ(choice->currentText(), before);
}

TEST(MainWindow, connectsAnAccountWhenItsEMailIsTyped) {
    OpenVault machine;
    TestWindow test(machine);
    test.press("Настройки");
    test.window.activateWindow(); // its lists are windows, too
    QCoreApplication::processEvents();
    test.type("E-mail", "me@example.org");
    TestWindow::pressKey(Qt::Key_Return);
    EXPECT_TRUE(shows(test, "Введите адрес сервера")) << "the panel stays and tries";
    EXPECT_EQ(QApplication::focusWidget(), test.find("Адрес сервера синхронизации"));
}

/// A vault that may have an account, and a server that gives one answer to everything.
struct VaultWithServer : TestMachine {
    VaultWithServer(const LocalFile& local, int status, const char* answer) : store(storeOn(sealed(local))) {
        setenv("TIDEWELL_ALLOW_HTTP", "1", 1);
        server.answerWith(status, answer);
        settings.set(setting::serverURL, server.url());
    }

    const MasterKeys keys = *MasterKeys::derive("silver maple lanterns", {}, 1);
    CannedServer server;
    VaultStore store;

  private:
    std::string sealed(LocalFile local) const {
        EXPECT_TRUE(local.seal({}, keys));
        return local.json();
    }
};

TEST(MainWindow, leadsBackToAnAccountThatTheServerNoLongerKnows) {
    for (const bool isLost : {true, false}) {
        VaultWithServer machine({.email = "me@example.org"}, 401,
                                isLost ? R"({"error":"unauthorized"})" : R"({"error":"too_many_attempts"})");
        const TestWindow test(machine);
        ASSERT_TRUE(machine.store.openLocal(machine.keys));
        waitUntil([&] { return machine.store.syncState().kind == SyncState::Kind::failed; });
        const QString words = "Сервер не знает этот аккаунт. Подключите его снова в настройках.";
        EXPECT_EQ(shows(test, words), isLost);
        EXPECT_EQ(test.find(words) != nullptr, isLost) << "screen readers hear of it";
        test.press("Настройки");
        EXPECT_EQ(test.find("Подключить") != nullptr, isLost);
        EXPECT_EQ(test.find("Удалить аккаунт…") == nullptr, isLost);
        if (isLost) EXPECT_EQ(test.find<QLineEdit>("E-mail")->text(), "me@example.org");
    }
}

TEST(MainWindow, findsAWrongAddressAtItsField) {
    OpenVault machine;
    TestWindow test(machine);
    test.press("Настройки");
    test.window.activateWindow();
    QCoreApplication::processEvents();
    const QWidget* const panel = test.find("Готово")->parentWidget();
    const QRect place = panel->geometry();
    test.type("Адрес сервера синхронизации", "example.org");
    TestWindow::pressKey(Qt::Key_Return);
    const QWidget* const address = test.find("Адрес сервера синхронизации");
    ASSERT_TRUE(address) << "the panel stays";
    EXPECT_EQ(address->accessibleDescription(), "Нужен адрес вида https://…");
    EXPECT_EQ(panel->geometry(), place);
    test.type("Адрес сервера синхронизации", "https://example.org");
    EXPECT_EQ(address->accessibleDescription(), "");
}

TEST(MainWindow, knowsTheServerOfAnExistingVaultWhereItWasSet) {
    NoVault machine;
    machine.settings.set(setting::serverURL, "https://sync.example.org/");
    const TestWindow test(machine);
    const auto address = [&] { return test.find<QLineEdit>("Адрес сервера синхронизации")->text(); };
    EXPECT_EQ(address(), "");
    test.press("Подключить существующее");
    EXPECT_EQ(address(), "https://sync.example.org/");
    test.press("Создать новое хранилище");
    EXPECT_EQ(address(), "") << "a new vault needs none";
}

TEST(MainWindow, forgetsAServerThatTheFirstStartRefused) {
    setenv("TIDEWELL_ALLOW_HTTP", "1", 1);
    for (const char* typed : {"sync.example.org", "http://127.0.0.1:1/"}) {
        NoVault machine;
        const TestWindow test(machine);
        test.type("Мастер-пароль", "tide");
        test.type("Мастер-пароль ещё раз", "tide");
        test.type("E-mail", "me@example.org");
        test.type("Адрес сервера синхронизации", typed);
        TestWindow::pressKey(Qt::Key_Return);
        const QWidget* address = test.find("Адрес сервера синхронизации");
        waitUntil([&] { return !address->accessibleDescription().isEmpty(); });
        EXPECT_EQ(machine.settings.value<std::string>(setting::serverURL.key), std::nullopt) << typed;
    }
}

TEST(MainWindow, givesTheFocusToTheCardOfANewServer) {
    OpenVault machine;
    const TestWindow test(machine);
    test.press("Новый сервер");
    test.type("Название", "web-01");
    TestWindow::pressKey(Qt::Key_Return);
    EXPECT_EQ(test.find("Адрес")->accessibleDescription(), "Введите адрес");
    for (const char* address : {"root@web", "web:22", "[fd00:77::2]", "ssh web", "https://web"}) {
        test.type("Адрес", address);
        TestWindow::pressKey(Qt::Key_Return);
        EXPECT_TRUE(test.find("Адрес")->accessibleDescription().startsWith("Только имя")) << address;
    }
    test.type("Адрес", "fd00:77::2");
    test.type("Порт", "70000");
    TestWindow::pressKey(Qt::Key_Return);
    EXPECT_EQ(test.find("Порт")->accessibleDescription(), "От 1 до 65535");
    test.type("Адрес", "  web.example.org ");
    test.type("Порт", "2222");
    TestWindow::pressKey(Qt::Key_Return);

    ASSERT_EQ(machine.store.visibleHosts().size(), 1);
    EXPECT_EQ(machine.store.visibleHosts().front().displayAddress(), "web.example.org:2222");
    EXPECT_EQ(QApplication::focusWidget(), test.find("web-01"));
}

TEST(MainWindow, offersTheGroupsThatAreThere) {
    HostEntry host = hostNamed("web-01");
    host.group = "Home";
    OpenVault machine({.hosts = {host}});
    const TestWindow test(machine);
    test.press("Новый сервер");
    auto* group = test.find<QComboBox>("Группа");
    ASSERT_TRUE(group);
    EXPECT_EQ(group->currentText(), "");
    group->setFocus();
    TestWindow::pressKey(Qt::Key_Down);
    EXPECT_EQ(group->currentText(), "Home");
    test.type("Группа", "Ho");
    EXPECT_EQ(group->currentText(), "Ho") << "a new one may begin like it";
}

/// All from here on that tells screen readers that it has the keyboard, by name.
std::vector<std::string> placesOfKeyboard(const QAccessibleInterface* part) {
    std::vector<std::string> places;
    if (part->state().focused) places.push_back(part->text(QAccessible::Name).toStdString());
    for (int i = 0; i < part->childCount(); ++i)
        std::ranges::copy(placesOfKeyboard(part->child(i)), std::back_inserter(places));
    return places;
}

/// A screen reader that starts now takes the first such place for the right one, and reads aloud what is
/// typed into a password field.
void expectKeyboardOnlyAt(const TestWindow& test, const QString& field) {
    QWidget* input = test.find<QLineEdit>(field);
    ASSERT_TRUE(input) << field.toStdString();
    input->activateWindow(); // a list may have taken the keyboard from it
    QCoreApplication::processEvents();
    input->setFocus();
    EXPECT_THAT(placesOfKeyboard(QAccessible::queryAccessibleInterface(input->window())),
                testing::ElementsAre(field.toStdString()));
}

TEST(MainWindow, tellsOfTheKeyboardOnlyAtThePasswordThatHasIt) {
    const FieldEvents events;
    {
        NoVault machine;
        const TestWindow test(machine);
        expectKeyboardOnlyAt(test, "Мастер-пароль");
        expectKeyboardOnlyAt(test, "Мастер-пароль ещё раз");
        test.press("Подключить существующее");
        expectKeyboardOnlyAt(test, "Мастер-пароль");
    }
    HostEntry host = hostNamed("web-01");
    host.group = "Дом";
    OpenVault machine({.hosts = {host}});
    TestWindow test(machine);
    test.press("Новый сервер");
    for (QComboBox* choice : test.window.findChildren<QComboBox*>()) {
        choice->setCurrentIndex(0);
        choice->showPopup();
        choice->hidePopup();
    }
    expectKeyboardOnlyAt(test, "Пароль sudo");
    test.press("Отмена");
    test.ui.setPage(UIState::Page::keys);
    test.press("Новый ключ");
    expectKeyboardOnlyAt(test, "Пароль ключа");
    machine.store.lock();
    expectKeyboardOnlyAt(test, "Мастер-пароль");
}

TEST(MainWindow, opensAListAtWhatIsChosen) {
    const FieldEvents events;
    HostEntry host = hostNamed("web-01");
    host.group = "Дом";
    HostEntry other = hostNamed("web-02");
    other.group = "Работа";
    OpenVault machine({.hosts = {host, other}});
    const TestWindow test(machine);
    test.press("Новый сервер");
    for (const char* name : {"Цвет", "Группа"}) {
        auto* choice = test.find<QComboBox>(name);
        ASSERT_TRUE(choice);
        const std::function<void()> ways[] = {
            [&] { QTest::keyClick(choice, Qt::Key_F4); },
            [&] {
                QTest::mouseClick(choice, Qt::LeftButton, {},
                                  choice->rect().center() + QPoint(choice->width() / 2 - 10, 0));
            },
            [&] {
                QAccessible::queryAccessibleInterface(choice)->actionInterface()->doAction(
                    QAccessibleActionInterface::showMenuAction());
            },
        };
        choice->setCurrentIndex(1);
        for (const auto& open : ways) {
            expectKeyboardOnlyAt(test, "Пароль sudo");
            open();
            EXPECT_TRUE(choice->view()->isVisible()) << name;
            EXPECT_EQ(choice->view()->currentIndex().row(), 1) << name;
            EXPECT_THAT(placesOfKeyboard(QAccessible::queryAccessibleInterface(choice)),
                        testing::Contains(choice->currentText().toStdString()));
            choice->hidePopup();
        }
    }
}

/// On Wayland keys come to the window, not to the list over it.
TEST(MainWindow, keepsAPanelOpenWhenAKeyClosesAListInIt) {
    HostEntry host = hostNamed("web-01");
    host.group = "Дом";
    OpenVault machine({.hosts = {host}});
    const TestWindow test(machine);
    test.press("Новый сервер");
    for (const char* name : {"Цвет", "Группа"}) {
        auto* choice = test.find<QComboBox>(name);
        ASSERT_TRUE(choice);
        choice->setFocus();
        const QWidget* const focus = test.window.focusWidget();
        for (const Qt::Key key : {Qt::Key_Return, Qt::Key_F4, Qt::Key_Escape}) {
            choice->showPopup();
            QTest::keyClick(test.window.windowHandle(), key);
            QCoreApplication::processEvents();
            ASSERT_EQ(test.window.focusWidget(), focus) << name << ": " << key;
            EXPECT_FALSE(choice->view()->isVisible()) << name << ": " << key;
        }
    }
    QTest::keyClick(test.window.windowHandle(), Qt::Key_Escape);
    EXPECT_FALSE(test.find("Цвет")) << "the panel hears the next key";
}

/// Passes keys on as Qt does it for a screen reader: later, and without their time.
class KeysPassedOn final : public QObject {
  public:
    KeysPassedOn() { qApp->installEventFilter(this); }

  private:
    bool eventFilter(QObject* receiver, QEvent* event) override {
        if (event->type() != QEvent::KeyPress || !event->spontaneous() || !receiver->isWindowType())
            return false;
        const auto& key = *static_cast<QKeyEvent*>(event);
        QCoreApplication::postEvent(receiver,
                                    new QKeyEvent(key.type(), key.key(), key.modifiers(), key.text()));
        return true;
    }
};

TEST(MainWindow, hearsEachKeyOnceWhereAListWasOpen) {
    OpenVault machine;
    const TestWindow test(machine);
    test.press("Новый сервер");
    auto* choice = test.find<QComboBox>("Цвет");
    ASSERT_TRUE(choice);
    choice->setFocus();
    std::optional<KeysPassedOn> screenReader;
    for (const bool hasScreenReader : {false, true}) {
        if (hasScreenReader) screenReader.emplace();
        for (const bool isWayland : {false, true}) {
            choice->setCurrentIndex(0);
            choice->showPopup();
            QWindow* const list = choice->view()->window()->windowHandle();
            QTest::keyClick(isWayland ? test.window.windowHandle() : list, Qt::Key_Return);
            QCoreApplication::processEvents();
            EXPECT_FALSE(choice->view()->isVisible());
            for (int i = 1; i <= 2; ++i) {
                QTest::keyClick(test.window.windowHandle(), Qt::Key_Down);
                QCoreApplication::processEvents();
                EXPECT_EQ(choice->currentIndex(), i) << hasScreenReader << isWayland;
            }
        }
    }
}

TEST(MainWindow, keepsWhatWasTypedWhileItIsLocked) {
    OpenVault machine({.hosts = {hostNamed("web-01")}});
    const TestWindow test(machine);
    test.press("Новый сервер");
    test.type("Заметки", "a long note");
    machine.store.lock();
    EXPECT_FALSE(test.find("Заметки"));
    EXPECT_FALSE(test.find("web-01"));
    EXPECT_EQ(QApplication::focusWidget(), test.find("Мастер-пароль"));

    machine.open();
    ASSERT_TRUE(test.find("Заметки"));
    EXPECT_EQ(QApplication::focusWidget(), test.find("Заметки"));
    EXPECT_EQ(test.find<QPlainTextEdit>("Заметки")->toPlainText(), "a long note");
}

TEST(MainWindow, givesTheKeyboardToNothingThatIsHiddenWhileItIsLocked) {
    OpenVault machine;
    TestWindow test(machine);
    test.ui.setPage(UIState::Page::keys);
    test.press("Новый ключ");
    const auto* key = test.find<QPlainTextEdit>("Закрытый ключ");
    test.find<QAbstractButton>("Создать ed25519")->click();
    machine.store.lock();
    waitUntil([&] { return !key->toPlainText().isEmpty(); });
    EXPECT_FALSE(key->toPlainText().isEmpty());
    EXPECT_EQ(QApplication::focusWidget(), test.find("Мастер-пароль"));
}

TEST(MainWindow, locksBehindQuestionsAboutLinksAndTakesThemAway) {
    OpenVault machine;
    TestWindow test(machine);
    const auto ask = [&] {
        cobaltine::presentLinkAlert(
            {.message = "Open?", .explanation = "", .link = "ssh://secret.example.org", .isQuestion = true},
            &test.window, [] { ADD_FAILURE() << "nobody agreed"; });
    };
    const auto question = [&]() -> QDialog* {
        for (auto* dialog : test.window.findChildren<QDialog*>())
            if (dialog->isVisible()) return dialog;
        return nullptr;
    };
    ask();
    ASSERT_TRUE(question());
    question()->activateWindow();
    QCoreApplication::processEvents();
    QTest::keyClick(question(), Qt::Key_L, Qt::ControlModifier | Qt::ShiftModifier);
    EXPECT_EQ(machine.store.phase(), VaultStore::Phase::locked);
    EXPECT_FALSE(question());

    ask();
    QCoreApplication::processEvents();
    EXPECT_FALSE(question()) << "the link was clicked right before";
}

TEST(MainWindow, losesNoKeyThatIsSavedWhileItLocks) {
    const auto pair = KeyTools::generateEd25519Key("test");
    ASSERT_TRUE(pair);
    OpenVault machine;
    TestWindow test(machine);
    test.ui.setPage(UIState::Page::keys);
    test.press("Новый ключ");
    const QString pasted = "\n" + QString::fromStdString(pair->privateKey).replace("\n", " \n  ");
    test.find<QPlainTextEdit>("Закрытый ключ")->setPlainText(pasted);
    test.press("Сохранить");
    machine.store.lock();
    QAbstractButton* save = nullptr;
    for (auto* button : test.window.findChildren<QAbstractButton*>())
        if (button->accessibleName() == "Проверяется…") save = button;
    ASSERT_TRUE(save);
    waitUntil([&] { return save->accessibleName() == "Сохранить"; });

    machine.open();
    test.press("Сохранить");
    waitUntil([&] { return machine.store.visibleKeys().size() == 1; });
    EXPECT_EQ(machine.store.visibleKeys().front().publicKey, pair->publicKey);
    EXPECT_EQ(machine.store.visibleKeys().front().privateKey, pair->privateKey)
        << "without the page's blanks";
}

TEST(MainWindow, showsTheEntryThatAKeyLeadsTo) {
    OpenVault machine(hundredOfEach());
    TestWindow test(machine);
    for (const auto page : {UIState::Page::servers, UIState::Page::snippets}) {
        test.ui.setPage(page);
        test.find("0")->setFocus();
        const auto place = [&](Qt::Key key) {
            TestWindow::pressKey(key);
            const QWidget* entry = QApplication::focusWidget();
            EXPECT_EQ(entry->visibleRegion().boundingRect(), entry->rect()) << key;
            return entry->accessibleName().toInt();
        };
        for (int i = 0; i < 15; ++i) place(Qt::Key_Down);
        const int below = place(Qt::Key_Down);
        const int step = place(Qt::Key_PageDown) - below;
        EXPECT_GT(step, 3);
        EXPECT_EQ(place(Qt::Key_PageUp), below);
        EXPECT_EQ(place(Qt::Key_End), 99);
        EXPECT_EQ(place(Qt::Key_PageDown), 99);
        EXPECT_EQ(place(Qt::Key_Home), 0);
        EXPECT_EQ(place(Qt::Key_PageUp), 0);
    }
}

TEST(MainWindow, livesOnWhenNothingIsPasted) {
    OpenVault machine;
    const TestWindow test(machine);
    test.press("Новый сервер");
    for (const char* field : {"Заметки", "Название"}) {
        test.type(field, "kept ");
        QGuiApplication::clipboard()->clear();
        QTest::keyClick(QApplication::focusWidget(), Qt::Key_V, Qt::ControlModifier);
        QGuiApplication::clipboard()->setText("pasted");
        QTest::keyClick(QApplication::focusWidget(), Qt::Key_V, Qt::ControlModifier);
    }
    EXPECT_EQ(test.find<QPlainTextEdit>("Заметки")->toPlainText(), "kept pasted");
    EXPECT_EQ(test.find<QLineEdit>("Название")->text(), "kept pasted");
}

TEST(MainWindow, leadsToTheRowOfANewSnippetInALongList) {
    std::vector<SnippetEntry> snippets(100);
    for (SnippetEntry& snippet : snippets) snippet.command = std::string(400, 'u');
    OpenVault machine({.snippets = snippets});
    TestWindow test(machine);
    test.ui.setPage(UIState::Page::snippets);
    test.press("Новый сниппет");
    test.find<QPlainTextEdit>("Команда")->setPlainText("date");
    test.press("Сохранить");
    const QWidget* row = test.window.focusWidget();
    EXPECT_EQ(row->accessibleName(), "date");
    EXPECT_EQ(row->visibleRegion().boundingRect(), row->rect());
}

TEST(ScrollArea, goesWithTheFingersOnATouchpad) {
    QScrollArea area;
    auto* content = new QWidget;
    content->setFixedHeight(2000);
    makePlain(area, content);
    area.resize(200, 200);
    area.show();
    QWheelEvent down({}, {}, {0, -30}, {0, -360}, {}, {}, Qt::NoScrollPhase, false);
    QCoreApplication::sendEvent(area.viewport(), &down);
    EXPECT_EQ(area.verticalScrollBar()->value(), 30);
}

TEST(ScrollArea, outlivesAReaderThatAsksForABarThatHasGone) {
    QScrollArea area;
    makePlain(area, new QWidget);
    QAccessibleInterface* reader = QAccessible::queryAccessibleInterface(&area);
    EXPECT_FALSE(reader->child(reader->childCount()));
}

TEST(MainWindow, comesBackToTheSameCard) {
    OpenVault machine({.hosts = {hostNamed("db"), hostNamed("web-01")}});
    const TestWindow test(machine);
    test.find("web-01")->setFocus();
    machine.store.lock();
    machine.open();
    EXPECT_EQ(QApplication::focusWidget(), test.find("web-01"));
    for (const auto page : {Qt::Key_2, Qt::Key_1})
        QTest::keyClick(QApplication::focusWidget(), page, Qt::ControlModifier | Qt::ShiftModifier);
    EXPECT_EQ(QApplication::focusWidget(), test.find("web-01"));
}

TEST(MainWindow, leavesNothingOpenToWhoeverDeletesTheVault) {
    OpenVault machine({.hosts = {hostNamed("web-01")}});
    TestWindow test(machine);
    test.press("Новый сервер");
    test.type("Заметки", "a secret");
    test.ui.setNotice({.text = "Введите пароль ключа: «bank»"});
    machine.store.lock();
    test.find("Удалить хранилище с этого компьютера…")->setFocus();
    test.press("Удалить хранилище с этого компьютера…");
    EXPECT_TRUE(test.find("Удалить")) << "asks first";
    test.pressKeyUntil(Qt::Key_Escape, [&] { return !test.find("Удалить"); });
    EXPECT_EQ(QApplication::focusWidget(), test.find("Мастер-пароль"));
    test.press("Удалить хранилище с этого компьютера…");
    test.press("Удалить");
    EXPECT_EQ(machine.store.phase(), Phase::setup);
    EXPECT_EQ(QApplication::focusWidget(), test.find("Мастер-пароль"));

    test.type("Мастер-пароль", "mine");
    test.type("Мастер-пароль ещё раз", "mine");
    TestWindow::pressKey(Qt::Key_Return);
    waitUntil([&] { return machine.store.phase() == Phase::unlocked; });
    EXPECT_FALSE(test.find("Заметки"));
    EXPECT_FALSE(test.find("web-01"));
    EXPECT_EQ(test.ui.notice(), UIState::Notice());
}

TEST(MainWindow, showsAWrongPasswordInTheLowestWindow) {
    OpenVault machine;
    TestWindow test(machine);
    test.window.setMinimumSize(320, 200); // as on Wayland, where tiles may be small
    test.window.resize(test.window.minimumSize());
    machine.store.lock();
    test.type("Мастер-пароль", "wrong");
    test.press("Открыть");
    waitUntil([&] { return test.find("Открыть") != nullptr; });
    const QLabel* error = nullptr;
    for (const QLabel* label : test.window.findChildren<QLabel*>())
        if (label->text() == "Неверный мастер-пароль") error = label;
    ASSERT_TRUE(error);
    EXPECT_EQ(error->visibleRegion().boundingRect(), error->rect());
}

TEST(MainWindow, showsWhereOneTypesWhenItGetsLow) {
    NoVault machine;
    TestWindow test(machine);
    test.window.setMinimumSize(320, 200);
    test.window.resize(640, 320);
    QCoreApplication::processEvents();
    const auto expectSeen = [](const char* name) {
        const QWidget* field = QApplication::focusWidget();
        EXPECT_EQ(field->accessibleName(), name);
        EXPECT_EQ(field->visibleRegion().boundingRect(), field->rect()) << name;
    };
    expectSeen("Мастер-пароль");
    test.press("Подключить существующее");
    expectSeen("E-mail");
    test.press("Создать новое хранилище");
    expectSeen("Мастер-пароль");
}

TEST(MainWindow, tellsWhatIsLostWithAVault) {
    struct Case {
        const char* email;
        bool hasUnsentEdits;
        const char* answer; ///< of the server; the vault's salt is AAEC
        const char* text;
    };
    const char* const known = R"({"salt":"AAEC","iterations":600000})";
    const char* const unknown = R"({"salt":"AAED","iterations":600000})";
    const Case cases[] = {
        {nullptr, false, known, "только на этом компьютере"},
        {"me@example.org", false, known, "(me@example.org) есть всё"},
        {"me@example.org", true, known, "нет последних изменений"},
        {"me@example.org", false, unknown, "больше не знает аккаунт me@example.org"},
        {"me@example.org", false, "<h1>Bad Gateway</h1>", "При последней синхронизации на нём было всё"},
        {"me@example.org", true, "<h1>Bad Gateway</h1>", "Есть ли там остальное, неизвестно"},
    };
    for (const Case& example : cases) {
        LocalFile local{.salt = "AAEC", .dirty = example.hasUnsentEdits};
        if (example.email) local.email = example.email;
        VaultWithServer machine(local, 200, example.answer);
        const TestWindow test(machine);
        test.press("Удалить хранилище с этого компьютера…");
        waitUntil([&] { return test.find("Удалить") != nullptr; });
        EXPECT_TRUE(shows(test, example.text)) << example.text;
    }
}

TEST(MainWindow, quitsWithoutAskingOnlyWhenEditsAreSaved) {
    OpenVault machine;
    TestWindow test(machine);
    const auto folder = machine.surroundings->applicationFolder;
    std::filesystem::rename(folder, folder.string() + "-away");
    machine.store.saveHost(hostNamed("web"), VaultStore::Announcement::none);
    machine.store.dismissError();
    for (const bool isLocked : {false, true}) {
        if (isLocked) machine.store.lock();
        test.window.close();
        EXPECT_TRUE(test.window.isVisible());
        EXPECT_TRUE(shows(test, "Последние изменения могут пропасть"));
        test.press("Отмена");
    }
    std::filesystem::rename(folder.string() + "-away", folder);
    test.window.close();
    EXPECT_FALSE(test.window.isVisible());
    EXPECT_EQ(LocalFile::fromJson(*platform::readFile(machine.file))->open(machine.keys)->hosts.size(), 1);
}

TEST(MainWindow, quitsWithoutAskingOnlyWhenAnEditorIsAsItWasOpened) {
    for (const char* command : {"Новый сервер", "Новый ключ", "a stored snippet"}) {
        SCOPED_TRACE(command);
        OpenVault machine;
        TestWindow test(machine);
        for (QAction* action : test.window.findChildren<QAction*>())
            if (action->text() == command) action->trigger();
        // As other programs store it, and no field gives it back.
        if (!test.find("Название")) test.ui.setEditingSnippet(SnippetEntry{.command = "df\r\n"});
        test.type("Название", "web-01");
        test.window.close();
        EXPECT_TRUE(test.window.isVisible());
        TestWindow::pressKeyUntil(Qt::Key_Escape, [&] { return !test.find("Выйти"); });
        auto* name = qobject_cast<QLineEdit*>(QApplication::focusWidget());
        ASSERT_TRUE(name);
        EXPECT_EQ(name->text(), "web-01");
        name->clear();
        test.window.close();
        EXPECT_FALSE(test.window.isVisible());
    }
}

TEST(MainWindow, quitsOnceItsOwnerKnowsWhereAnotherFileWent) {
    OpenVault machine;
    TestWindow test(machine);
    ASSERT_TRUE(platform::replaceFile(machine.file, "another vault"));
    machine.store.saveHost(hostNamed("web"), VaultStore::Announcement::none);
    test.window.close();
    EXPECT_TRUE(test.window.isVisible());
    test.press("Отмена");
    test.press("Закрыть");
    test.window.close();
    EXPECT_FALSE(test.window.isVisible());
}

TEST(TimeToSee, isOverHalfASecondAfterTheFirstPainting) {
    const platform::Instant start{};
    TimeToSee time;
    EXPECT_FALSE(time.isOver(start + 1h));
    time.painted(start);
    time.painted(start + 400ms);
    EXPECT_FALSE(time.isOver(start + 499ms));
    EXPECT_TRUE(time.isOver(start + 500ms));
    time.restart();
    EXPECT_FALSE(time.isOver(start + 1h));
}

TEST(MainWindow, deletesNothingForWhoeverTypesOn) {
    OpenVault machine;
    TestWindow test(machine);
    machine.store.lock();
    const auto ask = [&] { test.find<QAbstractButton>("Удалить хранилище с этого компьютера…")->click(); };
    ask();
    EXPECT_EQ(QApplication::focusWidget(), test.find("Отмена"));
    const QWidget* question = test.find("Удалить хранилище?");
    ASSERT_TRUE(question);
    EXPECT_EQ(question->accessibleDescription(), "Оно есть только на этом компьютере: серверы, ключи и "
                                                 "сниппеты пропадут навсегда.");
    EXPECT_EQ(QAccessible::queryAccessibleInterface(const_cast<QWidget*>(question))->role(),
              QAccessible::Dialog);
    for (const Qt::Key key : {Qt::Key_Space, Qt::Key_Tab, Qt::Key_Return, Qt::Key_Enter, Qt::Key_Escape})
        QTest::keyClick(QApplication::focusWidget(), key);
    EXPECT_EQ(QApplication::focusWidget(), test.find("Отмена")) << "nobody has seen the question yet";

    test.pressKeyUntil(Qt::Key_Return, [&] { return !test.find("Удалить"); });
    EXPECT_EQ(machine.store.phase(), Phase::locked) << "Return presses the button that has the keyboard";

    ask();
    machine.open();
    EXPECT_FALSE(test.find("Удалить")) << "the password was still on its way";
    machine.store.lock();
    ask();
    test.pressKeyUntil(Qt::Key_Tab, [&] { return QApplication::focusWidget() == test.find("Удалить"); });
    TestWindow::pressKey(Qt::Key_Return);
    EXPECT_EQ(machine.store.phase(), Phase::setup);
}

TEST(MainWindow, closesABusyTabForNobodyWhoTypesOn) {
    const VaultData vault{.hosts = {hostNamed("web-01")}};
    OpenVault machine(vault);
    TestWindow test(machine);
    test.sessions.open(vault.hosts.front());
    test.ui.setPage(UIState::Page::terminal);
    const auto ask = [&] { test.sessions.askToClose(*test.sessions.current()); };
    const auto isAsked = [&] { return test.find("Закрыть вкладку «web-01»?") != nullptr; };
    ask();
    test.pressKeyUntil(Qt::Key_Escape, [&] { return !isAsked(); });
    EXPECT_EQ(QApplication::focusWidget(), &test.sessions.current()->view());

    ask();
    QTest::keyClicks(QApplication::focusWidget(), ":wq"); // and a Return, meant for the editor
    test.pressKeyUntil(Qt::Key_Return, [&] { return !isAsked(); });
    ASSERT_FALSE(test.sessions.sessions().empty());

    ask();
    test.pressKeyUntil(Qt::Key_Return, [&] { return !isAsked(); });
    EXPECT_TRUE(test.sessions.sessions().empty());
}

TEST(MainWindow, findsItselfLockedByTheFirstKeyAfterALongSleep) {
    OpenVault machine;
    const TestWindow test(machine);
    const ActivityWatch watch(machine.store);
    test.press("Новый сервер");
    QWidget* field = test.find("Название");
    test.type("Название", "a");
    EXPECT_EQ(machine.store.phase(), Phase::unlocked);

    // A limit of no time at all would never lock, so the last activity moves back.
    machine.settings.set(setting::autoLockMinutes, 1);
    machine.store.noteActivity(platform::BootClock::now() - std::chrono::hours(8));
    QTest::keyClick(field, Qt::Key_B);
    EXPECT_EQ(machine.store.phase(), Phase::locked);
    EXPECT_EQ(static_cast<QLineEdit*>(field)->text(), "a");
}

TEST(MainWindow, takesNoCommandsForAPageBelowAPanel) {
    OpenVault machine;
    const TestWindow test(machine);
    const auto askForKeys = [&] {
        QTest::keyClick(QApplication::focusWidget(), Qt::Key_2, Qt::ControlModifier | Qt::ShiftModifier);
    };
    test.press("Новый сервер");
    askForKeys();
    EXPECT_EQ(test.ui.page(), UIState::Page::servers);
    test.press("Отмена");
    askForKeys();
    EXPECT_EQ(test.ui.page(), UIState::Page::keys);
}

TEST(MainWindow, keepsTheKeyboardWithinAPanel) {
    OpenVault machine({.hosts = {hostNamed("db"), hostNamed("web-01"), hostNamed("web-02")}});
    const TestWindow test(machine);
    test.find("web-01")->setFocus();
    test.press("Настройки");
    const QWidget* const panel = test.find("Готово")->parentWidget();
    for (int i = 0; i < 30; ++i) {
        QWidget* const focus = test.window.focusWidget();
        ASSERT_TRUE(panel->isAncestorOf(focus)) << focus->accessibleName().toStdString();
        QTest::keyClick(focus, Qt::Key_Tab);
    }
}

TEST(MainWindow, showsAFailedSaveUntilItIsReadOrASaveSucceeds) {
    OpenVault machine;
    TestWindow test(machine);
    const auto folder = machine.surroundings->applicationFolder;
    const auto failToSave = [&] {
        std::filesystem::rename(folder, folder.string() + "-away");
        machine.store.saveHost(hostNamed("web"), VaultStore::Announcement::none);
        std::filesystem::rename(folder.string() + "-away", folder);
        QCoreApplication::processEvents();
    };
    failToSave();
    ASSERT_TRUE(test.find("Закрыть"));
    test.press("Закрыть");
    EXPECT_FALSE(test.find("Закрыть"));
    failToSave();
    EXPECT_TRUE(test.find("Закрыть"));
    test.sessions.open({.hostname = "127.0.0.1", .port = 1});
    test.ui.setPage(UIState::Page::terminal);
    EXPECT_TRUE(test.find("Закрыть")) << "snippets are written there, too";
    machine.store.saveHost(hostNamed("db"), VaultStore::Announcement::none);
    EXPECT_FALSE(test.find("Закрыть"));
    test.ui.setNotice({.text = "imported"});
    EXPECT_FALSE(test.find("Закрыть")) << "the terminal needs its room";
}

TEST(MainWindow, asksForThePassphrasesOfKeysUntilItHasThem) {
    const SSHKeyEntry bank{.privateKey = "ENCRYPTED"}, shop{.privateKey = "ENCRYPTED"};
    OpenVault machine({.keys = {bank, shop}});
    TestWindow test(machine);
    test.ui.setNotice({.text = "passphrases, please", .lockedKeys = {bank.id, shop.id}});
    for (SSHKeyEntry key : {bank, shop}) {
        machine.store.lock();
        machine.open();
        EXPECT_FALSE(test.ui.notice().text.empty());
        key.passphrase = "secret";
        machine.store.mutate([&](VaultData& vault) { vault.upsertKey(key); });
    }
    EXPECT_EQ(test.ui.notice(), UIState::Notice());
}

TEST(MainWindow, findsAServerByItsLetters) {
    OpenVault machine({.hosts = {hostNamed("db-web"), hostNamed("web-01")}});
    const TestWindow test(machine);
    test.press("Найти сервер");
    auto* input = test.find<QLineEdit>("Найти сервер");
    ASSERT_TRUE(input);
    const auto heard = [&] { return input->accessibleDescription(); };
    EXPECT_TRUE(heard().startsWith("db-web, "));
    QTest::keyClicks(input, "w");
    const auto* hits = test.find<QListView>("Серверы");
    ASSERT_TRUE(hits);
    EXPECT_EQ(hits->currentIndex().data().toString(), "web-01") << "labels that begin with it come first";
    const QString first = heard();
    EXPECT_TRUE(first.startsWith("web-01, "));
    QTest::keyClicks(input, "e");
    EXPECT_TRUE(heard().startsWith("web-01, "));
    EXPECT_NE(heard(), first) << "screen readers would pass over it";
    TestWindow::pressKey(Qt::Key_Down);
    EXPECT_TRUE(heard().startsWith("db-web, "));
    QTest::keyClicks(input, "x");
    EXPECT_TRUE(test.find("Ничего не найдено"));
    EXPECT_EQ(heard(), " ");
    TestWindow::pressKey(Qt::Key_Backspace);
    EXPECT_FALSE(test.find("Ничего не найдено"));
    TestWindow::pressKey(Qt::Key_Escape);
    EXPECT_FALSE(test.find<QListView>("Серверы"));

    machine.store.mutate([](VaultData& vault) { vault = {}; });
    test.press("Найти сервер");
    EXPECT_TRUE(test.find("Серверов пока нет")) << "screen readers hear of it";
}

TEST(MainWindow, asksBeforeItDeletesAJumpHost) {
    HostEntry gate = hostNamed("gate");
    HostEntry db = hostNamed("db");
    db.jumpHostId = gate.id;
    OpenVault machine({.hosts = {gate, db}});
    const TestWindow test(machine);
    test.find("gate")->setFocus();
    QContextMenuEvent wantsMenu(QContextMenuEvent::Keyboard, {});
    QApplication::sendEvent(test.find("gate"), &wantsMenu);
    auto* menu = qobject_cast<QMenu*>(QApplication::activePopupWidget());
    ASSERT_TRUE(menu);
    menu->actions().back()->trigger();
    menu->close();
    EXPECT_EQ(machine.store.visibleHosts().size(), 2);
    test.press("Удалить");
    EXPECT_EQ(machine.store.visibleHosts().size(), 1);
}

TEST(MainWindow, showsEachNewSessionInTheSidebarClearOfTheScrollBar) {
    VaultData vault;
    for (int i = 0; i < 12; ++i)
        vault.hosts.push_back({.label = "db-" + std::to_string(i),
                               .hostname = "127.0.0.1",
                               .port = 1,
                               .auth = AuthMethod::agent});
    OpenVault machine(vault);
    TestWindow test(machine);
    test.window.resize(800, 500);
    for (const HostEntry& host : vault.hosts) {
        const QString name = QString::fromStdString(host.label);
        test.ui.setPage(UIState::Page::servers);
        test.find(name)->setFocus();
        TestWindow::pressKey(Qt::Key_Return);
        const QAbstractButton* entry = nullptr;
        for (const auto* button : test.window.findChildren<QAbstractButton*>())
            if (button->accessibleName() == name && button->isVisible() && !button->isCheckable())
                entry = button;
        ASSERT_TRUE(entry);
        EXPECT_EQ(entry->visibleRegion().boundingRect(), entry->rect()) << host.label;

        const auto* list = qobject_cast<QScrollArea*>(entry->parentWidget()->parentWidget()->parentWidget());
        ASSERT_TRUE(list);
        const QWidget* bar = list->verticalScrollBar();
        const auto* cross = entry->findChild<QAbstractButton*>();
        if (bar->isVisible())
            EXPECT_LT(cross->mapTo(list, cross->rect().topRight()).x(), bar->mapTo(list, QPoint()).x());
    }
}

TEST(MainWindow, saysAtTheServerWhatWasDoneWithIt) {
    OpenVault machine(
        {.hosts = {{.label = "db", .hostname = "127.0.0.1", .port = 1, .auth = AuthMethod::agent}}});
    const TestWindow test(machine);
    const auto choose = [&](const char* command) {
        QContextMenuEvent wantsMenu(QContextMenuEvent::Keyboard, {});
        QApplication::sendEvent(test.find("db"), &wantsMenu);
        auto* menu = qobject_cast<QMenu*>(QApplication::activePopupWidget());
        ASSERT_TRUE(menu);
        for (QAction* action : menu->actions())
            if (action->text() == command) action->trigger();
        menu->close();
    };
    const auto says = [&](const char* words) {
        return test.find("db")->accessibleDescription().startsWith(words);
    };
    choose("Скопировать команду ssh");
    EXPECT_TRUE(says("Команда ssh скопирована"));
    QWidget* const voice = test.find("Команда ssh скопирована");
    ASSERT_TRUE(voice);
    EXPECT_EQ(QAccessible::queryAccessibleInterface(voice)->role(), QAccessible::Notification);
    for (int times = 0; times < 2; ++times) { // also when the answer is the old one
        choose("Проверить связь");
        EXPECT_TRUE(says("Проверяется связь"));
        waitUntil([&] { return says("Сервер не отвечает"); });
    }
    choose("Проверить связь");
    const QWidget* const card = test.find("db");
    machine.store.lock();
    waitUntil([&] { return !card->accessibleDescription().startsWith("Проверяется связь"); });
}

TEST(MainWindow, comesBackWhereItWasAndFitsOntoItsScreen) {
    OpenVault machine;
    const QRect place(30, 40, 660, 410);
    {
        TestWindow test(machine);
        const QSize screen = test.window.screen()->availableSize();
        EXPECT_EQ(test.window.minimumSize().boundedTo(screen), test.window.minimumSize());
        test.window.setGeometry(place);
        test.window.close();
    }
    TestWindow again(machine);
    EXPECT_EQ(again.window.geometry(), place);
    const QRect screen = again.window.screen()->availableGeometry();
    again.window.setGeometry(place.translated(screen.bottomRight() - place.center()));
    again.window.close();
    machine.store.settings().set("windowScreens", std::string("1680x1050")); // it was left on a larger one
    EXPECT_TRUE(screen.contains(TestWindow(machine).window.geometry()));
    // Qt takes nothing over from a much larger one.
    machine.store.settings().set("windowPlace", std::string());
    EXPECT_FALSE(TestWindow(machine).window.isMaximized());
    again.window.showMaximized();
    again.window.close();
    machine.store.settings().set("windowPlace", std::string());
    EXPECT_TRUE(TestWindow(machine).window.isMaximized());
    again.window.showFullScreen();
    again.window.close();
    EXPECT_TRUE(TestWindow(machine).window.isFullScreen());
}

TEST(MainWindow, staysWhereAnEntryWasDeleted) {
    const VaultData vault = hundredOfEach();
    OpenVault machine(vault);
    TestWindow test(machine);
    for (const auto page : {UIState::Page::servers, UIState::Page::snippets}) {
        test.ui.setPage(page);
        for (const auto& [gone, next] : {std::pair(50, "51"), std::pair(99, "98")}) {
            test.find(QString::number(gone))->setFocus();
            machine.store.mutate([&](VaultData& data) {
                page == UIState::Page::servers ? data.tombstoneHost(vault.hosts[gone].id)
                                               : data.tombstoneSnippet(vault.snippets[gone].id);
            });
            EXPECT_EQ(QApplication::focusWidget(), test.find(next)) << gone;
        }
    }
}

/// The names of all that the keyboard comes to: a screen reader reads each.
class FocusStops final {
  public:
    FocusStops()
        : follower_(
              QObject::connect(qApp, &QApplication::focusChanged, [this](QWidget*, const QWidget* stop) {
                  if (!stop || stop == last_) return; // some hand the keyboard on
                  last_ = stop;
                  names_.push_back(stop->accessibleName().toStdString());
              })) {}
    ~FocusStops() { QObject::disconnect(follower_); }
    FocusStops(const FocusStops&) = delete;
    FocusStops& operator=(const FocusStops&) = delete;

    std::vector<std::string> take() { return std::exchange(names_, {}); }

  private:
    std::vector<std::string> names_;
    const QWidget* last_ = nullptr;
    const QMetaObject::Connection follower_;
};

TEST(MainWindow, leadsFromTheLastEntryToTheButtonForTheNextAndBack) {
    const VaultData full{.hosts = {hostNamed("entry")},
                         .keys = {{.name = "entry"}},
                         .snippets = {{.name = "entry", .command = "uptime"}}};
    OpenVault machine(full);
    TestWindow test(machine);
    FocusStops stops;
    for (const auto& [page, button] :
         {std::pair(UIState::Page::servers, "Новый сервер"), std::pair(UIState::Page::keys, "Новый ключ"),
          std::pair(UIState::Page::snippets, "Новый сниппет")}) {
        test.ui.setPage(page);
        ASSERT_TRUE(test.find("entry")) << button;
        test.find("entry")->setFocus();
        stops.take();
        machine.store.mutate([](VaultData& vault) { vault = {}; });
        EXPECT_EQ(stops.take(), std::vector<std::string>{button});
        machine.store.mutate([&](VaultData& vault) { vault = full; });
        EXPECT_EQ(stops.take(), std::vector<std::string>{"entry"}) << button;
    }
}

TEST(MainWindow, comesFromAClosedTabStraightToTheNextPlace) {
    const VaultData vault{.hosts = {hostNamed("web-01"), hostNamed("web-02")}};
    OpenVault machine(vault);
    TestWindow test(machine);
    for (const HostEntry& host : vault.hosts) test.sessions.open(host);
    test.ui.setPage(UIState::Page::terminal);
    FocusStops stops;
    for (const char* next : {"", "web-01"}) { // the other terminal, then the servers
        ASSERT_TRUE(test.sessions.current());
        test.sessions.close(test.sessions.current()->id());
        EXPECT_EQ(stops.take(), std::vector<std::string>{next});
    }
}

TEST(MainWindow, leadsThroughEachPageInTheOrderInWhichItIsSeen) {
    const auto order = [](const TestWindow& test) {
        std::vector<std::string> names;
        const QWidget* const first = test.find("Серверы");
        test.find("Серверы")->setFocus();
        do {
            names.push_back(QApplication::focusWidget()->accessibleName().toStdString());
            TestWindow::pressKey(Qt::Key_Tab);
        } while (QApplication::focusWidget() != first && names.size() < 50);
        return names;
    };
    using Names = std::vector<std::string>;
    const auto join = [](Names names, const Names& more) {
        names.insert(names.end(), more.begin(), more.end());
        return names;
    };
    Names side = {"Серверы", "Ключи", "Сниппеты", "Терминал", "Заблокировать", "Настройки", "Найти сервер"};
    OpenVault machine;
    TestWindow test(machine);
    const Names servers = {"Импорт из ~/.ssh/config", "Новый сервер"};
    EXPECT_EQ(order(test), join(join(side, servers), servers));
    test.ui.setPage(UIState::Page::snippets);
    EXPECT_EQ(order(test), join(side, {"Новый сниппет", "Новый сниппет"}));
    test.ui.setPage(UIState::Page::terminal);
    EXPECT_EQ(order(test), join(side, {"Новый сеанс"}));
    test.ui.setPage(UIState::Page::keys);
    EXPECT_EQ(order(test), join(side, {"Новый ключ", "Новый ключ"}));

    for (const char* name : {"c", "b", "a"}) // each above the last
        machine.store.mutate([&](VaultData& data) {
            data.keys.insert(data.keys.begin(), SSHKeyEntry{.name = name, .publicKey = "ssh"});
        });
    for (const char* name : {"one", "two"})
        test.sessions.open({.label = name, .hostname = "127.0.0.1", .port = 1, .auth = AuthMethod::agent});
    QCoreApplication::processEvents();
    side.insert(side.begin() + 4, {"one", "two"});
    Names rows = {"Новый ключ"};
    for (const char* name : {"a", "b", "c"})
        rows = join(rows, {name, "Скопировать открытый ключ", "Действия"});
    EXPECT_EQ(order(test), join(side, rows));
}

TEST(MainWindow, leadsFromACardToItsActions) {
    OpenVault machine({.hosts = {hostNamed("db"), hostNamed("web-01")}});
    const TestWindow test(machine);
    test.find("db")->setFocus();
    TestWindow::pressKey(Qt::Key_Tab);
    EXPECT_EQ(QApplication::focusWidget()->accessibleName(), "Действия");
    EXPECT_EQ(QApplication::focusWidget()->parentWidget(), test.find("db"));
    TestWindow::pressKey(Qt::Key_Tab);
    EXPECT_EQ(QApplication::focusWidget(), test.find("web-01"));
}

TEST(MainWindow, showsAFieldThatTheKeyboardReachesFromTheButtons) {
    OpenVault machine;
    TestWindow test(machine);
    test.window.resize(800, 500);
    test.press("Новый сервер");
    test.find("Отмена")->setFocus();
    QTest::keyClick(QApplication::focusWidget(), Qt::Key_Backtab, Qt::ShiftModifier);
    const QWidget* notes = test.find("Заметки");
    EXPECT_EQ(QApplication::focusWidget(), notes);
    EXPECT_EQ(notes->visibleRegion().boundingRect(), notes->rect());
}

TEST(MainWindow, asksAboutALongNameToItsEnd) {
    for (const char* name : {"The second machine behind the balancer of the shop in Novosibirsk",
                             "ec2.192.0.2.25.eu.central.1.compute.cloud.example.org.and.so.on"}) {
        OpenVault machine({.hosts = {hostNamed(name)}});
        const TestWindow test(machine);
        QContextMenuEvent wantsMenu(QContextMenuEvent::Keyboard, {});
        QApplication::sendEvent(test.find(name), &wantsMenu);
        auto* menu = qobject_cast<QMenu*>(QApplication::activePopupWidget());
        ASSERT_TRUE(menu);
        menu->actions().back()->trigger();
        menu->close();
        QCoreApplication::processEvents();
        const QLabel* title = nullptr;
        for (const auto* label : test.window.findChildren<QLabel*>())
            if (label->text().startsWith("Удалить сервер")) title = label;
        ASSERT_TRUE(title);
        const QFontMetrics metrics = title->fontMetrics();
        const int lines = metrics.horizontalAdvance(title->text()) / title->width() + 1;
        EXPECT_GE(title->contentsRect().height(), lines * metrics.height()) << name;
    }
}

TEST(MainWindow, refusesWhatIsNoKey) {
    OpenVault machine;
    TestWindow test(machine);
    test.window.resize(640, 400);
    test.ui.setPage(UIState::Page::keys);
    test.press("Новый ключ");
    auto* key = test.find<QPlainTextEdit>("Закрытый ключ");
    for (const char* text : {"", "ssh-ed25519 AAAA me@laptop"}) {
        key->setPlainText(text);
        test.press("Сохранить");
        ASSERT_FALSE(key->accessibleDescription().isEmpty()) << text;
        const QWidget* error = test.find(key->accessibleDescription());
        EXPECT_EQ(error->visibleRegion().boundingRect(), error->rect()) << text;
        EXPECT_EQ(QApplication::focusWidget(), key);
    }
    EXPECT_TRUE(machine.store.visibleKeys().empty());
}

TEST(MainWindow, offersToSynchroniseOnlyWhereItCan) {
    OpenVault machine;
    const TestWindow test(machine);
    for (const QAction* command : test.window.findChildren<QAction*>())
        if (command->text() == "Синхронизировать") EXPECT_FALSE(command->isEnabled());
    EXPECT_FALSE(test.find("Синхронизировать")->isEnabled());
}

} // namespace
} // namespace tidewell
