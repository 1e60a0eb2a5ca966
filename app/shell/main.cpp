#include "app/tools/SelfTest.h"

#include <cstdio>
#include <cstdlib>
#include <string_view>

namespace {

/// The ssh programs start this one to ask for a passphrase. The answer stands in the environment.
int answerSsh(const char* answer, std::string_view question) {
    if (question.starts_with("Bad passphrase")) return 1; // the same answer again would be asked for for ever
    return std::puts(answer) >= 0 && std::fflush(stdout) == 0 ? 0 : 1;
}

} // namespace

int main(int argc, char** argv) {
    const std::string_view first = argc > 1 ? argv[1] : "";
    const char* answer = std::getenv("TIDEWELL_ASKPASS");
    if (answer && std::getenv("SSH_ASKPASS_REQUIRE")) return answerSsh(answer, first);

    if (first == "--selftest") return tidewell::SelfTest::run() ? 0 : 1;

    std::fputs("tidewell: окна пока нет; проверка программы: tidewell --selftest\n", stderr);
    return 2;
}
