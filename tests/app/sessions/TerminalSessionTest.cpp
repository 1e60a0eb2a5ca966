#include "app/sessions/TerminalSession.h"

#include "app/sessions/SSHTerminalView.h"
#include "tests/app/sessions/SshFixtures.h"
#include "tests/app/sessions/SshServer.h"
#include "tests/app/sessions/TabTest.h"

#include <QClipboard>
#include <QGuiApplication>
#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <pwd.h>

using namespace tidewell;
using testing::HasSubstr;
using Kind = SessionState::Kind;
using TerminalSessionTest = TabTest;

TEST_F(TerminalSessionTest, isConnectedOnceSshPassesOnTheKeys) {
    const auto session = openScript("echo banner; read answer; " + afterLogin("sleep 100"));
    waitForText(*session, "banner");
    EXPECT_EQ(session->state().kind, Kind::connecting);
    session->view().send("yes\r");
    waitFor(*session, Kind::connected);
}

TEST_F(TerminalSessionTest, keepsWhatIsTypedBeforeSshHasStarted) {
    const auto session = openScript("while read line; do echo \"got <$line>\"; done");
    session->view().send("one\r");
    waitForText(*session, "got <one>");
    session->view().send("\x04");
    waitFor(*session, Kind::closed);
    session->reconnect();
    session->view().send("two\r");
    waitForText(*session, "got <two>");
}

TEST_F(TerminalSessionTest, runsASnippetWithOneReturn) {
    const auto session = openScript("read line; read answer; echo \"$line, then <$answer>\"");
    session->insertSnippet("sudo id\n");
    session->view().send("secret\r");
    waitForText(*session, "sudo id, then <secret>");
}

/// No part of it answers what the shell or a command before it asks.
TEST_F(TerminalSessionTest, runsASnippetAsItStands) {
    const auto session = openScript("TERM=xterm PS1='ready> ' exec bash --norc --noprofile");
    waitForText(*session, "ready>");
    session->insertSnippet("if true; then\n\t\techo $((6 * 7))\nfi");
    waitForText(*session, "\n42\nready>");
    session->insertSnippet(R"(sudo() { read -p $'pass\x77ord: '; })");
    waitForText(*session, "}\nready>");
    session->insertSnippet("sudo apt update\nsudo apt upgrade; echo $((6 * 8))");
    waitForText(*session, "password: ");
    session->view().send("secret\r");
    waitForText(*session, "password: secret\npassword: ");
    session->view().send("secret\r");
    waitForText(*session, "\n48");
}

TEST_F(TerminalSessionTest, readsTheClipboardOnlyWhereTheUserIs) {
    QGuiApplication::clipboard()->setText("hi");
    QWidget window, other;
    const auto session = openScript(afterLogin("exec cat -v"));
    waitFor(*session, Kind::connected);
    SSHTerminalView& view = session->view();
    view.setParent(&window);
    const auto goTo = [](QWidget& place) {
        place.show();
        place.activateWindow();
        waitUntil([&] { return place.isActiveWindow(); });
    };
    const auto read = [&](const char* expected) {
        view.feed("\033[2J\033[H\033]52;c;?\a");
        waitForText(*session, std::string("^[]52;c;") + expected + "^[");
    };
    view.show();
    goTo(window);
    view.feed("\033]52;c;?\a");
    waitUntil([&] { return session->asksForClipboard(); });
    session->answerClipboard(true);
    waitForText(*session, "aGk=");
    goTo(other);
    read("");
    goTo(window);
    read("aGk=");
    view.hide();
    read("");
}

TEST_F(TerminalSessionTest, tellsOfALoginThatLastsUnlessTheTabIsForACommand) {
    const SSHLaunch launch{
        .executable = "/bin/sh", .args = {"-c", afterLogin("sleep 100")}, .env = {"PATH=/usr/bin:/bin"}};
    std::string told;
    const auto forCommand = open({}, {.launch = launch, .reconnectLaunch = launch, .command = "sleep 100"});
    forCommand->onConnected = [&](bool) { told += "command "; };
    waitFor(*forCommand, Kind::connected);
    EXPECT_TRUE(forCommand->isBusy());
    forCommand->view().terminate();
    waitFor(*forCommand, Kind::closed);
    EXPECT_FALSE(forCommand->isBusy());
    forCommand->reconnect();
    waitFor(*forCommand, Kind::connected);
    EXPECT_FALSE(forCommand->isBusy()) << "a shell has its place";
    const auto session = open({}, {.launch = launch, .reconnectLaunch = launch});
    session->onConnected = [&](bool) { told += "shell "; };
    waitUntil([&] { return !told.empty(); });
    EXPECT_EQ(told, "shell ");
}

