#include "app/shell/App.h"
#include "app/tools/SelfTest.h"
#include "app/tools/SyncSelfTest.h"

#include <QCoreApplication>
#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <span>
#include <string_view>
#include <sys/resource.h>

namespace {

/// A crash would write the open vault to disk.
void forbidCoreDumps() {
    constexpr rlimit none{};
    setrlimit(RLIMIT_CORE, &none);
}

/// The ssh programs start this one to ask for a passphrase. The answer stands in the environment.
int answerSsh(const char* answer, std::string_view question) {
    if (question.starts_with("Bad passphrase")) return 1; // the same answer again would be asked for for ever
    return std::puts(answer) >= 0 && std::fflush(stdout) == 0 ? 0 : 1;
}

/// The server's address that follows the option, if both are there.
const char* syncTestServer(std::span<char*> arguments) {
    const auto option = std::ranges::find(arguments, std::string_view("--synctest"));
    return arguments.end() - option > 1 ? option[1] : nullptr;
}

int testSync(int argc, char** argv, const char* server) {
    const QCoreApplication application(argc, argv);
    return QCoro::waitFor(tidewell::SyncSelfTest::run(server)) ? 0 : 1;
}

} // namespace

int main(int argc, char** argv) {
    forbidCoreDumps();
    const std::string_view first = argc > 1 ? argv[1] : "";
    const char* answer = std::getenv("TIDEWELL_ASKPASS");
    if (answer && std::getenv("SSH_ASKPASS_REQUIRE")) return answerSsh(answer, first);

    if (const char* server = syncTestServer(std::span(argv, static_cast<std::size_t>(argc))))
        return testSync(argc, argv, server);
    if (first == "--selftest") return tidewell::SelfTest::run() ? 0 : 1;
    return tidewell::runApp(argc, argv);
}
