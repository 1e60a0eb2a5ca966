#include "tests/app/sessions/SshFixtures.h"

#include "app/vault/Surroundings.h"
#include "platform/Check.h"
#include "platform/File.h"
#include "platform/Text.h"

namespace tidewell {

using namespace std::chrono_literals;

platform::HelperProgram::Result runTool(std::string path, std::vector<std::string> arguments,
                                        std::vector<std::string> environment) {
    return platform::HelperProgram::run({std::move(path), std::move(arguments), std::move(environment)}, 20s);
}

KeyTools::KeyPair protectedKey(const std::string& passphrase) {
    const FreshSurroundings folder;
    const std::string file = folder->agentFolder / "k";
    CHECK(runTool("/usr/bin/ssh-keygen", {"-q", "-t", "ed25519", "-N", passphrase, "-C", "safe", "-f", file})
              .status == 0);
    return {*platform::readFile(file),
            std::string(platform::trimmed(*platform::readFile(file + ".pub"), "\n"))};
}

std::string withCrLf(const std::string& text) {
    std::string result;
    for (const char character : text) result += character == '\n' ? "\r\n" : std::string(1, character);
    return result;
}

} // namespace tidewell
