#include "app/sessions/PasswordPrompts.h"

#include "platform/Descriptor.h"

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

SessionScreen showing(std::string_view line, std::array<std::string, 3> above = {}) {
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
    {"Verification code: ", asking, false},
    {"me@host's password: ", asking, false, AuthMethod::key},
    {"me@host's password: ", asking, true, AuthMethod::password, 119s},
    {"me@host's password: ", asking, false, AuthMethod::password, 120s},
};

/// A tab that is logged in, and the answers that it gives.
struct SudoTest : testing::Test {
    PasswordPrompts prompts{"secret", AuthMethod::key};

    SudoTest() { prompts.start({}, false); }

    bool answers(const SessionScreen& screen, SshTerminalUse ssh = loggedIn) {
        const auto answer = prompts.answer(screen, ssh, {});
        EXPECT_EQ(answer.value_or("secret\r"), "secret\r");
        return answer.has_value();
    }
    bool answers() { return answers(showing(sudoQuestion)); }
    void typed(bool endsInSudoLine) { prompts.typed(showing("$ "), endsInSudoLine); }
};

} // namespace

TEST(PasswordPrompts, giveTheLoginPasswordToTheTabsOwnSsh) {
    for (const LoginCase& example : logins) {
        SCOPED_TRACE(example.line);
        PasswordPrompts prompts("secret", example.auth);
        prompts.start({}, false);
        const auto answer =
            prompts.answer(showing(example.line), example.ssh, platform::Instant(example.after));
        EXPECT_EQ(answer, example.isAnswered ? std::optional<std::string>("secret\r") : std::nullopt);
    }
}

TEST(PasswordPrompts, tryALoginPasswordOnceForEachStart) {
    PasswordPrompts prompts("secret", AuthMethod::password);
    for (int start = 0; start < 2; ++start) {
        prompts.start({}, false);
        EXPECT_TRUE(prompts.answer(showing("password: "), asking, {}));
        EXPECT_FALSE(prompts.answer(showing("password: "), asking, {}));
    }
    PasswordPrompts none("", AuthMethod::password);
    EXPECT_FALSE(none.answer(showing("password: "), asking, {}));
}

TEST_F(SudoTest, isAnsweredOnceForEachLineThatCallsIt) {
    EXPECT_FALSE(answers()) << "nobody called sudo";
    typed(true);
    EXPECT_FALSE(answers(showing(sudoQuestion), asking)) << "before the login";
    EXPECT_FALSE(answers(showing("x [sudo] password for me: ")));
    EXPECT_FALSE(answers(showing("[sudo] password for me: abc")));
    EXPECT_TRUE(answers());
    EXPECT_FALSE(answers()) << "a script that goes on asking";
    typed(true);
    EXPECT_TRUE(answers(showing("[sudo] пароль для me: ")));
}

TEST_F(SudoTest, isNotAnsweredOnceSomethingElseWasTyped) {
    typed(true);
    typed(false);
    EXPECT_FALSE(answers());
}

TEST_F(SudoTest, mayBeCalledByTheTabsOwnCommand) {
    prompts.start({}, true);
    EXPECT_TRUE(answers());
}

TEST_F(SudoTest, isNotAnsweredAgainAfterARefusal) {
    const std::string slip = "Sorry, try again.", question(sudoQuestion);
    typed(true);
    EXPECT_TRUE(answers(showing(question, {slip, question, "$ sudo ls"}))) << "the slip was the user's own";
    EXPECT_FALSE(answers(showing(question, {slip, question, "$ sudo ls"})));
    typed(true);
    EXPECT_TRUE(answers());

    EXPECT_FALSE(answers(showing(question, {"$ sudo ls", question, slip})));
    typed(true);
    EXPECT_FALSE(answers()) << "the password is wrong, and the account would be locked";
    prompts.start({}, true);
    EXPECT_TRUE(answers());
}

/// Nobody has looked at the screen since sudo asked again.
TEST_F(SudoTest, isNotAnsweredAgainAfterARefusalThatTheUserHasSeenFirst) {
    const std::string slip = "Sorry, try again.", question(sudoQuestion), call = "$ sudo ls";
    const auto startOver = [&] {
        prompts.start({}, true);
        EXPECT_TRUE(answers());
    };
    startOver();
    prompts.typed(showing(question, {call, question, slip}), false);
    typed(true);
    EXPECT_FALSE(answers());

    startOver();
    EXPECT_FALSE(answers(showing("$ ", {slip, question, "a file"}))) << "answered at once";
    typed(true);
    EXPECT_FALSE(answers());

    startOver();
    EXPECT_FALSE(answers(showing("$ ", {question, "The server is busy, try again later", "$ sudo ls"})));
    typed(true);
    EXPECT_TRUE(answers()) << "that was no refusal";
}

TEST(PasswordPrompts, keepSshFromTakingATildeForItself) {
    PasswordPrompts prompts("~.secret", AuthMethod::key);
    prompts.start({}, true);
    EXPECT_EQ(prompts.answer(showing(sudoQuestion), loggedIn, {}), "\x15~.secret\r");
}

TEST(PasswordPrompts, knowTheWordSudo) {
    for (const char* line : {"sudo ls", "cd x&&sudo ls", "a; /usr/bin/sudo", "$(sudo x)"})
        EXPECT_TRUE(callsSudo(line)) << line;
    for (const char* line : {"", "visudo", "sudoku", "cat sudo-log", "pseudo"})
        EXPECT_FALSE(callsSudo(line)) << line;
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
