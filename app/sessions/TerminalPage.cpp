#include "app/sessions/TerminalPage.h"

#include "app/sessions/PageControl.h"
#include "app/sessions/PageStyle.h"
#include "app/sessions/SSHTerminalView.h"
#include "app/sessions/TabStrip.h"
#include "app/sessions/TerminalDeck.h"
#include "app/shell/Label.h"
#include "app/shell/NoticeBar.h"
#include "app/tools/Wording.h"
#include "platform/qt/KeyRepeat.h"

#include <QAction>
#include <QHBoxLayout>
#include <QMenu>
#include <QPainter>
#include <map>

namespace tidewell {

using cobaltine::EditCommand;

namespace {

QString text(std::string_view utf8) {
    return QString::fromUtf8(utf8.data(), static_cast<qsizetype>(utf8.size()));
}

QString titleOf(EditCommand command) {
    switch (command) {
    case EditCommand::copy: return QStringLiteral("Копировать");
    case EditCommand::paste: return QStringLiteral("Вставить");
    case EditCommand::selectAll: return QStringLiteral("Выделить всё");
    case EditCommand::find: return QStringLiteral("Найти…");
    case EditCommand::findNext: return QStringLiteral("Найти далее");
    case EditCommand::findPrevious: return QStringLiteral("Найти ранее");
    case EditCommand::useSelectionForFind: return QStringLiteral("Искать выделенное");
    }
    return {};
}

/// The name or the command in one line, as much of it as a menu has room for, and how many lines run under a
/// name. Menus take "&" for the mark of a key, and put what follows a tab where they put the key itself.
QString menuText(const SnippetEntry& snippet, const QMenu& menu) {
    constexpr int widest = 480;
    const std::string title = inOneLine(snippet.name.empty() ? snippet.command : snippet.name);
    const QString line = QString::fromStdString(title).replace('\t', ' ');
    const QString text =
        menu.fontMetrics().elidedText(line, Qt::ElideMiddle, widest).replace('&', QLatin1String("&&"));
    const std::int64_t lines = linesOf(snippet.command);
    if (snippet.name.empty() || lines < 2) return text;
    return text + QLatin1Char('\t') + QString::fromStdString(counted(lines, noun::line));
}

} // namespace

struct TerminalPage::Parts {
    const TerminalPage& page;
    VaultStore& store;
    TerminalSessions& sessions;
    UIState& ui;
    TerminalDeck* deck = nullptr;
    PageControl* snippets = nullptr;
    PageControl* reconnect = nullptr;
    std::map<PageCommand, QAction*> actions = {};
    std::map<EditCommand, QAction*> editActions = {};
    platform::Subscription subscription = {};

    bool canReconnect() const {
        const auto session = sessions.current();
        return session && session->state().isClosed();
    }

    void perform(PageCommand command) const {
        const auto session = sessions.current();
        switch (command) {
        case PageCommand::newSession: return ui.setQuickConnect(true);
        case PageCommand::closeTab:
            // Held a moment too long, the keys would close one tab after another.
            if (session && !platform::KeyRepeat::isOn()) sessions.closeForUser(session->id());
            return;
        case PageCommand::nextTab: return sessions.selectAdjacent(1);
        case PageCommand::previousTab: return sessions.selectAdjacent(-1);
        case PageCommand::reconnect:
            if (canReconnect()) session->reconnect();
            return;
        case PageCommand::allowClipboard: return deck->answerClipboard(true);
        case PageCommand::refuseClipboard: return deck->answerClipboard(false);
        }
    }

    void perform(EditCommand command) const {
        const auto session = sessions.current();
        if (session && session->view().isEnabled(command)) session->view().perform(command);
    }

    /// Neither another page nor a panel hides it.
    bool isInReach() const { return page.isVisible() && page.isEnabled(); }

    bool isPossible(PageCommand command) const {
        const auto session = sessions.current();
        switch (command) {
        case PageCommand::reconnect: return canReconnect();
        case PageCommand::allowClipboard:
        case PageCommand::refuseClipboard: return session && session->asksForClipboard();
        default: return session != nullptr;
        }
    }

    void refresh() const {
        const bool hasTab = sessions.current() != nullptr;
        snippets->setEnabled(hasTab);
        reconnect->setEnabled(canReconnect());
        for (const auto& [command, action] : editActions) action->setEnabled(hasTab && isInReach());
        for (const auto& [command, action] : actions)
            action->setEnabled((command == PageCommand::newSession && page.isEnabled()) ||
                               (isPossible(command) && isInReach()));
    }

