/*
 * Builds the parts of the application that a terminal page needs, without the main window around
 * it. The vault is prepared and unlocked first, because the hosts are looked up in it; then the
 * page is shown and a session opened for each label. Later objects are built from earlier ones, so
 * the order of the declarations is also the order in which they must come to life.
 */
#include "app/sessions/TerminalPage.h"
#include "app/shell/AppTheme.h"
#include "app/shell/CommandKeys.h"
#include "app/vault/InterfaceTest.h"
#include "platform/qt/MainQueue.h"

#include <QApplication>
#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <string>

using namespace tidewell;

namespace {

int fail(const std::string& why) {
    std::fprintf(stderr, "test-tabs: %s\n", why.c_str());
    return 1;
}

VaultStore::Outcome openVault(const InterfaceTest& test, VaultStore& store) {
    // waitFor() runs an event loop until the task is done, so the application object must exist by
    // now.
    if (const auto made = QCoro::waitFor(test.prepare(store)); !made) return made;
    // Preparing may already leave the vault unlocked, and then no password is read.
    if (store.phase() == VaultStore::Phase::unlocked) return {};
    const char* password = std::getenv("TIDEWELL_UI_TEST_PASSWORD");
    return QCoro::waitFor(store.unlock(platform::SecretText(password ? password : "")));
}

} // namespace

int main(int argc, char** argv) {
    const auto test = InterfaceTest::ifAsked();
    if (!test || argc < 2) {
        std::fputs(
            "test-tabs HOST...   opens a tab for each host, named by its label, in a window with the\n"
            "                    terminal page alone. The vault's folder and its master password come\n"
            "                    from TIDEWELL_UI_TEST_DIR and TIDEWELL_UI_TEST_PASSWORD.\n",
            stderr);
        return 2;
    }
    // Qt takes the options it knows out of argc and argv, so the loop below sees what remains.
    QApplication application(argc, argv);
    const CommandKeys commandKeys;
    const auto mainQueue = std::make_shared<platform::MainQueue>();
    platform::HttpClient http;
    platform::Settings settings(test->surroundings().settingsFile);
    AppTheme theme(settings);
    theme.apply();
    AgentManager agent(test->surroundings());
    VaultStore store(test->surroundings(), settings, {.mainQueue = mainQueue, .http = http, .agent = agent});
    if (const auto opened = openVault(*test, store); !opened) return fail(opened.error().description());

    UIState ui;
    TerminalSessions sessions(store, agent, mainQueue);
    TerminalPage page(store, sessions, ui);
    // Subscribed before the first tab opens, so that its changes reach the window's title.
    const auto titles = sessions.changed.subscribe([&] { page.setWindowTitle(page.title()); });
    page.resize(1048, 772);
    page.show();
    page.activateWindow(); // nobody else does it where there is no window manager
    for (int i = 1; i < argc; ++i) {
        const auto hosts = store.visibleHosts();
        // The label must match exactly, and the first host that has it is taken. An unknown label
        // ends the program with 1, even when tabs for earlier labels are open.
        const auto host = std::ranges::find(hosts, std::string(argv[i]), &HostEntry::label);
        if (host == hosts.end()) return fail(std::string("no host has the label ") + argv[i]);
        sessions.open(*host);
    }
    return QApplication::exec();
}
