#include "app/sessions/PasswordPrompts.h"

#include "platform/Descriptor.h"

#include <csignal>
#include <fcntl.h>
#include <gtest/gtest.h>
#include <pty.h>
#include <sys/wait.h>
#include <unistd.h>

using namespace tidewell;
using namespace std::chrono_literals;

namespace {

constexpr SshTerminalUse asking{.isAsking = true, .echoes = false};
constexpr SshTerminalUse jumpHostAsks{.isAsking = false, .echoes = false};
constexpr SshTerminalUse askingYesOrNo{.isAsking = true, .echoes = true};
constexpr SshTerminalUse loggedIn{.echoes = false, .isRaw = true};

constexpr std::string_view sudoQuestion = "[sudo] password for me: ";
constexpr std::string_view newSudoQuestion = "[sudo: authenticate] Password: ";

SessionScreen showing(std::string_view line, std::vector<std::string> above = {}) {
    above.resize(3);
    return {.line = std::string(line), .cursor = line.size(), .above = std::move(above)};
}

struct LoginCase {
    std::string_view line;
    SshTerminalUse ssh = asking;
    bool isAnswered = true;
    AuthMethod auth = AuthMethod::password;
    std::chrono::seconds after = 3s;
};

const LoginCase logins[] = {
    {"me@host's password: "},
    {"(me@host) Password: "},
    {"Пароль:"},
    {"Enter passphrase for the password: ", asking, false},
    {"me@jump's password: ", jumpHostAsks, false},
    {"Is this your password: ", askingYesOrNo, false},
    {"password: ", loggedIn, false},
    {"me@new.example.org's password: "},
    {"Password for me@new: "},
    {"(me@new) Password for me: "},
    {"(current) UNIX password: "},
    {"Verification code: ", asking, false},
    {"One-time password: ", asking, false},
    {"(me@host) One-time password (OATH) for `me': ", asking, false},
    {"OTP password: ", asking, false},
    {"New password: ", asking, false},
    {"(me@host) Retype new password: ", asking, false},
    {"Enter me@host's new password: ", asking, false},
    {"Введите одноразовый пароль: ", asking, false},
    {"Повторите пароль: ", asking, false},
    {"me@host's password: ", asking, false, AuthMethod::key},
    {"me@host's password: ", asking, true, AuthMethod::password, 119s},
    {"me@host's password: ", asking, false, AuthMethod::password, 120s},
};

/// A tab that is logged in, and the answers that it gives.
struct SudoTest : testing::Test {
    PasswordPrompts prompts{{.username = "me", .password = "secret"}};
    RecalledLine recalledLine;
    std::string latestPrompt = "$ ";

    SudoTest() { prompts.start({}, {}); }

    bool answers(const SessionScreen& screen, SshTerminalUse ssh = loggedIn) {
        const auto answer = prompts.answer(screen, ssh, {});
        EXPECT_EQ(answer.value_or("secret\r"), "secret\r");
        return answer.has_value();
    }
    bool answers() { return answers(showing(sudoQuestion, {"", "", latestPrompt + "sudo ls"})); }
    void sends(const SessionScreen& screen, SentInput input) {
        if (input.beginsLine) recalledLine.begins(screen);
        input.recalled = recalledLine;
        prompts.typed(screen, input);
    }
    void typed(const std::string& line, const std::string& prompt = "$ ") {
        latestPrompt = prompt;
        sends(showing(prompt), {.beginsLine = true});
        sends(showing(prompt + line), {.endsLine = true, .lines = {line}});
    }
    /// The shell shows the line that the user got with a key, and the user presses Return.
    void recalled(const SessionScreen& shown, const std::string& prompt) {
        latestPrompt = prompt;
        sends(showing(prompt), {.beginsLine = true});
        sends(shown, {.endsLine = true, .lines = {std::nullopt}});
    }
};

} // namespace

TEST(PasswordPrompts, giveTheLoginPasswordToTheTabsOwnSsh) {
    for (const LoginCase& example : logins) {
        SCOPED_TRACE(example.line);
        for (const char* typedBefore : {"", "s.log"}) {
            PasswordPrompts prompts({.auth = example.auth, .password = "secret"});
            prompts.start({}, {});
            SessionScreen screen = showing(example.line);
            screen.line += typedBefore; // its end, which the question left standing
            const auto answer = prompts.answer(screen, example.ssh, platform::Instant(example.after));
            EXPECT_EQ(answer, example.isAnswered ? std::optional<std::string>("\x15secret\r") : std::nullopt);
        }
    }
}

TEST(PasswordPrompts, tryALoginPasswordOnceForEachStart) {
    PasswordPrompts prompts({.auth = AuthMethod::password, .password = "secret"});
    for (int start = 0; start < 2; ++start) {
        prompts.start({}, {});
        EXPECT_TRUE(prompts.answer(showing("password: "), asking, {}));
        EXPECT_FALSE(prompts.answer(showing("password: "), asking, {}));
    }
    PasswordPrompts none({.auth = AuthMethod::password});
    EXPECT_FALSE(none.answer(showing("password: "), asking, {}));
}

TEST_F(SudoTest, isAnsweredOnceForEachLineThatCallsIt) {
    EXPECT_FALSE(answers()) << "nobody called sudo";
    typed("sudo ls");
    EXPECT_FALSE(answers(showing(sudoQuestion), asking)) << "before the login";
    EXPECT_FALSE(answers(showing("x [sudo] password for me: ")));
    EXPECT_FALSE(answers(showing("[sudo] password for me: abc")));
    EXPECT_TRUE(answers());
    EXPECT_FALSE(answers()) << "a script that goes on asking";
    typed("sudo ls");
    EXPECT_TRUE(answers(showing("[sudo] пароль для me: ", {"", "", "$ sudo ls"})));
}

/// It may still show what is typed when it asks.
TEST_F(SudoTest, ofNewerSystemsIsAnsweredAMomentLater) {
    const auto answersAt = [&](platform::Instant time, std::string_view line = newSudoQuestion,
                               SshTerminalUse ssh = loggedIn) {
        return prompts.answer(showing(line, {"", "", "$ sudo ls"}), ssh, time).has_value();
    };
    typed("sudo ls");
    EXPECT_FALSE(answersAt({}));
    const auto time = prompts.waitsUntil();
    ASSERT_TRUE(time);
    EXPECT_FALSE(answersAt(*time - 1ms));
    EXPECT_EQ(prompts.waitsUntil(), time) << "other output puts nothing off";
    EXPECT_FALSE(answersAt(*time, "$ "));
    EXPECT_FALSE(answersAt(*time)) << "that is another question";
    ASSERT_GT(prompts.waitsUntil(), time);
    EXPECT_TRUE(answersAt(*prompts.waitsUntil()));
    EXPECT_FALSE(prompts.waitsUntil());

    typed("sudo ls");
    EXPECT_FALSE(answersAt({}));
    EXPECT_FALSE(answersAt({}, newSudoQuestion, {}));
    EXPECT_FALSE(prompts.waitsUntil()) << "the connection has ended";
}

