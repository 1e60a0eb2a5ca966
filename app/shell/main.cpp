#include "app/shell/App.h"
#include "app/shell/ProgramArguments.h"
#include "app/tools/SelfTest.h"
#include "app/tools/SyncSelfTest.h"

#include <QCoreApplication>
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

    using tidewell::ProgramArguments;
    const auto arguments =
        ProgramArguments::parsed(std::span(argv, static_cast<std::size_t>(argc)).subspan(argc > 0));
    if (arguments.error) {
        std::fprintf(stderr, "tidewell: %s\n%s", arguments.error->c_str(), ProgramArguments::help);
        return 2;
    }
    switch (arguments.task) {
    case ProgramArguments::Task::help: return std::fputs(ProgramArguments::help, stdout) < 0;
    case ProgramArguments::Task::selfTest: return tidewell::SelfTest::run() ? 0 : 1;
    case ProgramArguments::Task::syncTest: return testSync(argc, argv, arguments.syncServer);
    case ProgramArguments::Task::window: break;
    }
    return tidewell::runApp(argc, argv);
}
