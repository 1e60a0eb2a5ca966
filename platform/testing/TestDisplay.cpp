#include "platform/testing/TestDisplay.h"

#include "platform/Check.h"

#include <cstdlib>
#include <sys/stat.h>
#include <unistd.h>

namespace platform {

namespace {

constexpr const char* server = "/usr/bin/Xvfb";
constexpr const char* hands = "/usr/bin/xdotool";

std::filesystem::path socketOf(int number) {
    return "/tmp/.X11-unix/X" + std::to_string(number);
}

/// None when another server took the number first.
std::unique_ptr<HelperProgram> startServer(int number) {
    auto program = std::make_unique<HelperProgram>(HelperProgram::Command{
        .path = server,
        .arguments = {":" + std::to_string(number), "-screen", "0", "1280x800x24", "-nolisten", "tcp"},
        .environment = {"PATH=/usr/bin:/bin"},
    });
    while (program->isRunning() && !std::filesystem::exists(socketOf(number))) usleep(10'000);
    return program->isRunning() ? std::move(program) : nullptr;
}

} // namespace

std::optional<std::string> TestDisplay::missingPiece() {
    for (const char* program : {server, hands})
        if (access(program, X_OK) != 0) return std::string(program) + " is missing";
    return std::nullopt;
}

TestDisplay::TestDisplay() {
    std::string folder = std::filesystem::temp_directory_path() / "display-XXXXXX";
    CHECK(mkdtemp(folder.data()));
    home_ = folder;
    const std::string runtime = folder + "/run"; // or programs would meet at one message bus
    CHECK(mkdir(runtime.c_str(), 0700) == 0);

    int number = 100 + getpid() % 10'000;
    while (std::filesystem::exists(socketOf(number)) || !(server_ = startServer(number))) ++number;
    environment_ = {"DISPLAY=:" + std::to_string(number), "HOME=" + folder, "XDG_RUNTIME_DIR=" + runtime,
                    "PATH=/usr/bin:/bin", "LANG=C.UTF-8"};
    if (const char* fonts = std::getenv("FONTCONFIG_FILE"))
        environment_.push_back(std::string("FONTCONFIG_FILE=") + fonts);
}

TestDisplay::~TestDisplay() {
    server_.reset();
    std::error_code ignored;
    std::filesystem::remove_all(home_, ignored);
}

void TestDisplay::run(std::vector<std::string> orders) const {
    const auto result =
        HelperProgram::run({hands, std::move(orders), environment_}, std::chrono::seconds(30));
    CHECK(result.status == 0);
}

} // namespace platform