/// The user types that one, and a slip in it says nothing about the stored one.
TEST_F(SudoTest, ofNewerSystemsGetsNoPasswordForAOneTimeOne) {
    const std::string question(newSudoQuestion), call = "$ sudo ls";
    const std::string other = "[sudo: authenticate] One-time password (OATH) for `me': ";
    const auto answersInTime = [&](const SessionScreen& screen) {
        return answers(screen) ||
               (prompts.waitsUntil() && prompts.answer(screen, loggedIn, *prompts.waitsUntil()));
    };
    typed("sudo ls");
    EXPECT_FALSE(answersInTime(showing(other, {"", "", call})));
    EXPECT_TRUE(answersInTime(showing(question, {"", "", call})));
    const SessionScreen asked = showing(other, {"", call, question});
    sends(asked, {.beginsLine = true});
    sends(asked, {.endsLine = true, .lines = {"123456"}});
    EXPECT_FALSE(
        answersInTime(showing(question, {question, other, "sudo: Authentication failed, try again."})));
    typed("sudo ls");
    EXPECT_TRUE(answersInTime(showing(question, {"", "", call})));
}

/// It seems to go on in the row of the question.
TEST_F(SudoTest, isAnsweredBelowALineThatFillsItsRow) {
    typed("sudo ls");
    SessionScreen screen = showing("$ sudo ls" + std::string(sudoQuestion), {"a", "b", "c"});
    screen.row = std::string_view("$ sudo ls").size();
    EXPECT_TRUE(answers(screen));
}

/// The first key came before the prompt, below output that seems to go on in the cursor's empty row.
TEST_F(SudoTest, getsNoPasswordAfterALineThatWasRecalledBelowAFullRow) {
    typed("sudo ls", "❯ ");
    SessionScreen screen = showing("full");
    screen.row = screen.cursor;
    sends(screen, {.beginsLine = true});
    sends(showing("full^[[A❯ ssh db"), {.endsLine = true, .lines = {std::nullopt}});
    typed("sudo ls", "❯ ");
    EXPECT_FALSE(answers());
}

TEST_F(SudoTest, isNotAnsweredOnceSomethingElseWasTyped) {
    typed("sudo ls");
    sends(showing(""), {});
    EXPECT_FALSE(answers());
    typed("sudo ls");
    typed("ls");
    EXPECT_FALSE(answers());
}

TEST_F(SudoTest, mayBeCalledByTheTabsOwnCommand) {
    prompts.start({}, "sudo apt upgrade");
    EXPECT_TRUE(answers(showing(sudoQuestion)));
}

/// Sudo may need no password, and what it then runs prints what it likes.
TEST_F(SudoTest, asksBeforeItRunsAnything) {
    struct Case {
        std::string line;
        std::vector<std::string> above;
        bool isAnswered = true;
    };
    const std::string lecture = "    #3) With great power comes great responsibility.";
    const Case cases[] = {
        {"sudo tail -f log", {"$ sudo tail -f log", "GET /", "GET /"}, false},
        {"sudo tail -f log", {"", "$ sudo tail -f log", ""}, false},
        {"sudo tail -f log",
         {"", "$ sudo tail -f log", "Dec 25 12:00:00 web sudo: me : COMMAND=/bin/ls"},
         false},
        {"sudo !!", {"", "$ sudo !!", "sudo apt update"}},
        {" sudo ls", {"", "", "me$  sudo ls"}},
        {"sudo ls /a/long/way", {"", "me$ sudo ls /a/l", "ong/way"}},
        {"sudo ls", {"", "me$ sudo ls", "sudo: unable to resolve host web: Name or service not known"}},
        {"sudo ls", {"", lecture, ""}},
        {"sudo apt install a b", {"", "$ sudo apt install \\", "> a b"}},
        {"make && sudo make install", {"cc a.c", "cc b.c", "done"}},
    };
    for (const Case& example : cases) {
        SCOPED_TRACE(example.line + " | " + example.above.back());
        typed(example.line);
        EXPECT_EQ(answers(showing(sudoQuestion, example.above)), example.isAnswered);
    }
}

TEST_F(SudoTest, getsNoPasswordOfSomebodyElse) {
    struct Case {
        std::string user, question;
        bool isMeant = true;
    };
    const Case cases[] = {
        {"ann", "[sudo] password for bob: ", false},
        {"ann", "[sudo] password for joann: ", false},
        {"ann", "[sudo] password for ann: "},
        {"Ann@example.org", "[sudo] password for ann: "},
        {"CORP\\ann", "[sudo] пароль для corp\\ann: "},
        {"", "[sudo] password for bob: "},
        {"ann", "[sudo] password: "},
    };
    for (const Case& example : cases) {
        SCOPED_TRACE(example.user + " | " + example.question);
        prompts = PasswordPrompts({.username = example.user, .password = "secret"});
        prompts.start({}, "sudo ls");
        EXPECT_EQ(answers(showing(example.question)), example.isMeant);
    }
}

/// From there, the user may have gone on to another server, which is to learn nothing, and prints what it
/// likes.
TEST_F(SudoTest, getsNoPasswordOnceALineHasLedElsewhere) {
    const std::string here = "me@here:~$ ";
    for (const char* way : {"ssh there", "cd /; mosh me@there", "sudo docker exec -it box sudo ls"}) {
        SCOPED_TRACE(way);
        prompts.start({}, {});
        typed(way, here);
        EXPECT_FALSE(answers()) << "the question is the other side's";
        typed("sudo ls", here);
        EXPECT_FALSE(answers()) << "the other side has printed this server's prompt";
        prompts.start({}, {});
        typed("sudo ls", here);
        EXPECT_TRUE(answers());
    }
    prompts.start({}, {});
    sends(showing(here), {.beginsLine = true, .lines = {"ssh there", "ls"}});
    typed("sudo ls", here);
    EXPECT_FALSE(answers()) << "pasted with more behind it";

    prompts.start({}, {});
    for (const char* line : {"cat ~/.ssh/config", "grep ssh /var/log/auth.log", "sudo apt install ssh -y"}) {
        typed(line, here);
        typed("sudo ls", "me@here:/etc/ssh$ ");
        EXPECT_TRUE(answers()) << line;
    }
}