/// What runs in its place would run again for whoever logs in once more.
TEST_F(TerminalSessionTest, knowsAShellFromWhatAServerRunsInItsPlace) {
    const std::pair<const char*, bool> cases[] = {
        {"Deploying... ", false},
        {"###### 100%%", false},
        {"~ > src > ", true},
        {"\\033[?2004h~ ❯ ", true},
    };
    std::vector<std::shared_ptr<TerminalSession>> sessions;
    std::vector<std::string> told(std::size(cases));
    for (std::size_t i = 0; i < told.size(); ++i) {
        sessions.push_back(openScript(afterLogin("printf '" + std::string(cases[i].first) + "'; cat")));
        sessions.back()->onConnected = [&told, i](bool hasShell) {
            told[i] += hasShell ? "shell " : "program ";
        };
    }
    waitUntil([&] { return std::ranges::count(told, "") == 0; });
    for (std::size_t i = 0; i < told.size(); ++i)
        EXPECT_EQ(told[i], cases[i].second ? "shell " : "program ") << cases[i].first;

    sessions.front()->view().send("\r"); // somebody is impatient
    EXPECT_EQ(told.front(), "program ");
    sessions.front()->view().send("uptime\r");
    EXPECT_EQ(told.front(), "program shell ");
}

TEST_F(TerminalSessionTest, tellsOfLinesThatMayUpgradePackages) {
    const auto session = openScript("TERM=xterm PS1='ready> ' exec bash --norc --noprofile");
    int told = 0;
    session->onUpgrade = [&] { ++told; };
    waitForText(*session, "ready>");
    session->view().send("echo $((6 * 7))\r");
    waitForText(*session, "\n42\nready>");
    EXPECT_EQ(told, 0);
    session->view().send("echo $((6 * 8)) apt full-upgrade -y\r");
    waitForText(*session, "\n48 apt full-upgrade -y\nready>");
    EXPECT_EQ(told, 1);
    session->view().send("\x1b[A"); // recalls it
    waitForText(*session, "-y\nready> echo $((6 * 8)) apt full-upgrade -y");
    session->view().send("\r");
    EXPECT_EQ(told, 2);
    session->view().send("apt upg");
    waitForText(*session, "ready> apt upg");
    session->view().send("\t\r"); // the rest is still to come
    EXPECT_EQ(told, 3);
}

TEST_F(TerminalSessionTest, isBusyUntilAShellWaitsForACommand) {
    const std::string marks = "\\033[?2004h", noMarks = "\\033[?2004l", fullScreen = "\\033[?1049h\\033[H";
    const std::string status = "\\033[99H[0] 0:bash\\033[999G:\\033[H";
    const std::string mode = "\\0337\\033[99H-- INSERT --\\0338";
    const struct {
        std::string prompt, shownThen;
        bool isBusy;
    } cases[] = {
        {marks + "~ ❯ ", marks + "~ ❯ ", false},
        {marks + "~ ❯ ", noMarks + "Reading... 45%%", true},
        {marks + "~ ❯ ", noMarks + "/ # ", false}, // a plain shell inside
        {"~ $ ", "working", true},                 // an older shell
        {"~ $ ", "~ $ ", false},
        {"~ ❯ ", "~ ✗ ", false}, // nothing tells
        {marks + "~ ❯ ", fullScreen + "text", true},
        {marks + "~ ❯ ", fullScreen + "typed " + mode, true},
        {marks + "~ ❯ ", fullScreen + status + "~ ❯ ", false}, // in tmux
        {marks + "~ ❯ ", fullScreen + status + noMarks + "working ", true},
    };
    for (const auto& [prompt, shownThen, isBusy] : cases) {
        const auto session =
            openScript(afterLogin("printf '" + prompt + "'; head -c1; head -c1 >/dev/null; printf '\\r\\n" +
                                  shownThen + "\\033]2;done\\a'; cat"));
        waitFor(*session, Kind::connected);
        waitForText(*session, "~ ");
        EXPECT_FALSE(session->isBusy()) << prompt;
        session->view().send("x");
        waitUntil([&] { return session->view().screen().beforeCursor().ends_with(" x"); });
        session->view().send("\r");
        waitUntil([&] { return session->title() == "done"; });
        EXPECT_EQ(session->isBusy(), isBusy) << prompt << shownThen;
    }
}

