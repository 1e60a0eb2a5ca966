#include "app/tools/HostRoute.h"

#include "platform/HelperProgram.h"

#include <gtest/gtest.h>
#include <unistd.h>

using namespace tidewell;
using namespace std::chrono_literals;

namespace {

struct Case {
    HostEntry host;
    const char* line;
    HostEntry jump{};
};

const Case cases[] = {
    {{.hostname = "h"}, "ssh h"},
    {{.hostname = "h", .port = 2222, .username = "u"}, "ssh -p 2222 u@h"},
    {{.hostname = "fe80::1"}, "ssh fe80::1"},
    {{.hostname = "-oProxyCommand=x"}, "ssh -- '-oProxyCommand=x'"},
    {{.hostname = "$(touch x)", .username = "a b"}, "ssh 'a b@$(touch x)'"},
    {{.hostname = "h", .username = "o'neil"}, R"(ssh 'o'\''neil@h')"},
    {{.hostname = "h", .username = R"(CORP\u)"}, R"(ssh 'CORP'\\'u@h')"},
    {{.hostname = "h\n\x15reboot\r"}, "ssh 'hreboot'"},
    {{.hostname = "h"}, "ssh -J me@j:2022 h", {.hostname = "j", .port = 2022, .username = "me"}},
    {{.hostname = "h"}, "ssh -J '[fe80::1]' h", {.hostname = "fe80::1"}},
    {{.hostname = "h"}, "ssh h", {.hostname = "j", .deleted = true}},
};

} // namespace

TEST(HostRoute, givesTheCommandForAnyShell) {
    for (Case example : cases) {
        if (!example.jump.hostname.empty()) example.host.jumpHostId = example.jump.id;
        EXPECT_EQ(sshCommandLine(example.host, {.hosts = {example.jump}}), example.line);
    }
}

TEST(HostRoute, noServerRunsAnythingInTheShell) {
    const std::string evil = R"($(echo A)`echo B`"; echo C; 'echo D' \' ; echo E # ~ * ${HOME} !! \\)";
    const std::string line = sshCommandLine({.hostname = evil}, {});
    const std::string posix = "ssh() { printf '<%s>' \"$@\"; }; ";
    const std::pair<const char*, std::string> shells[] = {
        {"/bin/sh", posix},
        {"/bin/bash", posix},
        {"/bin/zsh", posix},
        {"/usr/bin/fish", "function ssh; printf '<%s>' $argv; end; "},
    };
    for (const auto& [shell, start] : shells) {
        if (access(shell, X_OK) != 0) continue;
        const auto result = platform::HelperProgram::run(
            {shell, {"-c", start + line}, {"PATH=/usr/bin:/bin", "HOME=/"}}, 20s);
        EXPECT_EQ(result.output, "<" + evil + ">") << shell << " " << line;
    }
}
