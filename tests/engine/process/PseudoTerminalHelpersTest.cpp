#include "engine/process/PseudoTerminalHelpers.h"

#include <cerrno>
#include <csignal>
#include <filesystem>
#include <gtest/gtest.h>
#include <sys/eventfd.h>
#include <sys/ttydefaults.h>
#include <sys/wait.h>
#include <unistd.h>

using namespace cobaltine;

namespace {

/// Everything that the program says, and its exit code.
std::string run(const PseudoTerminalHelpers::Program& program, std::string_view typed = {}) {
    const auto child = PseudoTerminalHelpers::fork(program);
    if (!child) return "errno " + std::to_string(child.error());
    EXPECT_EQ(write(child->primary.get(), typed.data(), typed.size()), std::ssize(typed));
    std::string output;
    char bytes[4096];
    while (true) {
        const ssize_t count = read(child->primary.get(), bytes, sizeof bytes);
        if (count <= 0) break;
        output.append(bytes, static_cast<std::size_t>(count));
    }
    int status = 0;
    waitpid(child->pid, &status, 0);
    return output + "exit " + std::to_string(WEXITSTATUS(status));
}

PseudoTerminalHelpers::Program shell(std::string script) {
    return {.executable = "/bin/sh",
            .args = {"sh", "-c", std::move(script)},
            .env = {"GREETING=hello", "PATH=/usr/bin:/bin"},
            .currentDirectory = "/usr",
            .desiredWindowSize = {.ws_row = 30, .ws_col = 100, .ws_xpixel = 0, .ws_ypixel = 0}};
}

} // namespace

TEST(PseudoTerminalHelpers, startsTheProgramAsItWasAsked) {
    EXPECT_EQ(run(shell("stty size; pwd; echo $GREETING; tty <&1 >/dev/null && exit 3")),
              "30 100\r\n/usr\r\nhello\r\nexit 3");
}

TEST(PseudoTerminalHelpers, backspaceTakesACharacterOfSeveralBytes) {
    EXPECT_EQ(run(shell("read line; echo \"$line\""), "да\177\177нет\n"), "да\b \b\b \bнет\r\nнет\r\nexit 0");
}

TEST(PseudoTerminalHelpers, runsInOurDirectoryWhenItsOwnIsMissing) {
    PseudoTerminalHelpers::Program program = shell("pwd");
    program.currentDirectory = "/does/not/exist";
    EXPECT_EQ(run(program), std::filesystem::current_path().string() + "\r\nexit 0");
}

TEST(PseudoTerminalHelpers, givesTheProgramNoneOfOurSignalsAndDescriptors) {
    const auto ignoredBefore = signal(SIGPIPE, SIG_IGN);
    sigset_t blocked;
    sigemptyset(&blocked);
    sigaddset(&blocked, SIGUSR1);
    pthread_sigmask(SIG_BLOCK, &blocked, nullptr);
    const auto other = PseudoTerminalHelpers::fork(shell("read line")); // its terminal stays open meanwhile
    ASSERT_TRUE(other);

    PseudoTerminalHelpers::Program program = shell("");
    program.executable = "/bin/grep";
    program.args = {"grep", "-E", "^Sig(Blk|Ign)", "/proc/self/status"};
    EXPECT_EQ(run(program), "SigBlk:\t0000000000000000\r\nSigIgn:\t0000000000000000\r\nexit 0");
    EXPECT_EQ(run(shell("readlink /proc/$$/fd/* | grep -c ptmx")), "0\r\nexit 1");

    pthread_sigmask(SIG_UNBLOCK, &blocked, nullptr);
    signal(SIGPIPE, ignoredBefore);
    kill(other->pid, SIGKILL);
    waitpid(other->pid, nullptr, 0);
}

TEST(PseudoTerminalHelpers, endsAChildThatIsHardlyBornWithoutOurSignalHandlers) {
    static const int heard = eventfd(0, EFD_NONBLOCK); // the child's, too, until it is another program
    static bool endsAtBirth;
    endsAtBirth = true;
    pthread_atfork(nullptr, nullptr, [] {
        if (endsAtBirth) raise(SIGTERM);
    });
    const auto before = signal(SIGTERM, [](int) { eventfd_write(heard, 1); });
    const auto child = PseudoTerminalHelpers::fork(shell(""));
    signal(SIGTERM, before);
    endsAtBirth = false;
    ASSERT_TRUE(child);
    int status = 0;
    waitpid(child->pid, &status, 0);
    EXPECT_TRUE(WIFSIGNALED(status));
    eventfd_t count = 0;
    EXPECT_NE(eventfd_read(heard, &count), 0);
}

TEST(PseudoTerminalHelpers, keepsExitCodesThoughWeWereStartedWithoutThem) {
    signal(SIGCHLD, SIG_IGN);
    EXPECT_EQ(run(shell("exit 5")), "exit 5");
}

TEST(PseudoTerminalHelpers, knowsTheBytesThatTheTerminalActsOn) {
    const auto child = PseudoTerminalHelpers::fork(shell("stty start undef; echo; read line"));
    ASSERT_TRUE(child);
    char bytes[2];
    ASSERT_GT(read(child->primary.get(), bytes, sizeof bytes), 0);
    EXPECT_EQ(PseudoTerminalHelpers::terminalControlBytesForPaste(child->primary.get()),
              (std::set<std::uint8_t>{CINTR, CEOF, CDISCARD, CREPRINT, CSTOP, CKILL, CLNEXT, CWERASE, CSUSP,
                                      CQUIT, CERASE}));
    EXPECT_EQ(PseudoTerminalHelpers::terminalControlBytesForPaste(-1), std::nullopt);
    kill(child->pid, SIGKILL);
    waitpid(child->pid, nullptr, 0);
}