TEST_F(SudoTest, readsWhatTheShellRecalledOffTheScreen) {
    struct Case {
        std::string prompt;
        SessionScreen shown;
    };
    const auto cases = [](const std::string& command) {
        return std::vector<Case>{
            {"me@here:~$ ", showing("me@here:~$ " + command)},
            {"➜  projects ", showing("➜  projects " + command)},
            {"➜  projects ls", showing("➜  projects " + command)},   // the Return before was still to be seen
            {"➜  projects ✗ ", showing("➜  projects ✗ " + command)}, // a changed file got it one more sign
            {"➜  projects ", showing("(reverse-i-search)`s': " + command)},
            {"➜  projects ", showing("done", {"", "➜  projects for i in 1; do", command})},
            {"me@here:~$ ", showing("search: s", {"", "", "me@here:~$ " + command})},
        };
    };
    for (const Case& example : cases("sudo ls")) {
        SCOPED_TRACE(example.shown.line);
        prompts.start({}, {});
        typed("true", example.prompt.starts_with("me@") ? example.prompt : "➜  projects ");
        recalled(example.shown, example.prompt);
        EXPECT_TRUE(answers());
    }
    for (const Case& example : cases("ssh there")) {
        SCOPED_TRACE(example.shown.line);
        prompts.start({}, {});
        typed("true", example.prompt.starts_with("me@") ? example.prompt : "➜  projects ");
        recalled(example.shown, example.prompt);
        typed("sudo ls", example.prompt);
        EXPECT_FALSE(answers());
    }
    prompts.start({}, {});
    const SessionScreen accepted = showing("me> sudo ls");
    recalled(showing("search: s", {"", "", "me> sudo ls"}), "me> ");
    sends(accepted, {.beginsLine = true, .endsLine = true, .lines = {""}});
    EXPECT_TRUE(answers()) << "fish runs it with the second Return";
    sends(accepted, {.beginsLine = true, .endsLine = true, .lines = {""}});
    EXPECT_FALSE(answers()) << "a program has printed this";

    prompts.start({}, {});
    recalled(showing("➜  projects (main) ssh there"), "➜  projects ");
    typed("sudo ls");
    EXPECT_FALSE(answers()) << "the shell has changed its prompt";
}

TEST_F(SudoTest, hearsOfARecalledLineThatIsShownAfterItsReturn) {
    recalled(showing("➜  ~ "), "➜  ~ ");
    EXPECT_FALSE(answers(showing("", {"", "", "➜  ~ ssh there"})));
    typed("sudo ls", "➜  ~ ");
    EXPECT_FALSE(answers());
}

/// However many lines it has, and wherever the ssh stands in them. Output may speak of it.
TEST_F(SudoTest, readsALateLineWhole) {
    struct Case {
        std::string shownAtReturn;
        std::vector<std::string> above;
        bool leads = true;
    };
    const Case cases[] = {
        {"➜  ~ ", {"➜  ~ ssh there", "echo 1", "echo 2", "echo 3", "echo 4", "welcome"}},
        {"➜  ~ true", {"➜  ~ echo 1", "ssh there", "echo 2", "echo 3", "1", "welcome"}},
        {"➜  ~ cat deploy", {"➜  ~ cat deploy", "cd /srv", "ssh there", "make", "make install"}, false},
    };
    for (const Case& example : cases) {
        SCOPED_TRACE(testing::PrintToString(example.above));
        prompts.start({}, {});
        typed("true", "➜  ~ ");
        recalled(showing(example.shownAtReturn), "➜  ~ ");
        SessionScreen screen = showing("");
        EXPECT_TRUE(prompts.awaitsEcho(screen));
        screen.firstRow = SessionScreen::longestCommand;
        EXPECT_FALSE(prompts.awaitsEcho(screen)) << "it is far above by now";
        screen.above = example.above;
        EXPECT_FALSE(answers(screen));
        typed("sudo ls", "➜  ~ ");
        EXPECT_EQ(answers(), !example.leads);
        EXPECT_FALSE(prompts.awaitsEcho(screen)) << "that was typed";
    }
}

TEST_F(SudoTest, isStillAnsweredAfterALineThatNeverRan) {
    recalled(showing("➜  ~ true"), "➜  ~ ");
    sends(showing("➜  ~ "), {.beginsLine = true});
    EXPECT_FALSE(answers(showing("➜  ~ ssh there", {"", "", "➜  ~ true"}))) << "Ctrl+C follows";
    sends(showing("➜  ~ "), {.beginsLine = true, .endsLine = true, .lines = {""}});
    EXPECT_FALSE(answers(showing("➜  ~ ", {"➜  ~ true", "➜  ~ ssh there^C", "➜  ~ "})));
    typed("sudo ls", "➜  ~ ");
    EXPECT_TRUE(answers());
}

TEST_F(SudoTest, isStillAnsweredAfterACancelledSshThoughTheEchoIsLate) {
    const std::vector<std::string> above{"", "", "➜  ~ ssh there^C"};
    sends(showing("➜  ~ ", above), {.beginsLine = true});
    sends(showing("➜  ~ sudo l", above), {.endsLine = true, .lines = {"sudo ls"}});
    EXPECT_FALSE(answers(showing("➜  ~ sudo ls", above)));
    EXPECT_TRUE(answers(showing(sudoQuestion, {"", above.back(), "➜  ~ sudo ls"})));
}

TEST_F(SudoTest, isStillAnsweredAfterATextAboutSsh) {
    SessionScreen editor = showing("  an editor's title as long as the row, ssh the");
    editor.row = editor.line.find("ssh");
    editor.isAlternate = true;
    sends(editor, {.endsLine = true, .lines = {"ssh there"}});
    typed("sudo ls");
    EXPECT_TRUE(answers());

    editor = showing("", {"", "ssh there", "ssh there"});
    editor.isAlternate = true;
    recalled(editor, "ssh");
    typed("sudo ls");
    EXPECT_TRUE(answers()) << "the cursor was moved";

    typed("true");
    sends(showing(""), {.beginsLine = true});
    sends(editor, {.endsLine = true, .lines = {"ssh there"}});
    EXPECT_FALSE(answers(showing("", {"", "", "$ ssh there"})));
    typed("sudo ls");
    EXPECT_FALSE(answers()) << "it was typed ahead";

    prompts.start({}, {});
    SessionScreen tmux = showing("me$ ssh there");
    tmux.isAlternate = true;
    sends(tmux, {.endsLine = true, .lines = {"ssh there"}});
    typed("sudo ls");
    EXPECT_FALSE(answers());
}

