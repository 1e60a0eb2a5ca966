#include "platform/HelperProgram.h"

#include "platform/ExitCodes.h"

#include <algorithm>
#include <cerrno>
#include <charconv>
#include <csignal>
#include <fcntl.h>
#include <filesystem>
#include <poll.h>
#include <set>
#include <spawn.h>
#include <sys/mman.h>
#include <sys/syscall.h>
#include <sys/wait.h>
#include <system_error>

namespace platform {

namespace {

/// A server that answers through ssh could fill the memory.
constexpr std::size_t longestOutput = 1 << 20;

/// Waits until the descriptor has something to read, or its other side is gone; false when that takes too
/// long.
bool becomesReadable(const Descriptor& descriptor, Instant deadline) {
    while (true) {
        const auto left = std::chrono::ceil<std::chrono::milliseconds>(deadline - Clock::now());
        pollfd polled{descriptor.get(), POLLIN, 0};
        const int ready = poll(&polled, 1, static_cast<int>(std::max(left, 0ms).count()));
        if (ready >= 0) return ready > 0;
    }
}

bool readToEnd(const Descriptor& descriptor, Instant deadline, std::string& text) {
    char piece[4096];
    while (text.size() < longestOutput && becomesReadable(descriptor, deadline)) {
        const ssize_t count = read(descriptor.get(), piece, sizeof piece);
        if (count <= 0) return true;
        text.append(piece, static_cast<std::size_t>(count));
    }
    return false;
}

/// Holds the whole input at once, so that nobody has to write while the program reads.
Descriptor fileInMemory(std::string_view content) {
    Descriptor file(memfd_create("input", MFD_CLOEXEC));
    if (!file) return file;
    while (!content.empty()) {
        const ssize_t count = write(file.get(), content.data(), content.size());
        if (count <= 0) return Descriptor();
        content.remove_prefix(static_cast<std::size_t>(count));
    }
    lseek(file.get(), 0, SEEK_SET);
    return file;
}

std::vector<char*> pointers(const std::vector<std::string>& texts) {
    std::vector<char*> result;
    result.reserve(texts.size() + 1);
    for (const std::string& text : texts) result.push_back(const_cast<char*>(text.c_str()));
    result.push_back(nullptr);
    return result;
}

/// How the new process differs from ours before its program begins.
class SpawnRules {
  public:
    SpawnRules(int input, int output) {
        posix_spawn_file_actions_init(&files);
        posix_spawn_file_actions_adddup2(&files, input, STDIN_FILENO);
        posix_spawn_file_actions_adddup2(&files, output, STDOUT_FILENO);
        posix_spawn_file_actions_adddup2(&files, output, STDERR_FILENO);
        posix_spawn_file_actions_addclosefrom_np(&files, STDERR_FILENO + 1);

        posix_spawnattr_init(&attributes);
        posix_spawnattr_setflags(&attributes,
                                 POSIX_SPAWN_SETSID | POSIX_SPAWN_SETSIGDEF | POSIX_SPAWN_SETSIGMASK);
        sigset_t signals;
        sigfillset(&signals);
        posix_spawnattr_setsigdefault(&attributes, &signals);
        sigemptyset(&signals);
        posix_spawnattr_setsigmask(&attributes, &signals);
    }
    ~SpawnRules() {
        posix_spawn_file_actions_destroy(&files);
        posix_spawnattr_destroy(&attributes);
    }
    SpawnRules(const SpawnRules&) = delete;
    SpawnRules& operator=(const SpawnRules&) = delete;

    posix_spawn_file_actions_t files;
    posix_spawnattr_t attributes;
};

} // namespace

HelperProgram::Result HelperProgram::run(const Command& command, Duration limit,
                                         const std::stop_token& stop) {
    const Instant deadline = Clock::now() + limit;
    int ends[2] = {-1, -1};
    if (pipe2(ends, O_CLOEXEC) != 0) return {.output = std::system_category().message(errno)};
    const Descriptor output(ends[0]);
    HelperProgram program(command, fileInMemory(command.input), Descriptor(ends[1]));
    if (program.startError_ != 0) return {.output = std::system_category().message(program.startError_)};
    program.startGuard(); // without one it still ends by itself

    Result result;
    const bool hasEnded = [&] {
        const std::stop_callback killer(stop, [&] { program.killSession(); });
        return readToEnd(output, deadline, result.output) && program.endsBefore(deadline);
    }();
    if (hasEnded) {
        result.status = program.reap();
    } else {
        program.killSession();
    }
    return result;
}

HelperProgram::HelperProgram(const Command& command)
    : HelperProgram(command, fileInMemory(command.input), Descriptor()) {
    if (process_ && !startGuard()) stop();
}

HelperProgram::HelperProgram(const Command& command, Descriptor input, Descriptor output) {
    if (!output) output = Descriptor(open("/dev/null", O_WRONLY | O_CLOEXEC));
    if (!input || !output) {
        startError_ = errno;
        return;
    }
    std::vector<std::string> words{command.path};
    words.insert(words.end(), command.arguments.begin(), command.arguments.end());
    const SpawnRules rules(input.get(), output.get());
    keepExitCodes();
    startError_ = posix_spawn(&leader_, command.path.c_str(), &rules.files, &rules.attributes,
                              pointers(words).data(), pointers(command.environment).data());
    if (startError_ != 0) return;
    process_ = Descriptor(static_cast<int>(syscall(SYS_pidfd_open, leader_, 0)));
    if (process_) return;
    startError_ = errno; // nobody could tell when it ends
    killSession();
    reap();
}

/// False when this program could leave the other one behind.
bool HelperProgram::startGuard() {
    int ends[2] = {-1, -1};
    if (pipe2(ends, O_CLOEXEC) != 0) return false;
    lifeline_ = Descriptor(ends[1]);
    const Command guard{.path = "/bin/sh",
                        .arguments = {"-c", "read -r end; kill -s TERM -- \"$0\"", std::to_string(-leader_)},
                        .environment = {}};
    guard_.reset(new HelperProgram(guard, Descriptor(ends[0]), Descriptor()));
    return guard_->startError_ == 0;
}

void HelperProgram::stop() {
    if (!process_) return;
    kill(leader_, SIGTERM);
    if (!endsBefore(Clock::now() + 2s)) killSession();
    reap();
}

bool HelperProgram::endsBefore(Instant deadline) const {
    return becomesReadable(process_, deadline);
}

void HelperProgram::killSession() const {
    kill(-leader_, SIGKILL); // also where no descriptor is left to look for the others
    std::set<pid_t> killed;
    std::size_t before = 0;
    do { // a process may start another one while we look, so look again until there is nobody new
        before = killed.size();
        std::error_code ignored;
        for (const auto& entry : std::filesystem::directory_iterator("/proc", ignored)) {
            const std::string name = entry.path().filename();
            pid_t process = 0;
            std::from_chars(name.data(), name.data() + name.size(), process);
            if (process == 0 || getsid(process) != leader_) continue;
            if (killed.insert(process).second) kill(process, SIGKILL);
        }
    } while (killed.size() > before);
}

int HelperProgram::reap() {
    guard_.reset(); // before the process number can be somebody else's
    int status = 0;
    while (waitpid(leader_, &status, 0) < 0 && errno == EINTR) {
    }
    process_.reset();
    return WIFEXITED(status) ? WEXITSTATUS(status) : 128 + WTERMSIG(status);
}

} // namespace platform
