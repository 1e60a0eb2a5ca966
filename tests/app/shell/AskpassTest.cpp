#include "app/vault/Surroundings.h"

#include <cstdio>
#include <gtest/gtest.h>
#include <string>
#include <sys/wait.h>

namespace {

/// What the program prints with nothing but this environment, and its exit code.
std::string answer(const std::string& environment, const std::string& arguments) {
    const tidewell::FreshSurroundings surroundings;
    const std::string command = "env -i " + environment + " '" + surroundings->askpassProgram.string() +
                                "' " + arguments + " 2>/dev/null";
    FILE* program = popen(command.c_str(), "r");
    std::string output;
    for (int character; (character = std::fgetc(program)) != EOF;) output += static_cast<char>(character);
    return output + std::to_string(WEXITSTATUS(pclose(program)));
}

} // namespace

TEST(Askpass, answersOnceAndWithoutADisplay) {
    const std::string both = "TIDEWELL_ASKPASS=' пароль %s ' SSH_ASKPASS_REQUIRE=never";
    EXPECT_EQ(answer(both, "'Enter passphrase for key: '"), " пароль %s \n0");
    EXPECT_EQ(answer(both, "--selftest"), " пароль %s \n0");
    EXPECT_EQ(answer(both, ""), " пароль %s \n0");
    EXPECT_EQ(answer(both, "'Bad passphrase, try again for key: '"), "1");
    // Without either of them it is an ordinary start, which finds no display here.
    EXPECT_FALSE(answer("TIDEWELL_ASKPASS=x", "").ends_with("\n0"));
    EXPECT_FALSE(answer("SSH_ASKPASS_REQUIRE=force", "").ends_with("\n0"));
}