/// A pager that leaves the screen as it is took the first keys.
TEST_F(SudoTest, isReadBehindTheKeysOfAPager) {
    const auto typedAfterPager = [&](const std::string& line) {
        sends(showing(":"), {.beginsLine = true});
        sends(showing("➜  /etc " + line), {.endsLine = true, .lines = {"jq" + line}});
    };
    typedAfterPager("sudo ls");
    EXPECT_TRUE(answers(showing(sudoQuestion, {"", "", "➜  /etc sudo ls"})));
    typed("ls", "➜  ~ ");
    sends(showing(":"), {.beginsLine = true});
    sends(showing("➜  ~ sudo l"), {.endsLine = true, .lines = {"qsudo ls"}});
    EXPECT_TRUE(answers()) << "the echo is late";
    typedAfterPager("ssh there");
    typed("sudo ls", "➜  ~ ");
    EXPECT_FALSE(answers());
}

/// It came from the history while the command before still ran, which then changed the prompt.
TEST_F(SudoTest, isStillAnsweredAfterALineAboutSshBehindANewPrompt) {
    for (const auto& [prompt, shown] : {std::pair("me@here:~# ", "me@here:/etc# grep ssh log"),
                                        std::pair("me@here:~# ", "^[[A%     me@here:/etc# grep ssh log"),
                                        std::pair("➜  ~ ", "➜  /etc systemctl restart ssh"),
                                        std::pair("➜  ssh ", "➜  ssh sudo cat moduli")}) {
        prompts.start({}, {});
        typed("cd /etc", prompt);
        recalled(showing(shown), "");
        typed("sudo ls", prompt);
        EXPECT_TRUE(answers()) << shown;
    }
    for (const auto& [prompt, next] :
         {std::pair("me@here:~# ", "me@here:/etc# "), std::pair("➜  ~ ", "➜  /etc "),
          std::pair("➜  ~ ", "^[[A%     ➜  /etc ")}) {
        prompts.start({}, {});
        typed("cd /etc", prompt);
        recalled(showing(next + std::string("ssh there"), {"", "", prompt + std::string("cd /etc")}), "");
        typed("sudo ls", prompt);
        EXPECT_FALSE(answers()) << next;
    }
}

/// A line that the shell recalled need not stand behind the prompt of its first key.
TEST_F(SudoTest, seesAWayOutBehindAPromptThatHasChanged) {
    struct Case {
        std::string atFirstKey, shown;
        bool isAnsweredLater = false;
    };
    const Case cases[] = {
        {"➜  proj ", "➜  proj git:(main) ✗ ssh there"},
        {"➜  proj ", "➜  proj git:(main) ✗ git commit -m \"поправил ssh там\"", true},
        {"➜  proj ", "➜  proj git:(main) ✗ grep ssh log", true},
        {"~/proj ❯ ", "~/proj main ❯ ssh there"},
        {"~/proj ❯ ", "~/proj main ❯ systemctl restart ssh", true},
        {"~/proj main ❯ ssh there", "~/proj main ❯ ssh there"}, // the shell had put it there before that key
        {"~/proj main ❯ ssh there ", "~/proj main ❯ ssh there "},
        {"~/proj ❯ ssh ", "~/proj ❯ ssh there"}, // another line, of which the screen still showed the begin
        {"➜  ssh ", "➜  ssh git:(main) ✗ ssh there"},
        {"➜  ssh ", "➜  ssh sudo cat moduli", true}, // a folder
        {"➜  ssh git:(main) ", "➜  ssh git:(main) sudo cat moduli", true},
        {"/etc/ssh ❯ ", "/etc/ssh ❯ sudo cat moduli", true},
        {"(ins)➜  ~ ", "(cmd)➜  ~ ssh there"}, // the modes of vi's keys
        {"(ins)➜  ~ ", "(cmd)➜  ~ grep ssh log", true},
        {"{\"ok\":true}➜  ~ ", "{\"ok\"ssh there"}, // bash forgets that something stood before its prompt
        {"{\"ok\":true}➜  ~ ", "{\"ok\"grep ssh log", true},
        {"➜  ~ ", "(reverse-i-search)`ssh': grep -r ssh .", true},
    };
    for (const Case& example : cases) {
        SCOPED_TRACE(example.shown);
        prompts.start({}, {});
        typed("true", "➜  ~ ");
        recalled(showing(example.shown), example.atFirstKey);
        typed("sudo ls", "➜  ~ ");
        EXPECT_EQ(answers(), example.isAnsweredLater);
    }
    for (const char* shown : {"~/ssh main ❯ ssh there", "~/ssh main ❯ "}) {
        prompts.start({}, {});
        typed("true", "~ ❯ ");
        recalled(showing("search: s", {"", "", shown}), "~/ssh ❯ ");
        SessionScreen screen = showing(shown);
        screen.line += "      12:30"; // at the right edge
        prompts.typed(screen,
                      {.beginsLine = true, .endsLine = true, .lines = {""}, .recalled = recalledLine});
        typed("sudo ls", "~ ❯ ");
        EXPECT_EQ(answers(), !std::string_view(shown).ends_with("there"))
            << "fish runs it with the second Return";
    }
    prompts.start({}, {});
    typed("deploy", "~ ❯ ");
    sends(showing("Return tries • ssh there"), {.beginsLine = true, .endsLine = true, .lines = {""}});
    typed("sudo ls", "~ ❯ ");
    EXPECT_TRUE(answers()) << "a program has printed this";
}

/// A command of the user's own may lead there without a word of ssh, and so may a pane of tmux.
TEST_F(SudoTest, getsThePasswordOnlyWhereThePromptNamesTheHost) {
    typed("work", "me@here:~$ ");
    for (const char* prompt : {"me@there:~$ ", "[me@there.example.org ~]$ ", "root@3f2a:/# ", "$ "}) {
        typed("sudo ls", prompt);
        EXPECT_FALSE(answers()) << prompt;
    }
    for (const char* prompt : {"me@here:/srv/me@there$ ", "root@here:/# "}) {
        typed("sudo ls", prompt);
        EXPECT_TRUE(answers()) << prompt;
    }
    prompts.start({}, {});
    typed("sudo ls", "me@there:~$ ");
    EXPECT_TRUE(answers()) << "its name was changed before it was connected to again";
}