    void fillSnippets(QMenu& menu) const {
        menu.clear();
        const auto entries = store.visibleSnippets();
        if (entries.empty()) menu.addAction(QStringLiteral("Сниппетов пока нет"))->setEnabled(false);
        for (const SnippetEntry& entry : entries) {
            QAction* insert = menu.addAction(menuText(entry, menu));
            insert->setToolTip(asToolTip(QString::fromStdString(entry.command)));
            QObject::connect(insert, &QAction::triggered, &menu, [this, command = entry.command] {
                if (const auto session = sessions.current()) session->insertSnippet(command);
            });
        }
        menu.addSeparator();
        QObject::connect(menu.addAction(QStringLiteral("Новый сниппет…")), &QAction::triggered, &menu,
                         [this] { ui.setEditingSnippet(SnippetEntry{}); });
    }
};

TerminalPage::TerminalPage(VaultStore& store, TerminalSessions& sessions, UIState& ui, QWidget* parent)
    : QWidget(parent), parts_(new Parts{.page = *this, .store = store, .sessions = sessions, .ui = ui}) {
    Parts& parts = *parts_;
    for (const PageCommandEntry& entry : pageCommands) {
        auto* action = new QAction(text(entry.title), this);
        action->setShortcut(QKeySequence(text(entry.shortcut)));
        connect(action, &QAction::triggered, this,
                [this, command = entry.command] { parts_->perform(command); });
        addAction(action);
        parts.actions[entry.command] = action;
    }

    for (const cobaltine::EditCommandEntry& entry : cobaltine::editCommands) {
        auto* action = new QAction(titleOf(entry.command), this);
        action->setShortcut(QKeySequence(text(entry.shortcut)));
        connect(action, &QAction::triggered, this,
                [this, command = entry.command] { parts_->perform(command); });
        addAction(action);
        parts.editActions[entry.command] = action;
    }

    parts.snippets = new PageControl(Icon::snippet, QStringLiteral("Сниппеты"),
                                     QStringLiteral("Вставить сниппет в текущий сеанс"), this);
    auto* menu = new QMenu;
    menu->setToolTipsVisible(true);
    connect(menu, &QMenu::aboutToShow, this, [this, menu] { parts_->fillSnippets(*menu); });
    parts.snippets->setMenu(menu);
    parts.reconnect = new PageControl(Icon::reconnect, QStringLiteral("Переподключить"),
                                      QStringLiteral("Подключиться снова"), this);
    connect(parts.reconnect, &QAbstractButton::clicked, action(PageCommand::reconnect), &QAction::trigger);
    auto* newSession = new PageControl(Icon::plus, QStringLiteral("Новый сеанс"),
                                       QStringLiteral("Новый сеанс (Ctrl+Shift+T)"), this);
    connect(newSession, &QAbstractButton::clicked, action(PageCommand::newSession), &QAction::trigger);

    auto* top = new QHBoxLayout;
    top->setContentsMargins(0, 0, 8, 0);
    top->setSpacing(4);
    top->addWidget(new TabStrip(sessions));
    for (QWidget* control : {parts.snippets, parts.reconnect, newSession}) top->addWidget(control);
    parts.deck = new TerminalDeck(sessions);
    auto* column = new QVBoxLayout(this);
    column->setContentsMargins(0, 0, 0, 0);
    column->setSpacing(0);
    column->addLayout(top);
    column->addWidget(new NoticeBar(store));
    column->addWidget(parts.deck, 1);

    parts.subscription = sessions.changed.subscribe([this] { parts_->refresh(); });
    parts.refresh();
}

TerminalPage::~TerminalPage() = default;

QString TerminalPage::title() const {
    const auto session = parts_->sessions.current();
    return session ? QString::fromStdString(session->name()) : QStringLiteral("Терминал");
}

QAction* TerminalPage::action(PageCommand command) const {
    return parts_->actions.at(command);
}

QAction* TerminalPage::action(EditCommand command) const {
    return parts_->editActions.at(command);
}

void TerminalPage::editMenuOpens() const {
    const auto session = parts_->sessions.current();
    for (const auto& [command, action] : parts_->editActions)
        action->setEnabled(session && isVisible() && session->view().isEnabled(command));
}

/// For the keys a command is always possible: otherwise the terminal's program would get them.
void TerminalPage::editMenuCloses() const {
    parts_->refresh();
}

void TerminalPage::showEvent(QShowEvent*) {
    parts_->refresh();
}

void TerminalPage::hideEvent(QHideEvent*) {
    parts_->refresh();
}

void TerminalPage::changeEvent(QEvent* event) {
    if (event->type() == QEvent::EnabledChange) parts_->refresh();
    QWidget::changeEvent(event);
}

void TerminalPage::focusTerminal() {
    parts_->deck->focusTerminal();
}

void TerminalPage::paintEvent(QPaintEvent*) {
    QPainter(this).fillRect(rect(), pageStyle::strip);
}

} // namespace tidewell
