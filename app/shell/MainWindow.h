#pragma once

#include "app/shell/LockScreen.h"
#include "app/shell/SetupScreen.h"
#include "app/shell/WindowPlace.h"
#include "app/shell/Workspace.h"

#include <QFocusFrame>
#include <QMainWindow>

class QMenu;
class QStackedWidget;

namespace tidewell {

/// The program's one window: the way into the vault, and everything in it.
class MainWindow final : public QMainWindow {
  public:
    explicit MainWindow(const Workspace::Tools& tools);
    ~MainWindow() override;

  protected:
    void closeEvent(QCloseEvent* event) override;
    bool eventFilter(QObject* watched, QEvent* event) override;
    void childEvent(QChildEvent* event) override;
    bool focusNextPrevChild(bool next) override;

  private:
    void addMenus();
    /// When a command of the open vault works: with its page in reach, or also behind a panel.
    enum class Reach { page, always };
    QAction* addCommand(QMenu& menu, const QString& name, const QString& keys, std::function<void()> action,
                        Reach reach = Reach::page);
    void followCommands();
    void addFontCommands(QMenu& menu);

    void followStore();
    void switchTo(QWidget& screen);
    void followTitle();
    void lock();
    QCoro::Task<> askToReset();
    void reset();

    const Workspace::Tools tools_;
    const WindowPlace place_{*this, tools_.store.settings()};
    QStackedWidget* screens_;
    SetupScreen* setup_;
    LockScreen* lockScreen_;
    Workspace* workspace_;
    PanelLayer* questions_; ///< over whatever the window shows
    std::vector<std::pair<QAction*, Reach>> commands_;
    QAction* lockCommand_ = nullptr;
    QAction* syncCommand_ = nullptr;
    std::vector<QMenu*> menusOfTheVault_;
    QPointer<QFocusFrame> focusRing_; ///< belongs to the place where it shows
    std::optional<VaultStore::Phase> phase_;
    bool mayQuit_ = false;
    std::vector<platform::Subscription> subscriptions_;
};

} // namespace tidewell
