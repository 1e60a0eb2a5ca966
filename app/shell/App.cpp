#include "app/shell/App.h"

#include "app/shell/ActivityWatch.h"
#include "app/shell/ColorScheme.h"
#include "app/shell/CommandKeys.h"
#include "app/shell/DoubleClicks.h"
#include "app/shell/MainWindow.h"
#include "app/shell/MenuOpenings.h"
#include "app/shell/OrderlyQuit.h"
#include "app/shell/ScreenReader.h"
#include "app/shell/SingleInstance.h"
#include "app/shell/Translations.h"
#include "app/shell/WindowActivation.h"
#include "app/vault/InterfaceTest.h"
#include "platform/qt/KeyRepeat.h"
#include "platform/qt/MainQueue.h"

#include <QApplication>
#include <cstdio>
#include <cstdlib>
#include <sys/prctl.h>

namespace tidewell {

namespace {

/// Any program of the same person could read the open vault out of this one's memory.
void forbidReadingMemory() {
    prctl(PR_SET_DUMPABLE, 0);
}

/// Everything that lives as long as the program.
class App {
  public:
    explicit App(const Surroundings& surroundings)
        : settings_(surroundings.settingsFile),
          theme_(settings_),
          agent_(surroundings),
          store_(surroundings, settings_, {.mainQueue = mainQueue_, .http = http_, .agent = agent_}),
          sessions_(store_, agent_, mainQueue_),
          pings_(surroundings, store_, mainQueue_),
          updates_(surroundings, store_, agent_, mainQueue_),
          activity_(store_),
          keyTools_(surroundings.askpassProgram) {
        sessions_.onConnected = [this](const HostEntry& host, bool hasShell) {
            pings_.probeAfterLogin(host);
            // What runs in a shell's place would run once more. Behind a lock nobody can count, and the
            // number stays.
            if (hasShell && store_.phase() == VaultStore::Phase::unlocked) updates_.checkAfterLogin(host);
        };
        sessions_.onUpgrade = [this](const HostEntry& host) { updates_.expectUpgrade(host.id); };
        subscriptions_ = {
            scheme_.changed.subscribe([this] { theme_.setSystemIsDark(scheme_.isDark()); }),
            // The desktop's portal answers only programs that it can look into, or has known before.
            scheme_.answered.subscribe(forbidReadingMemory),
            theme_.changed.subscribe([this] { sessions_.applyAppearance(); })};
        theme_.apply();
    }

    VaultStore& store() { return store_; }

    Workspace::Tools tools() { return {store_, sessions_, ui_, pings_, updates_, keyTools_}; }

  private:
    platform::Settings settings_;
    AppTheme theme_;
    ColorScheme scheme_;
    const std::shared_ptr<platform::Queue> mainQueue_ = std::make_shared<platform::MainQueue>();
    platform::HttpClient http_;
    AgentManager agent_;
    VaultStore store_;
    TerminalSessions sessions_;
    PingMonitor pings_;
    UpdateChecker updates_;
    ActivityWatch activity_;
    UIState ui_;
    KeyTools keyTools_;
    std::vector<platform::Subscription> subscriptions_;
};

int show(const Surroundings& surroundings, SingleInstance* instance, const InterfaceTest* test) {
    App app(surroundings);
    const OrderlyQuit quit([&] { app.store().end(); });
    if (test) test->prepare(app.store());
    MainWindow window(app.tools());
    if (instance) instance->onFurtherStart([&](const LaunchToken& token) { bringToFront(window, token); });
    window.show();
    return QApplication::exec();
}

/// Where no window can be shown, Qt advises to install the program anew, and crashes.
void endWithoutDesktop(QtMsgType type, const QMessageLogContext& context, const QString& text) {
    if (type != QtFatalMsg) {
        std::fprintf(stderr, "%s\n", qPrintable(qFormatLogMessage(type, context, text)));
        return;
    }
    std::fputs("Tidewell не может открыть окно: нет связи с рабочим столом (Wayland или X11).\n", stderr);
    std::_Exit(1);
}

} // namespace

int runApp(int argc, char** argv) {
    const LaunchToken token = LaunchToken::ofThisProgram();
    qInstallMessageHandler(endWithoutDesktop);
    const QApplication application(argc, argv);
    qInstallMessageHandler(nullptr);
    QApplication::setApplicationName(QStringLiteral("tidewell"));
    QApplication::setApplicationDisplayName(QStringLiteral("Tidewell"));
    QApplication::setDesktopFileName(QStringLiteral("tidewell"));
    installTranslations();
    const platform::KeyRepeat keyRepeat;
    const CommandKeys commandKeys;
    const DoubleClicks doubleClicks;
    const MenuOpenings menuOpenings;
    const FieldEvents fieldEvents;
    if (const auto test = InterfaceTest::ifAsked()) return show(test->surroundings(), nullptr, test.get());

    const Surroundings surroundings = Surroundings::ofThePerson();
    auto instance = SingleInstance::take(surroundings, token);
    return instance ? show(surroundings, &*instance, nullptr) : instance.error();
}

} // namespace tidewell
