#include "engine/terminal/ChildEnvironment.h"

#include <cstdlib>
#include <gmock/gmock.h>
#include <langinfo.h>
#include <locale.h>
#include <string>
#include <unistd.h>
#include <vector>

using cobaltine::getEnvironmentVariables;
using testing::ElementsAre;
using testing::StartsWith;

namespace {

/// Gives this process exactly the variables that a test names, and its own back afterwards.
class ChildEnvironment : public testing::Test {
  protected:
    ChildEnvironment() {
        for (char** variable = environ; *variable; ++variable) saved_.emplace_back(*variable);
        clearenv();
    }
    ~ChildEnvironment() override {
        clearenv();
        for (const std::string& variable : saved_) {
            const std::size_t end = variable.find('=');
            setenv(variable.substr(0, end).c_str(), variable.c_str() + end + 1, 1);
        }
    }

  private:
    std::vector<std::string> saved_;
};

} // namespace

TEST_F(ChildEnvironment, namesTheTerminalAndCopiesOnlyWhatTellsAboutTheUser) {
    setenv("HOME", "/home/anna", 1);
    setenv("USER", "", 1);
    setenv("PATH", "/bin", 1);
    setenv("SSH_AUTH_SOCK", "/run/agent", 1);
    EXPECT_THAT(getEnvironmentVariables({}, true),
                ElementsAre("TERM=xterm-256color", "COLORTERM=truecolor", StartsWith("LANG="),
                            "USER=", "HOME=/home/anna"));
    EXPECT_THAT(getEnvironmentVariables("vt100", false),
                ElementsAre("TERM=vt100", StartsWith("LANG="), "USER=", "HOME=/home/anna"));
}

TEST_F(ChildEnvironment, namesAUtf8LocaleThatThisMachineHas) {
    const std::string language =
        getEnvironmentVariables({}, false).at(1).substr(std::string_view("LANG=").size());
    const locale_t locale = newlocale(LC_ALL_MASK, language.c_str(), nullptr);
    ASSERT_TRUE(locale) << language;
    EXPECT_STREQ(nl_langinfo_l(CODESET, locale), "UTF-8");
    freelocale(locale);
}
