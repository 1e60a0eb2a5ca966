#include "app/shell/Workspace.h"

#include "app/shell/EmptyPage.h"
#include "app/shell/KeysPage.h"
#include "app/shell/PageHeader.h"
#include "app/shell/Question.h"
#include "app/shell/QuickConnect.h"
#include "app/shell/ScreenReader.h"
#include "app/shell/ServersPage.h"
#include "app/shell/SettingsPanel.h"
#include "app/shell/SnippetEditor.h"
#include "app/shell/SnippetsPage.h"

#include <QHBoxLayout>
#include <QStackedWidget>

namespace tidewell {

namespace {

QWidget* makeNoSessions(UIState& ui) {
    auto* page = new Page;
    auto* column = new QVBoxLayout(page);
    column->setContentsMargins(0, 0, 0, 0);
    column->setSpacing(0);
    column->addWidget(new PageHeader(QObject::tr("Терминал"), ui));
    auto* empty = new EmptyPage(Icon::terminal, QObject::tr("Открытых сеансов нет"),
                                QObject::tr("Каждый сервер получает свою вкладку"));
    auto& start = empty->addButton(Button::Kind::main, QObject::tr("Новый сеанс"), Icon::plus);
    QObject::connect(&start, &Button::clicked, page, [&ui] { ui.setQuickConnect(true); });
    column->addWidget(empty, 1);
    page->setBeginning(&start);
    return page;
}

} // namespace

Workspace::Workspace(const Tools& tools)
    : desk_(new QWidget(this)),
      panels_(new PanelLayer(*desk_, this)),
      services_{tools.store, tools.sessions, tools.ui, tools.pings, tools.updates, tools.keyTools, *panels_},
      sidebar_(new Sidebar(services_)),
      servers_(new ServersPage(services_)),
      keys_(new KeysPage(services_)),
      snippets_(new SnippetsPage(services_)),
      terminal_(new TerminalPage(tools.store, tools.sessions, tools.ui)),
      noSessions_(makeNoSessions(tools.ui)),
      pages_(new QStackedWidget) {
    setRole(*pages_, QAccessible::Client);
    for (QWidget* page : std::initializer_list<QWidget*>{servers_, keys_, snippets_, terminal_, noSessions_})
        pages_->addWidget(page);
    auto* row = new QHBoxLayout(desk_);
    row->setContentsMargins(0, 0, 0, 0);
    row->setSpacing(0);
    row->addWidget(sidebar_);
    row->addWidget(pages_, 1);
    auto* whole = new QHBoxLayout(this);
    whole->setContentsMargins(0, 0, 0, 0);
    whole->addWidget(desk_);

    sidebar_->settingsWanted = [this] { showSettings(); };
    tools.sessions.askToClose = [this](const TerminalSession& session) {
        panels_->open(std::make_unique<Question>(
            tr("Закрыть вкладку «%1»?").arg(QString::fromStdString(session.name())),
            tr("В ней ещё работает программа. Она может прерваться."), tr("Закрыть"),
            [this, id = session.id()] { services_.sessions.close(id); }, Question::Keyboard::onVerb));
    };
    subscriptions_ = {tools.ui.changed.subscribe([this] { followState(); }),
                      tools.sessions.changed.subscribe([this] { followSessions(); })};
    showPage();
}

void Workspace::showSettings() {
    if (!isCovered()) panels_->open(std::make_unique<SettingsPanel>(services_));
}

void Workspace::followState() {
    UIState& ui = services_.ui;
    if (ui.page() != page_) showPage();

    if (ui.quickConnect() && !quickConnect_) openQuickConnect();
    if (!ui.quickConnect() && quickConnect_) quickConnect_->close();
    if (ui.editingSnippet() && !editsSnippet_) {
        editsSnippet_ = true;
        const platform::Uuid id = ui.editingSnippet()->id;
        panels_->open(std::make_unique<SnippetEditor>(services_.store, *ui.editingSnippet()), [this, id] {
            editsSnippet_ = false;
            services_.ui.setEditingSnippet(std::nullopt);
            if (page_ == UIState::Page::snippets) snippets_->focusRow(id);
        });
    }
}

void Workspace::openQuickConnect() {
    const auto connect = [this](const HostEntry& host) {
        services_.store.noteActivity();
        services_.sessions.open(host);
        services_.ui.setPage(UIState::Page::terminal);
    };
    auto sheet = std::make_unique<QuickConnect>(services_.store.visibleHosts(), connect);
    quickConnect_ = sheet.get();
    panels_->open(std::move(sheet), [this] {
        quickConnect_.clear();
        services_.ui.setQuickConnect(false);
    });
}

/// Closing the last tab leads back to the servers.
void Workspace::followSessions() {
    const bool hasSessions = !services_.sessions.sessions().empty();
    if (hasSessions == hadSessions_) return;
    hadSessions_ = hasSessions;
    if (page_ == UIState::Page::terminal && !hasSessions) services_.ui.setPage(UIState::Page::servers);
    showPage();
}

void Workspace::showPage() {
    QWidget* const focus = window()->focusWidget();
    if (focus && pages_->currentWidget()->isAncestorOf(focus)) {
        focusOfPage_[page_] = focus;
        focus->clearFocus(); // or it would wander through the sidebar, which scrolls and is read
    }
    page_ = services_.ui.page();
    using enum UIState::Page;
    switch (page_) {
    case servers: pages_->setCurrentWidget(servers_); break;
    case keys: pages_->setCurrentWidget(keys_); break;
    case snippets: pages_->setCurrentWidget(snippets_); break;
    case terminal:
        pages_->setCurrentWidget(hadSessions_ ? static_cast<QWidget*>(terminal_) : noSessions_);
        break;
    }
    if (isCovered()) return;
    if (pages_->currentWidget() == terminal_) return focusPage();
    if (const auto& before = focusOfPage_[page_]; before && before->isVisible()) return before->setFocus();
    focusPage();
}

void Workspace::focusPage() {
    if (isCovered()) return;
    if (pages_->currentWidget() == terminal_) return terminal_->focusTerminal();
    pages_->currentWidget()->setFocus();
}

void Workspace::keepFocus() {
    focus_ = window()->focusWidget();
}

void Workspace::restoreFocus() {
    if (focus_ && focus_->isVisible()) return focus_->setFocus(Qt::OtherFocusReason);
    focusPage();
}

} // namespace tidewell