/// What a careful person sees. Nothing but its first key tells where a line begins behind some of them.
TEST_F(SudoTest, knowsTheHostByTheNamesInItsPrompt) {
    struct Case {
        std::string first, later;
        bool isHere = true;
    };
    const Case cases[] = {
        {"me@web ~ ❯ ", "me@web /etc ❯ "},
        {"me@web ~ ❯ ", "me@db ~ ❯ ", false},
        {"[me@web ~] ", "[me@db ~] ", false},
        {"web:~$ ", "web:/srv/me@db$ "},
        {"web:~$ ", "db:~$ ", false},
        {"web:~$ ", "db:/srv/web$ ", false},
        {"web% ", "db% ", false},
        {"[10:15] web ~ ❯ ", "[10:16] web /etc (main) ❯ "},
        {"[10:15] web ~ ❯ ", "[10:16] db ~ ❯ ", false},
        {"~ $ ", "@types $ "},
        {"➜  ~ ", "➜  projects git:(main) "},
        {"~ ❯ ", "~/@types main ❯ "},
        {"➜  ~ ", "db:~$ ", false},
    };
    for (const Case& example : cases) {
        SCOPED_TRACE(example.first + "| " + example.later);
        prompts.start({}, {});
        typed("work", example.first);
        typed("sudo ls > log", example.later);
        EXPECT_EQ(answers(), example.isHere);
        sends(showing("", {"", "", example.first + "go"}), {.beginsLine = true});
        sends(showing(example.later + "sudo ls", {"", example.first + "go", "welcome"}),
              {.endsLine = true, .lines = {"sudo ls"}});
        EXPECT_EQ(answers(), example.isHere) << "typed ahead";
        recalled(showing("sudo ls", {"", "", example.later + "for i in 1; do"}), example.later);
        EXPECT_EQ(answers(), example.isHere) << "several lines";
        typed("sudo ls > log", example.first);
        EXPECT_TRUE(answers()) << "back again";
    }
}

/// A slow connection shows the other server's prompt only after the line was sent.
TEST_F(SudoTest, readsThePromptOnceMoreBeforeItIsAnswered) {
    for (const auto& [there, above] : {std::pair("me@db:~$ ", "welcome"), std::pair("❯ ", "me@db in ~")}) {
        prompts.start({}, {});
        typed("true", "me@web:~$ ");
        sends(showing("me@web:~$ work"), {.beginsLine = true});
        sends(showing("sudo ls", {"", "", "me@web:~$ work"}), {.endsLine = true, .lines = {"sudo ls"}});
        EXPECT_FALSE(answers(showing(sudoQuestion, {"sudo ls", above, there + std::string("sudo ls")})));
    }
}

TEST_F(SudoTest, isAnsweredBelowSeveralLinesThoughTheirSignsHaveWords) {
    std::vector<std::string> above{"", "", "me@web in ~"};
    std::string sign = "❯ ";
    for (const char* line : {"true", "for i in 1; do", "sudo id", "done"}) {
        sends(showing(sign, above), {.beginsLine = true});
        sends(showing(sign + line, above), {.endsLine = true, .lines = {line}});
        if (line == std::string_view("true")) continue;
        above = {above[1], above[2], sign + line};
        sign = "for> ";
        if (line != std::string_view("done")) EXPECT_FALSE(answers(showing(sign, above)));
    }
    EXPECT_TRUE(answers(showing(sudoQuestion, above)));
}

/// Its keys belong to the line, which so begins in the window before.
TEST_F(SudoTest, isAnsweredByTheWindowOfTmuxThatShows) {
    const auto switchedTo = [&](const std::string& prompt, const std::string& before) {
        SessionScreen screen = showing(before);
        screen.isAlternate = true;
        sends(screen, {.beginsLine = true});
        screen = showing(prompt + "sudo dmesg | less");
        screen.isAlternate = true;
        sends(screen, {.endsLine = true, .lines = {std::nullopt}});
        screen = showing(sudoQuestion); // the pager takes the whole screen before sudo asks
        screen.isAlternate = true;
        return answers(screen);
    };
    typed("true", "me@web:~$ ");
    EXPECT_FALSE(switchedTo("me@db:~$ ", "me@web:~$ "));
    EXPECT_TRUE(switchedTo("me@web:~$ ", "me@db:~$ "));
}

TEST_F(SudoTest, isAnsweredInFrontOfAPager) {
    SessionScreen screen = showing(sudoQuestion);
    screen.isAlternate = true;
    typed("sudo dmesg | less");
    EXPECT_TRUE(answers(screen));
    typed("sudo less log");
    EXPECT_FALSE(answers(screen)) << "the log says so";
    typed("sudo cat log | less");
    screen.above = {"a log", "", ""};
    EXPECT_FALSE(answers(screen)) << "and this one";
}

TEST_F(SudoTest, isAnsweredInAnotherShell) {
    typed("bash", "$ ");
    typed("sudo ls", "me@here:~$ ");
    EXPECT_TRUE(answers());
    typed("sudo ls", "me@there:~$ ");
    EXPECT_FALSE(answers());
    typed("bash", "me@there:~$ ");
    typed("sudo ls", "me@there:~$ ");
    EXPECT_FALSE(answers()) << "that was one of the other server";
    prompts.start({}, {});
    typed("bash", "➜  ~ ");
    typed("exit", "me@here:~$ ");
    typed("sudo ls", "➜  projects ");
    EXPECT_TRUE(answers()) << "it has ended";
}

/// The login itself may start tmux, which then stands where the connection was lost.
TEST_F(SudoTest, knowsTheHostInATmuxByTheLoginBefore) {
    const auto typedInTmux = [&](const std::string& line, const std::string& prompt) {
        SessionScreen screen = showing(prompt);
        screen.isAlternate = true;
        sends(screen, {.beginsLine = true});
        screen = showing(prompt + line);
        screen.isAlternate = true;
        sends(screen, {.endsLine = true, .lines = {line}});
        latestPrompt = prompt;
    };
    typedInTmux("work", "me@here:~$ ");
    for (int login = 0; login < 2; ++login) {
        prompts.start({}, {});
        prompts.start({}, {}); // the one before has failed
        typedInTmux("sudo ls", "me@there:~$ ");
        EXPECT_FALSE(answers());
        typedInTmux("sudo ls", "me@here:~$ ");
        EXPECT_TRUE(answers());
    }
    prompts.start({}, {});
    typed("sudo ls", "me@renamed:~$ ");
    EXPECT_TRUE(answers()) << "no tmux";
}

