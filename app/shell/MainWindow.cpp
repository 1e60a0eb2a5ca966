#include "app/shell/MainWindow.h"

#include "app/shell/KeysPage.h"
#include "app/shell/Question.h"
#include "app/shell/ScreenReader.h"
#include "app/shell/ScrollArea.h"
#include "app/shell/ServersPage.h"
#include "app/shell/SnippetsPage.h"
#include "app/shell/Tile.h"
#include "app/vault/VaultSettings.h"
#include "engine/model/CobaltineBuildInfo.h"

#include <QApplication>
#include <QCloseEvent>
#include <QDialog>
#include <QMenuBar>
#include <QStackedWidget>

namespace tidewell {

namespace {

using Phase = VaultStore::Phase;

/// Something to read, and nothing to choose.
class Message final : public Panel {
  public:
    Message(const QString& title, const QString& text) : Panel(title, 440) {
        auto* words = new Label(text, TextSize::body, &ThemeColors::text2);
        words->setWordWrap(true);
        setAccessibleDescription(text);
        content().addWidget(words);
        content().addSpacing(20);
        setMain(tr("Готово"));
    }
};

/// Opens when Alt is pressed alone.
///
/// While a screen reader runs, Qt sends each key a second time, once the reader has heard it. The second
/// press of Alt may come after that of Down, and the bar would take Alt+Down for Alt alone.
class MenuBar final : public QMenuBar {
    bool eventFilter(QObject* watched, QEvent* event) override {
        const bool isSecond = event->type() == QEvent::ShortcutOverride &&
                              static_cast<const QKeyEvent*>(event)->timestamp() == 0;
        return !isSecond && QMenuBar::eventFilter(watched, event);
    }
};

/// What is lost with the copy on this machine. Without an answer from the server it tells what was true when
/// the two last synchronised.
QString lossOf(const LocalFile& local, std::optional<bool> isAccountThere) {
    if (!local.email)
        return QObject::tr(
            "Оно есть только на этом компьютере: серверы, ключи и сниппеты пропадут навсегда.");
    const char* loss = nullptr;
    if (isAccountThere == false)
        loss = QT_TR_NOOP("Сервер синхронизации больше не знает аккаунт %1. Хранилище есть только на этом "
                          "компьютере: серверы, ключи и сниппеты пропадут навсегда.");
    else if (isAccountThere && local.dirty)
        loss = QT_TR_NOOP("На сервере синхронизации (%1) нет последних изменений: они пропадут.");
    else if (isAccountThere)
        loss = QT_TR_NOOP("На сервере синхронизации (%1) есть всё, и хранилище можно подключить снова.");
    else if (local.dirty)
        loss =
            QT_TR_NOOP("Сервер синхронизации (%1) не отвечает. Последних изменений на нём нет: они пропадут. "
                       "Есть ли там остальное, неизвестно.");
    else
        loss =
            QT_TR_NOOP("Сервер синхронизации (%1) не отвечает. При последней синхронизации на нём было всё, "
                       "но есть ли оно там сейчас, неизвестно.");
    return QObject::tr(loss).arg(QString::fromStdString(*local.email));
}

} // namespace

MainWindow::MainWindow(const Workspace::Tools& tools)
    : tools_(tools),
      screens_(new QStackedWidget),
      setup_(new SetupScreen(tools.store)),
      lockScreen_(new LockScreen(tools.store)),
      workspace_(new Workspace(tools)),
      questions_(nullptr) {
    setRole(*screens_, QAccessible::Client); // readers would name a pile of pages before each one
    setWindowIcon(applicationIcon());
    for (QWidget* screen : std::initializer_list<QWidget*>{setup_, lockScreen_, workspace_})
        screens_->addWidget(screen);
    auto* whole = new QWidget;
    auto* column = new QVBoxLayout(whole);
    column->setContentsMargins(0, 0, 0, 0);
    column->addWidget(screens_);
    setCentralWidget(whole);
    questions_ = new PanelLayer(*screens_, whole);

    addMenus();
    lockScreen_->resetWanted = [this] { return askToReset(); };
    workspace_->sidebar().lockWanted = [this] { lock(); };

    connect(qApp, &QApplication::focusChanged, this, [this](QWidget*, QWidget* now) {
        const bool isOurs = now && (now->window() == this || now->window()->parent() == this);
        const bool wantsRing =
            isOurs && dynamic_cast<QAbstractButton*>(now) && !now->property(ownRing).isValid();
        if (focusRing_) {
            focusRing_->setWidget(nullptr);
            focusRing_->deleteLater(); // Qt may be going through its siblings, and would pass one over
        }
        if (!wantsRing) return;
        focusRing_ = new QFocusFrame(now->parentWidget());
        focusRing_->setWidget(now);
    });
    subscriptions_ = {tools.store.changed.subscribe([this] { followStore(); }),
                      tools.ui.changed.subscribe([this] { followTitle(); }),
                      tools.sessions.changed.subscribe([this] { followTitle(); }),
                      workspace_->panels().changed.subscribe([this] { followCommands(); }),
                      questions_->changed.subscribe([this] { followCommands(); })};
    followStore();
}

/// The focus still moves while Qt takes the widgets apart.
MainWindow::~MainWindow() {
    disconnect(qApp, nullptr, this, nullptr);
}

QAction* MainWindow::addCommand(QMenu& menu, const QString& name, const QString& keys,
                                std::function<void()> action, Reach reach) {
    QAction* command = menu.addAction(name, this, std::move(action));
    if (!keys.isEmpty()) command->setShortcut(QKeySequence(keys));
    commands_.push_back({command, reach});
    return command;
}

void MainWindow::followCommands() {
    const bool isOpen = phase_ == Phase::unlocked;
    const bool isCovered = !workspace_->panels().isEmpty() || !questions_->isEmpty();
    for (const auto& [action, reach] : commands_)
        action->setEnabled(isOpen && (reach == Reach::always || !isCovered));
    for (QMenu* menu : menusOfTheVault_) menu->setEnabled(isOpen);
    syncCommand_->setEnabled(isOpen && tools_.store.syncState().canStart());
}

void MainWindow::addMenus() {
    setMenuBar(new MenuBar);
    using enum UIState::Page;
    const auto show = [this](UIState::Page page) {
        return [this, page] {
            if (tools_.ui.page() == page)
                workspace_->focusPage();
            else
                tools_.ui.setPage(page); // where the keyboard was when the page was left
        };
    };
    const auto on = [this](UIState::Page page, auto action) {
        return [this, page, action] {
            tools_.ui.setPage(page);
            action();
        };
    };

    QMenu& file = *menuBar()->addMenu(tr("Файл"));
    addCommand(file, tr("Новый сервер"), {}, on(servers, [this] { workspace_->servers().addHost(); }));
    addCommand(file, tr("Новый ключ"), {}, on(keys, [this] { workspace_->keys().addKey(); }));
    addCommand(file, tr("Новый сниппет"), {}, on(snippets, [this] { workspace_->snippets().addSnippet(); }));
    addCommand(file, tr("Импорт из ~/.ssh/config"), {},
               on(servers, [this] { workspace_->servers().importHosts(); }));
    file.addSeparator();
    syncCommand_ = addCommand(
        file, tr("Синхронизировать"), "Ctrl+Shift+S", [this] { tools_.store.syncNow(); }, Reach::always);
    addCommand(file, tr("Настройки"), {}, [this] { workspace_->showSettings(); });
    lockCommand_ = addCommand(file, tr("Заблокировать"), "Ctrl+Shift+L", [this] { lock(); }, Reach::always);
    file.addSeparator();
    file.addAction(tr("Выйти"), QKeySequence("Ctrl+Shift+Q"), this, [this] { close(); });

    QMenu& edit = *menuBar()->addMenu(tr("Правка"));
    const TerminalPage& terminalPage = workspace_->terminal();
    for (const cobaltine::EditCommandEntry& entry : cobaltine::editCommands)
        edit.addAction(terminalPage.action(entry.command));
    connect(&edit, &QMenu::aboutToShow, this, [&terminalPage] { terminalPage.editMenuOpens(); });
    connect(&edit, &QMenu::aboutToHide, this, [&terminalPage] { terminalPage.editMenuCloses(); });

    QMenu& view = *menuBar()->addMenu(tr("Вид"));
    addCommand(view, tr("Серверы"), "Ctrl+Shift+1", show(servers));
    addCommand(view, tr("Ключи"), "Ctrl+Shift+2", show(keys));
    addCommand(view, tr("Сниппеты"), "Ctrl+Shift+3", show(snippets));
    addCommand(view, tr("Терминал"), "Ctrl+Shift+4", show(terminal));
    view.addSeparator();
    addFontCommands(view);

    QMenu& session = *menuBar()->addMenu(tr("Сеанс"));
    for (const PageCommandEntry& entry : pageCommands)
        session.addAction(workspace_->terminal().action(entry.command));

    QMenu& help = *menuBar()->addMenu(tr("Справка"));
    help.addAction(tr("О программе"), this, [this] {
        const QString version = QString::fromUtf8(cobaltine::CobaltineBuildInfo::version);
        questions_->open(std::make_unique<Message>(
            QStringLiteral("Tidewell"),
            tr("SSH-клиент с хранилищем серверов, ключей и сниппетов. Версия %1").arg(version)));
    });
    menusOfTheVault_ = {&edit, &view, &session};

    // Programs in a terminal need F10 themselves.
    auto* open = new QAction(this);
    open->setShortcuts({QKeySequence("F10"), QKeySequence("Ctrl+F10")});
    connect(open, &QAction::triggered, this, [this, &file] {
        menuBar()->setActiveAction(file.menuAction());
        QApplication::postEvent(&file, new QKeyEvent(QEvent::KeyPress, Qt::Key_Down, Qt::NoModifier));
    });
    addAction(open);
    for (QMenu* menu : {&file, &edit, &view, &session, &help}) menu->installEventFilter(this);
}

/// Escape leaves an open menu for the menu bar, which would take the keys that are typed next. They are meant
/// for the page, so the bar is left, too.
bool MainWindow::eventFilter(QObject* watched, QEvent* event) {
    if (event->type() == QEvent::KeyPress && static_cast<QKeyEvent*>(event)->key() == Qt::Key_Escape)
        QApplication::postEvent(menuBar(), new QKeyEvent(QEvent::KeyPress, Qt::Key_Escape, Qt::NoModifier));
    return QMainWindow::eventFilter(watched, event);
}

/// A question about a link is a window of its own, and takes all keys. The vault locks from there, too.
void MainWindow::childEvent(QChildEvent* event) {
    auto* dialog = event->polished() ? qobject_cast<QDialog*>(event->child()) : nullptr;
    if (dialog) dialog->addAction(lockCommand_);
    // One may come a moment after the click, when the vault is locked already.
    if (dialog && phase_ != Phase::unlocked)
        QMetaObject::invokeMethod(dialog, &QDialog::reject, Qt::QueuedConnection);
    QMainWindow::childEvent(event);
}

/// Tab may lead into something that scrolls, from a button beside it.
bool MainWindow::focusNextPrevChild(bool next) {
    if (!QMainWindow::focusNextPrevChild(next)) return false;
    if (const QWidget* focus = focusWidget()) bringIntoView(*focus);
    return true;
}

void MainWindow::addFontCommands(QMenu& menu) {
    const auto set = [this](double size) {
        tools_.store.settings().set(setting::fontSize, size);
        tools_.sessions.setFontSize(size);
    };
    const auto change = [this, set](double by) {
        return
            [this, set, by] { set(std::clamp(tools_.store.settings()[setting::fontSize] + by, 6.0, 72.0)); };
    };
    addCommand(menu, tr("Крупнее"), "Ctrl+Shift+=", change(1), Reach::always);
    addCommand(menu, tr("Мельче"), "Ctrl+Shift+-", change(-1), Reach::always);
    addCommand(
        menu, tr("Обычный размер"), "Ctrl+Shift+0", [set] { set(setting::fontSize.fallback); },
        Reach::always);
}

void MainWindow::followStore() {
    const Phase phase = tools_.store.phase();
    if (phase == phase_) return followCommands(); // there may be something to synchronise with now
    questions_->closeAll();
    if (phase_ == Phase::unlocked) {
        while (QWidget* popup = QApplication::activePopupWidget())
            if (!popup->close()) break;
        for (QDialog* dialog : findChildren<QDialog*>())
            dialog->reject();             // a terminal asks about links there
        tools_.ui.setQuickConnect(false); // it knows all servers
        workspace_->keepFocus();
    }
    phase_ = phase;
    followTitle();
    followCommands();
    switch (phase) {
    case Phase::setup: switchTo(*setup_); return setup_->focusFirst();
    case Phase::locked: switchTo(*lockScreen_); return lockScreen_->focusPassword();
    case Phase::unlocked: switchTo(*workspace_); return workspace_->restoreFocus();
    }
}

/// What still happens on a hidden screen could take the keyboard, and the master password would be typed
/// there. A disabled one can't.
void MainWindow::switchTo(QWidget& screen) {
    screen.setEnabled(true);
    screens_->setCurrentWidget(&screen);
    for (int i = 0; i < screens_->count(); ++i)
        screens_->widget(i)->setEnabled(screens_->widget(i) == &screen);
}

void MainWindow::followTitle() {
    const bool showsTab = phase_ == Phase::unlocked && tools_.ui.page() == UIState::Page::terminal &&
                          !tools_.sessions.sessions().empty();
    const QString tab = showsTab ? workspace_->terminal().title() : QString();
    setWindowTitle(tab.isEmpty() ? QStringLiteral("Tidewell") : tab + QStringLiteral(" — Tidewell"));
}

void MainWindow::lock() {
    tools_.store.lock();
}

QCoro::Task<> MainWindow::askToReset() {
    const QPointer<MainWindow> self(this);
    const auto isAccountThere = co_await tools_.store.isAccountThere();
    if (!self || phase_ != Phase::locked || !questions_->isEmpty()) co_return;
    QString losses = lossOf(*tools_.store.local(), isAccountThere);
    if (!tools_.sessions.sessions().empty()) losses += tr(" Открытые вкладки закроются.");
    questions_->open(
        std::make_unique<Question>(tr("Удалить хранилище?"), losses, tr("Удалить"), [this] { reset(); }));
}

void MainWindow::reset() {
    if (const auto done = tools_.store.resetLocalCopy(); !done)
        return questions_->open(std::make_unique<Message>(
            tr("Хранилище не удалено"), QString::fromStdString(done.error().description())));
    // Whoever comes next gets nothing of what was open.
    tools_.sessions.closeAll();
    workspace_->panels().closeAll(); // with what editors hold
    tools_.ui.setNotice({});
    tools_.ui.setPage(UIState::Page::servers);
}

void MainWindow::closeEvent(QCloseEvent* event) {
    if (mayQuit_) return event->accept();
    const auto connected = std::ranges::count_if(tools_.sessions.sessions(), [](const auto& session) {
        return session->state().kind == SessionState::Kind::connected;
    });
    QStringList losses;
    if (const auto saved = tools_.store.saveAtEnd(); !saved)
        losses << tr("%1. Последние изменения могут пропасть.")
                      .arg(QString::fromStdString(saved.error().description()));
    if (const auto& setAside = tools_.store.setAside()) losses << QString::fromStdString(*setAside);
    if (connected > 0)
        losses << tr("Открытых сеансов: %1.").arg(connected) + QLatin1Char(' ') +
                      (connected == 1 ? tr("Он прервётся.") : tr("Они прервутся."));
    if (workspace_->panels().hasEdits()) losses << tr("Изменения в открытом редакторе пропадут.");
    if (losses.isEmpty()) return event->accept();
    event->ignore();
    if (!questions_->isEmpty()) return;
    questions_->open(std::make_unique<Question>(tr("Выйти из программы?"), losses.join(QLatin1Char('\n')),
                                                tr("Выйти"), [this] {
                                                    mayQuit_ = true;
                                                    close();
                                                }));
}

} // namespace tidewell
