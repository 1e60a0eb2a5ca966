/*
 * A small program for a terminal to run, which tells a benchmark through shared memory when it has
 * read a key. The benchmark gets the command line from `keyProgram`; the new process knows itself
 * by `isKeyProgram` and stays in `runKeyProgram`. Both sides map the same file with `sharedLog`.
 */
#include "bench/view/KeyProgram.h"

#include "platform/Time.h"

#include <array>
#include <fcntl.h>
#include <poll.h>
#include <string_view>
#include <sys/mman.h>
#include <termios.h>
#include <unistd.h>

namespace bench {

namespace {

constexpr std::string_view option = "--key-program";

void put(std::string_view text) {
    while (!text.empty()) {
        // May take only a part of the text, hence the loop.
        const ssize_t count = write(STDOUT_FILENO, text.data(), text.size());
        if (count <= 0) _exit(0);
        text.remove_prefix(static_cast<std::size_t>(count));
    }
}

std::string logLines() {
    std::string lines;
    for (int i = 0; i < 100; ++i)
        lines += "2026-01-01 12:00:00 INFO server.requests: request " + std::to_string(i * 7919) +
                 " took 13 ms\r\n";
    return lines;
}

} // namespace

KeyLog& sharedLog(const std::string& path) {
    const int file = open(path.c_str(), O_RDWR | O_CREAT | O_CLOEXEC, 0600);
    // A new file is filled with zeros, so the count of keys starts at 0.
    if (file < 0 || ftruncate(file, sizeof(KeyLog)) != 0) _exit(1);
    void* memory = mmap(nullptr, sizeof(KeyLog), PROT_READ | PROT_WRITE, MAP_SHARED, file, 0);
    // The mapping stays valid without the descriptor.
    close(file);
    return *static_cast<KeyLog*>(memory);
}

std::vector<std::string> keyProgram(const std::string& logPath, bool floods) {
    std::array<char, 4096> path{};
    const ssize_t length = readlink("/proc/self/exe", path.data(), path.size());
    return {std::string(path.data(), static_cast<std::size_t>(length)), std::string(option), logPath,
            floods ? "flood" : "quiet"};
}

bool isKeyProgram(int argc, char** argv) {
    return argc == 4 && argv[1] == option;
}

int runKeyProgram(char** argv) {
    KeyLog& log = sharedLog(argv[2]);
    const bool floods = argv[3] == std::string_view("flood");
    termios modes{};
    tcgetattr(STDIN_FILENO, &modes);
    // Keys arrive without Enter and without an echo.
    cfmakeraw(&modes);
    tcsetattr(STDIN_FILENO, TCSANOW, &modes);

    const std::string lines = logLines();
    // Scrolling is confined to row 2 and below, so a flood can't move the coloured corner in row
    // 1.
    put("\033[?25l\033[2J\033[2r\033[H\033[41m  \033[m\033[5H");
    for (bool isRed = true; true;) {
        pollfd input{.fd = STDIN_FILENO, .events = POLLIN, .revents = 0};
        if (poll(&input, 1, floods ? 0 : -1) > 0) {
            char key = 0;
            if (read(STDIN_FILENO, &key, 1) != 1) return 0;
            // Stored before the count goes up: whoever sees the new count also finds the time that
            // belongs to it.
            log.readAt = platform::Clock::now().time_since_epoch().count();
            ++log.keys;
            isRed = !isRed;
            // Saves and restores the cursor, so that the flood goes on where it was.
            put(isRed ? "\0337\033[H\033[41m  \033[m\0338" : "\0337\033[H\033[44m  \033[m\0338");
        }
        if (floods) put(lines);
    }
}

} // namespace bench