/// The page shows a line like that.
TEST_F(SudoTest, isStillAnsweredAfterKeysForAPager) {
    const std::vector<std::string> page{"", "$ git log", "ssh there"};
    const std::optional<std::string> afterAnArrow;
    for (const auto& keys : {std::optional<std::string>(""), {" "}, {"jj"}, afterAnArrow}) {
        prompts.start({}, {});
        typed("git log");
        sends(showing(":", page), {.beginsLine = true});
        sends(showing(":", page), {.endsLine = true, .isBelowOutput = true, .lines = {keys}});
        sends(showing("$ ", {"$ git log", "ssh there", "and more"}), {.beginsLine = true});
        typed("sudo ls");
        EXPECT_TRUE(answers()) << keys.value_or("an arrow");
    }
}

TEST_F(SudoTest, getsNoPasswordBehindTheFirstPromptWithAName) {
    typed("work", "➜  ~ ");
    typed("sudo ls", "me@there:~$ ");
    EXPECT_FALSE(answers());
    typed("sudo ls", "➜  ~ ");
    EXPECT_TRUE(answers());
    for (const auto& [line, question] :
         {std::pair("2", "Choose a server: "), std::pair("y", "Do you agree? [y/N] "),
          std::pair("", "Press Return to go on ")}) {
        prompts.start({}, {});
        typed(line, question);
        typed("sudo ls", "me@here:~$ ");
        EXPECT_TRUE(answers()) << question << "is no shell's prompt";
    }
}

/// The first prompt that shows may be that of another server already, where one of the commands has led.
TEST_F(SudoTest, getsNoPasswordOnceTheFirstPromptWasMissed) {
    const auto typedAhead = [&](const std::string& line, const std::string& shown) {
        sends(showing(""), {.beginsLine = true});
        sends(showing(shown), {.endsLine = true, .lines = {line}});
    };
    for (const char* there : {"me@there:~$ ", "❯ "}) {
        prompts.start({}, {});
        typedAhead("sudo ls", "sudo ls");
        EXPECT_TRUE(answers()) << "nothing can have led away before";
        typedAhead("work", "");
        typed("sudo ls", there);
        EXPECT_FALSE(answers()) << there;

        prompts.start({}, {});
        typed("bash", "$ ");
        sends(showing("$ bash"), {.beginsLine = true}); // its Return is still to be seen
        sends(showing("true"), {.endsLine = true, .lines = {"true"}});
        typedAhead("work", "work");
        typed("sudo ls", "me@there:~$ ");
        EXPECT_FALSE(answers()) << "that shell has a first one, too";
    }
    prompts.start({}, {});
    sends(showing(""), {.beginsLine = true, .endsLine = true, .lines = {""}});
    typed("sudo ls", "me@here:~$ ");
    EXPECT_TRUE(answers()) << "a mere Return leads nowhere";
    prompts.start({}, {});
    typedAhead("true", "me@here:~$ true");
    typed("sudo ls", "me@here:~$ ");
    EXPECT_TRUE(answers()) << "it came before the Return";
    typed("sudo ls", "me@there:~$ ");
    EXPECT_FALSE(answers());

    prompts.start({}, {});
    typedAhead("sudo ls", "sudo ls");
    latestPrompt = "me@here:~$ ";
    EXPECT_TRUE(answers());
    typed("sudo ls", latestPrompt);
    EXPECT_TRUE(answers()) << "the first one came before the question";
}

/// After that, nothing but an everyday command was sent, so the first prompt to be seen is the host's.
TEST_F(SudoTest, isAnsweredAfterAnEverydayCommandThatWasTypedBeforeTheFirstPrompt) {
    struct Case {
        std::vector<std::optional<std::string>> ahead;
        std::string prompt;
        bool isAnswered = true;
    };
    const Case cases[] = {
        {{"ls"}, "me@here:~$ "},
        {{"ls"}, "➜  ~ ", false}, // another server's may look the same
        {{"work"}, "me@there:~$ ", false},
        {{"work", "ls"}, "me@there:~$ ", false},
    };
    for (const Case& example : cases) {
        SCOPED_TRACE(testing::PrintToString(example.ahead) + example.prompt);
        prompts.start({}, {});
        sends(showing(""), {.beginsLine = true, .endsLine = true, .lines = example.ahead});
        typed("sudo ls", example.prompt);
        EXPECT_EQ(answers(), example.isAnswered);
    }
}

/// Its prompt is a mere sign, like that of many a server.
TEST_F(SudoTest, isAnsweredInAPlainShellUntilACommandMayHaveLedElsewhere) {
    const auto typedBelow = [&](const std::string& above, const std::string& line) {
        sends(showing("$ ", {"", "", above}), {.beginsLine = true});
        sends(showing("$ " + line, {"", "", above}), {.endsLine = true, .lines = {line}});
        return answers(showing(sudoQuestion, {"", above, "$ " + line}));
    };
    typed("sh", "me@here:~$ ");
    EXPECT_TRUE(typedBelow("me@here:~$ sh", "sudo ls"));
    EXPECT_TRUE(typedBelow("a file", "sudo ls"));
    const auto beforePaste = std::pair(prompts, recalledLine);
    sends(showing("$ ", {"", "", "a file"}),
          {.beginsLine = true, .endsLine = true, .lines = {"work", "sudo ls"}});
    EXPECT_FALSE(answers(showing(sudoQuestion, {"", "welcome", "$ sudo ls"}))) << "pasted";
    std::tie(prompts, recalledLine) = beforePaste;
    EXPECT_FALSE(typedBelow("a file", "work"));
    EXPECT_FALSE(typedBelow("welcome", "sudo ls"));
    EXPECT_FALSE(typedBelow("a file", "sudo ls")) << "it is still there";
    typed("sudo ls", "me@here:~$ ");
    EXPECT_TRUE(answers());

    typed("work", "me@here:~$ ");
    sends(showing(""), {.beginsLine = true, .endsLine = true, .lines = {"ls"}});
    EXPECT_FALSE(typedBelow("a file", "sudo ls")) << "the first one was typed while another server greeted";

    typed("ls", "me@here:~$ ");
    sends(showing("me@here:~$ "), {.beginsLine = true}); // Ctrl+B n, in a tmux on the normal screen
    sends(showing("$ sudo ls", {"", "", "welcome"}),
          {.endsLine = true, .isBelowOutput = true, .lines = {std::nullopt}});
    EXPECT_FALSE(answers(showing(sudoQuestion, {"", "welcome", "$ sudo ls"}))) << "another window";
}