TEST_F(TerminalSessionTest, canBeStartedAgainAfterAnyEnd) {
    const auto session = openScript("echo run; exit 7");
    waitForText(*session, "(код 7). Enter");
    EXPECT_EQ(session->state(), (SessionState{Kind::closed, 7}));
    session->reconnect();
    EXPECT_EQ(session->state().kind, Kind::connecting);
    waitForText(*session, "вкладку.\n\nrun\n");
    waitFor(*session, Kind::closed);
}

TEST_F(TerminalSessionTest, goesOnBelowAllTextWhenTheCursorWasLeftAboveIt) {
    const auto session = openScript(R"(printf 'prompt\nits\nproposals\033[2A'; exit 1)");
    waitForText(*session, "(код 1). Enter");
    EXPECT_THAT(textOf(*session), HasSubstr("prompt\nits\nproposals\nСоединение закрыто"));
}

TEST_F(TerminalSessionTest, saysWhatIsMissingBeforeSshDoes) {
    const SSHLaunch launch{.executable = "/bin/sh",
                           .args = {"-c", "echo Load key: error"},
                           .env = {},
                           .notice = "no passphrase\r\n"};
    const auto session = open({}, {.launch = launch, .reconnectLaunch = launch});
    waitForText(*session, "no passphrase\nLoad key: error\n");
}

TEST_F(TerminalSessionTest, endsWhenSshCannotBeStarted) {
    const auto session = openScript("sleep 100");
    SSHTerminalView& view = session->view();
    view.processDelegate()->processFailedToStart(view, {cobaltine::LocalProcessError::Kind::forkFailed});
    EXPECT_EQ(session->state(), (SessionState{Kind::closed, std::nullopt}));
    EXPECT_TRUE(view.isClosed());
}

