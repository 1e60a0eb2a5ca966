#include "engine/process/PseudoTerminalHelpers.h"

#include "platform/ExitCodes.h"

#include <cerrno>
#include <csignal>
#include <cstdlib>
#include <fcntl.h>
#include <termios.h>
#include <unistd.h>
#include <utmp.h>

namespace cobaltine {

using platform::Descriptor;

namespace {

constexpr int pasteSensitiveSlots[] = {
    VEOF, VEOL, VERASE, VINTR, VKILL, VQUIT, VSTART, VSTOP, VSUSP, VDISCARD, VEOL2, VLNEXT, VREPRINT, VWERASE,
};

struct PseudoTerminal {
    Descriptor primary;
    Descriptor secondary;
};

/// Backspace on a line that the kernel edits takes a character, not its last byte. ssh tells its server.
bool takeInputForUtf8(int terminal) {
    termios attributes{};
    if (tcgetattr(terminal, &attributes) != 0) return false;
    attributes.c_iflag |= IUTF8;
    return tcsetattr(terminal, TCSANOW, &attributes) == 0;
}

/// Both sides are close-on-exec from their first moment: any other fork in this process would inherit them
/// and keep the terminal open after its tab is closed.
std::expected<PseudoTerminal, int> openPseudoTerminal(const winsize& size) {
    PseudoTerminal opened;
    opened.primary = Descriptor(posix_openpt(O_RDWR | O_NOCTTY | O_CLOEXEC));
    const int primary = opened.primary.get();
    char path[64];
    if (!opened.primary || grantpt(primary) != 0 || unlockpt(primary) != 0 ||
        ptsname_r(primary, path, sizeof path) != 0)
        return std::unexpected(errno);
    opened.secondary = Descriptor(open(path, O_RDWR | O_NOCTTY | O_CLOEXEC));
    const int secondary = opened.secondary.get();
    if (!opened.secondary || ioctl(secondary, TIOCSWINSZ, &size) != 0 || !takeInputForUtf8(secondary))
        return std::unexpected(errno);
    return opened;
}

std::vector<char*> nullTerminated(const std::vector<std::string>& texts) {
    std::vector<char*> pointers;
    for (const std::string& text : texts) pointers.push_back(const_cast<char*>(text.c_str()));
    pointers.push_back(nullptr);
    return pointers;
}

/// Runs in the child, where only async-signal-safe calls are allowed: another thread of the parent may have
/// held any lock at the fork.
[[noreturn]] void become(int secondary, const char* path, char* const* args, char* const* env,
                         const char* directory) {
    if (login_tty(secondary) != 0) _exit(127);
    // login_tty leaves a descriptor as it is when it already has the right number.
    for (const int standard : {STDIN_FILENO, STDOUT_FILENO, STDERR_FILENO}) fcntl(standard, F_SETFD, 0);

    struct sigaction byDefault{};
    byDefault.sa_handler = SIG_DFL;
    for (int number = 1; number < NSIG; ++number) sigaction(number, &byDefault, nullptr); // some may refuse
    sigset_t none;
    sigemptyset(&none);
    if (sigprocmask(SIG_SETMASK, &none, nullptr) != 0) _exit(127);

    if (directory) [[maybe_unused]]
        const int ignored = chdir(directory);
    execve(path, args, env);
    _exit(127);
}

} // namespace

std::expected<PseudoTerminalHelpers::Child, int> PseudoTerminalHelpers::fork(const Program& program) {
    auto terminal = openPseudoTerminal(program.desiredWindowSize);
    if (!terminal) return std::unexpected(terminal.error());
    const std::vector<char*> args = nullTerminated(program.args);
    const std::vector<char*> env = nullTerminated(program.env);
    const char* const directory = program.currentDirectory ? program.currentDirectory->c_str() : nullptr;
    platform::keepExitCodes();

    // The child has our signal handlers until it takes them off, and shares what they write to: a signal that
    // ends it at once would end us. So it gets none before.
    sigset_t all, before;
    sigfillset(&all);
    pthread_sigmask(SIG_SETMASK, &all, &before);
    const pid_t pid = ::fork();
    if (pid == 0)
        become(terminal->secondary.get(), program.executable.c_str(), args.data(), env.data(), directory);
    const int error = errno;
    pthread_sigmask(SIG_SETMASK, &before, nullptr);
    if (pid < 0) return std::unexpected(error);
    return Child{.pid = pid, .primary = std::move(terminal->primary)};
}

int PseudoTerminalHelpers::setWinSize(int primary, const winsize& size) {
    return ioctl(primary, TIOCSWINSZ, &size);
}

PseudoTerminalHelpers::AvailableBytes PseudoTerminalHelpers::availableBytes(int descriptor) {
    AvailableBytes available;
    available.status = ioctl(descriptor, FIONREAD, &available.size);
    return available;
}

std::optional<std::set<std::uint8_t>> PseudoTerminalHelpers::terminalControlBytesForPaste(int primary) {
    termios attributes{};
    if (tcgetattr(primary, &attributes) != 0) return std::nullopt;
    std::set<std::uint8_t> bytes;
    for (const int slot : pasteSensitiveSlots) {
        const std::uint8_t byte = attributes.c_cc[slot];
        const bool isControl = byte < 0x20 || byte == 0x7F;
        if (isControl && byte != _POSIX_VDISABLE) bytes.insert(byte);
    }
    return bytes;
}

} // namespace cobaltine