/// A program that was left by one key, or the Return that chose in a menu.
TEST_F(SudoTest, readsWhatStoodInTheLineBeforeItsFirstKey) {
    for (const char* prompt : {"➜  ~ ", "me@here:~$ "}) {
        typed("true", prompt);
        sends(showing(prompt + std::string("ssh ther")), {.beginsLine = true});
        sends(showing(prompt + std::string("ssh there")), {.endsLine = true, .lines = {"e"}});
        typed("sudo ls", prompt);
        EXPECT_FALSE(answers()) << prompt;
        prompts.start({}, {});
    }
}

/// Only the shell knows the line, and shows it once it runs.
TEST_F(SudoTest, hearsWhatALineOutOfTheHistoryWas) {
    struct Case {
        std::string sent;
        std::vector<std::string> above;
        bool isAnsweredLater = true;
    };
    const Case cases[] = {
        {"!42", {"$ !42", "ls /etc/ssh", "moduli"}},
        {"!42", {"$ !42", "ssh there", ""}, false},
        {"!42", {"the", "end", "of much text"}, false},
        {"!who", {"the", "end", "of much text"}},
        {"!42", {}},                // zsh asks first, in place
        {"!42", {"", "", "$ !42"}}, // and bash below
        {"sudo !42", {"$ sudo !42", "sudo docker exec -it box sh", ""}, false},
    };
    for (const Case& example : cases) {
        SCOPED_TRACE(example.sent + " | " + testing::PrintToString(example.above));
        prompts.start({}, {});
        typed(example.sent);
        EXPECT_FALSE(answers(showing("", example.above)));
        sends(showing("$ ls", example.above), {.beginsLine = true, .endsLine = true, .lines = {"ls"}});
        typed("sudo ls");
        EXPECT_EQ(answers(), example.isAnsweredLater);
    }
    prompts.start({}, {});
    typed("!sudo");
    EXPECT_TRUE(answers(showing(sudoQuestion, {"", "$ !sudo", "sudo ls"})));
    prompts.start({}, {});
    typed("!sudo");
    EXPECT_FALSE(answers(showing(sudoQuestion, {"", "$ !sudo", "sudo docker exec -it box sh"})));
}

TEST_F(SudoTest, isStillAnsweredWhereTheShellHasProposedSsh) {
    for (const bool isBehindRecalledLine : {false, true}) {
        if (isBehindRecalledLine) recalled(showing("➜  ~ true"), "➜  ~ ");
        sends(showing("➜  ~ "), {.beginsLine = true});
        SessionScreen screen = showing("➜  ~ cd / && ssh there");
        screen.cursor = screen.line.find(" &&");
        sends(screen, {.endsLine = true, .lines = {"cd /"}});
        typed("sudo ls", "➜  ~ ");
        EXPECT_TRUE(answers());
    }
}

/// Transient prompts leave a mere sign of themselves; and a recalled line is read with what stands at the
/// right edge.
TEST_F(SudoTest, isAnsweredWhereOnlyTheWholePromptNamesTheHost) {
    typed("make", "me@here ~ ❯ ");
    typed("sudo ls", "me@here ~ ❯ ");
    EXPECT_TRUE(answers(showing(sudoQuestion, {"", "done", "❯ sudo ls"})));
    typed("work", "me@here ~ ❯ ");
    sends(showing(""), {.beginsLine = true, .endsLine = true, .lines = {"sudo ls"}});
    EXPECT_FALSE(answers(showing(sudoQuestion, {"", "welcome", "❯ sudo ls"}))) << "typed ahead";

    prompts = PasswordPrompts({.username = "me", .password = "secret"});
    prompts.start({}, {});
    const auto withRightPrompt = [](std::string_view line) {
        SessionScreen screen = showing(line);
        screen.line += "      me@here";
        return screen;
    };
    sends(withRightPrompt("~ ❯ "), {.beginsLine = true});
    sends(withRightPrompt("~ ❯ make"), {.endsLine = true, .lines = {"make"}});
    sends(withRightPrompt("~/proj main ❯ "), {.beginsLine = true});
    const SessionScreen recalledLine = withRightPrompt("~/proj main ❯ sudo ls");
    sends(recalledLine, {.endsLine = true, .lines = {std::nullopt}});
    EXPECT_TRUE(answers(showing(sudoQuestion, {"", "done", recalledLine.line})));

    sends(withRightPrompt("~ ❯ "), {.beginsLine = true});
    sends(showing("~ ❯ sudo ls"), {.endsLine = true, .lines = {"sudo ls"}});
    EXPECT_TRUE(answers(showing(sudoQuestion, {"", "done", "~ ❯ sudo ls"}))) << "a long line hides the host";
}

/// They differ in a corner, as the signs for the modes of vi's keys do.
TEST_F(SudoTest, readsTheServerInTheUpperRowOfAFrame) {
    for (const std::string server : {"here", "there"}) {
        const std::string above = "╭─ me@" + server + " ~";
        sends(showing("╰─ ", {"", "", above}), {.beginsLine = true});
        sends(showing("╰─ sudo ls", {"", "", above}), {.endsLine = true, .lines = {"sudo ls"}});
        EXPECT_EQ(answers(showing(sudoQuestion, {"", above, "╰─ sudo ls"})), server == "here");
    }
}

/// A prompt of two rows is cut short only once its line is sent.
TEST_F(SudoTest, isNotAnsweredWhereAMereSignWaitsInPlaceOfTwoRows) {
    const auto answersBelow = [&](const char* above) {
        for (const std::string line : {"sudo ls", "work"}) {
            sends(showing("❯ ", {"", "", above}), {.beginsLine = true});
            sends(showing("❯ " + line, {"", "", above}), {.endsLine = true, .lines = {line}});
            if (line == "sudo ls" && !answers(showing(sudoQuestion, {"", "done", "❯ sudo ls"}))) return false;
        }
        return true;
    };
    EXPECT_TRUE(answersBelow("~            me@here"));
    EXPECT_TRUE(answersBelow("/etc         me@here"));
    EXPECT_FALSE(answersBelow("welcome"));
    EXPECT_FALSE(answersBelow("❯ work")) << "which led there";
    EXPECT_TRUE(answersBelow("~            me@here")) << "back again";
}