TEST_F(TerminalSessionTest, typesTheSudoPasswordOnceForWhoCalledSudo) {
    // A shell that runs nothing, and a sudo that refuses everybody.
    const auto session = openScript(afterLogin(R"(exec perl -e '
        $| = 1; $/ = "\r"; $question = "[sudo] password for me: ";
        while (1) {
            print "\r\n\$ "; chomp($line = <STDIN>);
            print "$line\r\n$question"; chomp($answer = <STDIN>);
            print "\r\n$line got <$answer>\r\nSorry, try again.\r\n$question"; chomp($answer = <STDIN>);
            print "\r\n$line then got <$answer>\r\n";
        }')"),
                                    {.password = "~stored"});
    waitForText(*session, "$ ");
    session->view().send("script\r");
    waitForText(*session, "password for me:");
    session->view().send("mine\r");
    waitForText(*session, "script got <mine>");
    session->view().send("mine\r");
    waitForText(*session, "script then got <mine>\n\n$");

    session->view().send("sudo ls\r");
    waitForText(*session, "sudo ls got <~stored>\nSorry, try again.\n[sudo]");
    session->view().send("mine\r");
    waitForText(*session, "sudo ls then got <mine>\n\n$");
    session->view().send("sudo id\r");
    waitForText(*session, "sudo id\n[sudo]");
    session->view().send("mine\r");
    waitForText(*session, "sudo id got <mine>");
}

/// No more output comes while the newer sudo waits.
TEST_F(TerminalSessionTest, typesTheSudoPasswordAMomentAfterTheQuestion) {
    const auto session = openScript(afterLogin(R"(exec perl -e '
        $| = 1; $/ = "\r"; print "\$ "; chomp($line = <STDIN>);
        print "$line\r\n[sudo: authenticate] Password: "; chomp($answer = <STDIN>);
        print "\r\n$line got <$answer>\r\n"')"),
                                    {.password = "stored"});
    waitForText(*session, "$ ");
    session->view().send("sudo ls\r");
    waitForText(*session, "sudo ls got <stored>");
}

/// A real shell on a terminal of its own, as a server has it.
TEST_F(TerminalSessionTest, typesTheSudoPasswordHoweverTheShellCameToTheLine) {
    if (access("/usr/bin/script", X_OK) != 0) GTEST_SKIP() << "no script";
    const std::string start = surroundings->applicationFolder / "start";
    ASSERT_TRUE(platform::replaceFile(start, R"(
        PS1='➜  ~ '
        asked() { read -rsp '[sudo] password for me: ' answer; echo; echo "$1 got <$answer>"; }
        sudo() { asked "sudo $1"; }
        docker() { asked "docker $1"; }
    )"));
    const auto session = openScript(
        afterLogin(
            "exec script -qc 'stty sane; export TERM=xterm LC_ALL=C.UTF-8; exec bash --noprofile --rcfile " +
            start + " -i' /dev/null"),
        {.password = "stored"});
    const auto press = [&](std::initializer_list<const char*> keys, const std::string& shown) {
        for (const char* key : keys) session->view().send(key);
        waitForText(*session, shown);
    };
    waitForText(*session, "➜  ~");
    press({"sudo one", "\r"}, "sudo one got <stored>\n➜  ~");
    press({"\x1b[A"}, "stored>\n➜  ~ sudo one");
    press({"\x7f\x7f\x7f", "two"}, "➜  ~ sudo two");
    press({"\r"}, "sudo two got <stored>\n➜  ~");
    press({"\x12", "one"}, "(reverse-i-search)`one': sudo one");
    press({"\r"}, "two got <stored>\n➜  ~ sudo one\n[sudo] password for me: \nsudo one got <stored>\n➜  ~");

    press({"docker exec -it", "\r"}, "docker exec -it\n[sudo] password for me:");
    press({"mine", "\r"}, "docker exec got <mine>\n➜  ~");
    press({"sudo three", "\r"}, "sudo three\n[sudo] password for me:");
    press({"mine", "\r"}, "sudo three got <mine>");
}

/// The login itself starts tmux, which outlives the connection and shows what it showed before.
TEST_F(TerminalSessionTest, typesNoSudoPasswordWhereATmuxStillShowsAnotherServer) {
    if (access("/usr/bin/script", X_OK) != 0) GTEST_SKIP() << "no script";
    const std::string place = surroundings->applicationFolder / "place", start = place + ".start";
    ASSERT_TRUE(platform::replaceFile(start, R"(
        PS1="me@$WHERE:~$ "
        sudo() { read -rsp '[sudo] password for me: ' answer; echo; echo "$WHERE got <$answer>"; }
    )"));
    const std::string shell =
        "exec script -qc 'stty sane; exec bash --noprofile --rcfile " + start + " -i' /dev/null";
    const SSHLaunch launch{
        .executable = "/bin/sh",
        .args = {"-c",
                 "WHERE=$(cat " + place +
                     ") || exit; export WHERE TERM=xterm; (printf \"me@jump's password: \"; read answer); "
                     "printf '(me@jump) Verification code: '; read answer; "
                     "stty -echo; printf 'Code for me@mail: '; read answer; stty echo; " +
                     afterLogin("printf '\\033[?1049h\\033[H\\033[J'; " + shell)},
        .env = {"PATH=/usr/bin:/bin"}};
    TerminalSession::Login login{.host = {.hostname = "web", .password = "stored"},
                                 .start = {.launch = launch, .reconnectLaunch = launch}};
    const auto session = open(login.host, login.start);
    session->latestLogin = [&] { return login; };
    const auto run = [&](const std::string& where, const std::string& line, const std::string& shown) {
        waitFor(*session, Kind::closed); // no server was there
        ASSERT_TRUE(platform::replaceFile(place, where));
        session->reconnect();
        waitUntil([&] { return session->view().screen().question() == "me@jump's password:"; });
        session->view().send("hop\r");
        for (const char* code : {"(me@jump) Verification code:", "Code for me@mail:"}) {
            waitUntil([&] { return session->view().screen().question() == code; });
            session->view().send("123456");
            if (*code == '(') waitForText(*session, "123456");
            session->view().send("\r");
        }
        waitForText(*session, "me@" + where + ":~$");
        session->view().send(line);
        waitForText(*session, "$ " + line);
        session->view().send("\r");
        waitForText(*session, shown);
    };
    const auto loseConnection = [&] {
        std::filesystem::remove(place);
        session->view().terminate();
        waitFor(*session, Kind::closed);
        session->reconnect();
    };
    run("web", "work", "not found");
    loseConnection();
    run("db", "sudo id", "password for me:");
    session->view().send("mine\r");
    waitForText(*session, "db got <mine>");
    loseConnection();
    run("web", "sudo id", "web got <stored>");
    loseConnection();
    login.host.hostname = "db";
    run("db", "sudo id", "db got <stored>");
}

TEST_F(TerminalSessionTest, soundsWhenAReturnIsHeldBackAndWhenALongCommandIsOver) {
    settings.set("longCommandSeconds", 0.0);
    const auto session = openScript("PS1='$ ' exec bash --norc -i");
    const auto type = [&](const std::string& line) {
        session->view().send(line);
        waitForText(*session, "$ " + line);
        session->view().send("\r");
    };
    waitForText(*session, "$ ");
    type("true");
    waitUntil([&] { return !sounds.empty(); });
    type("reboot # not really");
    EXPECT_EQ(session->hints().confirmPending, "reboot # not really");
    EXPECT_THAT(sounds, testing::ElementsAre("complete", "dialog-warning"));
}

/// Real logins, as a tab does them.
struct TabLoginTest : TerminalSessionTest {
    std::unique_ptr<SshServer> server;
    VaultData vault;

    void SetUp() override {
        if (const auto missing = SshServer::missingPiece()) GTEST_SKIP() << *missing;
        auto pair = protectedKey("it's a secret");
        vault.keys = {{.privateKey = std::move(pair.privateKey),
                       .passphrase = "it's a secret",
                       .publicKey = std::move(pair.publicKey)}};
        server = std::make_unique<SshServer>(vault.keys[0].publicKey);
    }

    std::shared_ptr<TerminalSession> connect(const HostEntry& host, std::vector<std::string> options = {}) {
        SSHLaunch launch = sshLaunch(host, vault, agent);
        launch.args.insert(launch.args.begin(), options.begin(), options.end());
        const auto own = server->clientArguments();
        launch.args.insert(launch.args.begin(), own.begin(), own.end());
        return open(host, {.launch = launch, .reconnectLaunch = launch});
    }
};

TEST_F(TabLoginTest, waitsForALockedKeyThatTheAgentStillTakesIn) {
    agent.sync(vault.keys);
    const auto session = connect({.hostname = "127.0.0.1",
                                  .port = server->port(),
                                  .username = getpwuid(getuid())->pw_name,
                                  .keyId = vault.keys[0].id});
    waitFor(*session, Kind::connected);
    session->view().send("exit 3\r");
    waitFor(*session, Kind::closed);
    EXPECT_EQ(session->state().exitCode, 3);
}

TEST_F(TabLoginTest, givesThePasswordToTheTargetAndNotToItsJumpHost) {
    const char* user = std::getenv("TIDEWELL_TEST_USER");
    const char* password = std::getenv("TIDEWELL_TEST_PASSWORD");
    if (!user || !password) GTEST_SKIP() << "there is no user whose password the test knows";
    const std::string heard = surroundings->applicationFolder / "heard";
    const std::string jump =
        "ProxyCommand=bash -c 'exec 4<>/dev/tty; stty -echo <&4; printf \"jump password: \" >&4; "
        "read -r answer <&4; stty echo <&4; printf \"%%s\" \"$answer\" >" +
        heard + "; exec 3<>/dev/tcp/127.0.0.1/" + std::to_string(server->port()) +
        "; cat <&3 & exec cat >&3'";
    const auto session = connect({.hostname = "127.0.0.1",
                                  .port = server->port(),
                                  .username = user,
                                  .auth = AuthMethod::password,
                                  .password = password},
                                 {"-o", jump});
    waitForText(*session, "jump password:");
    session->view().send("another\r");
    waitFor(*session, Kind::connected);
    EXPECT_EQ(platform::readFile(heard).value_or(""), "another");
}
