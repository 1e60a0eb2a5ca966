#pragma once

#include "app/sessions/TerminalPage.h"
#include "app/shell/PanelLayer.h"
#include "app/shell/Services.h"
#include "app/shell/Sidebar.h"

#include <QPointer>
#include <map>

class QStackedWidget;

namespace tidewell {

class KeysPage;
class ServersPage;
class SnippetsPage;

/// All that belongs to an open vault: the sidebar, the page beside it, and the panels over both.
class Workspace final : public QWidget {
  public:
    /// Everything but the panels, which live here.
    struct Tools {
        VaultStore& store;
        TerminalSessions& sessions;
        UIState& ui;
        PingMonitor& pings;
        UpdateChecker& updates;
        KeyTools keyTools;
    };
    explicit Workspace(const Tools& tools);

    ServersPage& servers() { return *servers_; }
    KeysPage& keys() { return *keys_; }
    SnippetsPage& snippets() { return *snippets_; }
    TerminalPage& terminal() { return *terminal_; }
    Sidebar& sidebar() { return *sidebar_; }
    /// While one of them is open, the page takes no commands.
    PanelLayer& panels() { return *panels_; }

    void showSettings();
    /// Gives the keyboard back to whatever had it.
    void restoreFocus();
    /// Gives the keyboard to the content of the page.
    void focusPage();
    void keepFocus();

  private:
    bool isCovered() const { return !panels_->isEmpty(); }
    void followState();
    void openQuickConnect();
    void followSessions();
    void showPage();

    QWidget* desk_;
    PanelLayer* panels_;
    const Services services_;
    Sidebar* sidebar_;
    ServersPage* servers_;
    KeysPage* keys_;
    SnippetsPage* snippets_;
    TerminalPage* terminal_;
    QWidget* noSessions_;
    QStackedWidget* pages_;
    UIState::Page page_ = UIState::Page::servers;
    bool hadSessions_ = false;
    QPointer<Sheet> quickConnect_;
    bool editsSnippet_ = false;
    QPointer<QWidget> focus_;
    std::map<UIState::Page, QPointer<QWidget>> focusOfPage_;
    std::vector<platform::Subscription> subscriptions_;
};

} // namespace tidewell