/// Some logins greet nobody, so the row that led there stands right above the first prompt.
TEST_F(SudoTest, isNotAnsweredRightBelowTheAliasThatLedAway) {
    const std::string way = "me@here:~$ work";
    typed("work", "me@here:~$ ");
    sends(showing("$ ", {"", "", way}), {.beginsLine = true});
    sends(showing("$ sudo ls", {"", "", way}), {.endsLine = true, .lines = {"sudo ls"}});
    EXPECT_FALSE(answers(showing(sudoQuestion, {"", way, "$ sudo ls"})));
}

TEST_F(SudoTest, isNotAnsweredAgainAfterARefusal) {
    const std::string slip = "Sorry, try again.", question(sudoQuestion);
    typed("sudo ls");
    EXPECT_TRUE(answers(showing(question, {slip, question, "$ sudo ls"}))) << "the slip was the user's own";
    EXPECT_FALSE(answers(showing(question, {slip, question, "$ sudo ls"})));
    typed("sudo ls");
    EXPECT_TRUE(answers());

    EXPECT_FALSE(answers(showing(question, {"$ sudo ls", question, slip})));
    typed("sudo ls");
    EXPECT_FALSE(answers()) << "the password is wrong, and the account would be locked";
    prompts.start({}, "sudo ls");
    EXPECT_TRUE(answers());
}

TEST_F(SudoTest, isStillAnsweredAfterASlipOfTheUsersOwn) {
    const std::string slip = "Sorry, try again.", question(sudoQuestion);
    typed("sudo ls");
    EXPECT_TRUE(answers());
    typed("deploy");
    EXPECT_FALSE(answers(showing(question, {"", "", "$ deploy"})));
    sends(showing(question, {"", "", "$ deploy"}), {.beginsLine = true});
    sends(showing(question, {"", "", "$ deploy"}), {.endsLine = true, .lines = {"mien"}});
    EXPECT_FALSE(answers(showing(question, {"$ deploy", question, slip})));
    typed("sudo ls");
    EXPECT_TRUE(answers());
}

TEST_F(SudoTest, isAnsweredWithAPasswordThatWasCorrected) {
    typed("sudo ls");
    EXPECT_TRUE(answers());
    const std::string question(sudoQuestion);
    EXPECT_FALSE(answers(showing(question, {"$ sudo ls", question, "Sorry, try again."})));
    prompts.change("better");
    typed("sudo ls");
    EXPECT_EQ(prompts.answer(showing(question, {"", "", "$ sudo ls"}), loggedIn, {}), "better\r");
}

/// Nobody has looked at the screen since sudo asked again.
TEST_F(SudoTest, isNotAnsweredAgainAfterARefusalThatTheUserHasSeenFirst) {
    const std::string slip = "Sorry, try again.", question(sudoQuestion), call = "$ sudo ls";
    const auto startOver = [&] {
        prompts.start({}, "sudo ls");
        EXPECT_TRUE(answers());
    };
    startOver();
    sends(showing(question, {call, question, slip}), {.endsLine = true, .lines = {"mine"}});
    typed("sudo ls");
    EXPECT_FALSE(answers());

    startOver();
    EXPECT_FALSE(answers(showing("$ ", {slip, question, "a file"}))) << "answered at once";
    typed("sudo ls");
    EXPECT_FALSE(answers());

    startOver();
    EXPECT_FALSE(answers(showing("$ ", {question, "The server is busy, try again later", "$ sudo ls"})));
    typed("sudo ls");
    EXPECT_TRUE(answers()) << "that was no refusal";
}

TEST(PasswordPrompts, keepSshFromTakingATildeForItself) {
    PasswordPrompts prompts({.password = "~.secret"});
    prompts.start({}, "sudo ls");
    EXPECT_EQ(prompts.answer(showing(sudoQuestion), loggedIn, {}), "\x15~.secret\r");
}

TEST(SshTerminalUse, tellsWhenTheProcessItselfReadsAnAnswer) {
    int terminal = -1, toParent[2];
    ASSERT_EQ(pipe(toParent), 0);
    const pid_t child = forkpty(&terminal, nullptr, nullptr, nullptr);
    if (child == 0) {
        const int tty = open("/dev/tty", O_RDWR);
        termios modes{};
        tcgetattr(tty, &modes);
        modes.c_lflag &= ~static_cast<tcflag_t>(ECHO);
        tcsetattr(tty, TCSANOW, &modes);
        char byte = 0;
        (void)!write(toParent[1], &byte, 1);
        (void)!read(tty, &byte, 1); // the answer
        cfmakeraw(&modes);
        tcsetattr(tty, TCSANOW, &modes);
        close(tty);
        (void)!write(toParent[1], &byte, 1);
        pause();
    }
    const platform::Descriptor closer(terminal), reader(toParent[0]), writer(toParent[1]);
    char byte = 0;
    ASSERT_EQ(read(toParent[0], &byte, 1), 1);
    EXPECT_EQ(SshTerminalUse::of(child, terminal), asking);
    EXPECT_FALSE(SshTerminalUse::of(getpid(), terminal).isAsking);
    ASSERT_EQ(write(terminal, "\n", 1), 1);
    ASSERT_EQ(read(toParent[0], &byte, 1), 1);
    EXPECT_EQ(SshTerminalUse::of(child, terminal), loggedIn);
    kill(child, SIGKILL);
    waitpid(child, nullptr, 0);
    EXPECT_EQ(SshTerminalUse::of(0, -1), SshTerminalUse{});
}

TEST(PasswordPrompts, giveSudoNoPasswordThatTheLoginWasRefusedFor) {
    const std::string question = "me@host's password: ";
    for (const bool isRefused : {false, true}) {
        PasswordPrompts prompts({.auth = AuthMethod::password, .password = "secret"});
        prompts.start({}, {});
        EXPECT_TRUE(prompts.answer(showing(question), asking, {}));
        if (isRefused)
            EXPECT_FALSE(prompts.answer(
                showing(question, {"", question, "Permission denied, please try again."}), asking, {}));
        prompts.typed(showing("$ sudo ls"), {.beginsLine = true, .endsLine = true, .lines = {"sudo ls"}});
        const auto answer = prompts.answer(showing(sudoQuestion, {"", "", "$ sudo ls"}), loggedIn, {});
        EXPECT_EQ(answer.has_value(), !isRefused);
    }
}
