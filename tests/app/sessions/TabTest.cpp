#include "tests/app/sessions/TabTest.h"

#include "engine/reports/TerminalContentSnapshot.h"
#include "engine/terminal/Terminal.h"

#include <gmock/gmock.h>

namespace tidewell {

std::shared_ptr<TerminalSession> TabTest::open(const HostEntry& host, TerminalSession::Start start) {
    const TerminalSession::Helpers helpers{
        .mainQueue = mainQueue,
        .agent = agent,
        .settings = settings,
        .guard = guard,
        .completer = completer,
        .playSound = [this](const std::string& name) { sounds.push_back(name); },
    };
    auto session = std::make_shared<TerminalSession>(host, std::move(start), helpers);
    session->view().resize(800, 500);
    session->start();
    return session;
}

std::shared_ptr<TerminalSession> TabTest::openScript(const std::string& script, const HostEntry& host) {
    const SSHLaunch launch{.executable = "/bin/sh", .args = {"-c", script}, .env = {"PATH=/usr/bin:/bin"}};
    return open(host, {.launch = launch, .reconnectLaunch = launch});
}

std::string TabTest::textOf(const TerminalSession& session) {
    std::string text;
    const auto content = cobaltine::contentSnapshot(*session.view().terminal(), cobaltine::region::All{},
                                                    cobaltine::BufferKind::active);
    for (const auto& row : content.rows) text += (row.isWrapped ? "" : "\n") + row.text();
    return text;
}

void TabTest::waitForText(const TerminalSession& session, const std::string& text) {
    waitUntil([&] { return textOf(session).contains(text); });
    ASSERT_THAT(textOf(session), testing::HasSubstr(text));
}

void TabTest::waitFor(const TerminalSession& session, SessionState::Kind kind) {
    waitUntil([&] { return session.state().kind == kind; });
    ASSERT_EQ(session.state().kind, kind) << textOf(session);
}

std::string afterLogin(const std::string& script) {
    return "stty raw -echo; printf 'welcome\\r\\n'; " + script;
}

} // namespace tidewell
