#include "app/sessions/CommandCompleter.h"

#include <gtest/gtest.h>

using namespace tidewell;

namespace {

CommandCompleter completerAfter(std::initializer_list<std::string_view> lines) {
    CommandCompleter completer;
    for (const std::string_view line : lines) completer.remember(line);
    return completer;
}

struct CompletionCase {
    std::string_view typed;
    std::optional<std::string> proposed;
};

} // namespace

TEST(CommandCompleter, knowsCommonCommands) {
    const CompletionCase cases[] = {
        {"", {}},
        {"d", {}},
        {"д", {}},
        {"do", "docker ps"},
        {"Do", {}},
        {" do", {}},
        {"docker ps", "docker ps -a"},
        {"docker ps -a", {}},
        {"systemctl st", "systemctl status "},
        {"journalctl -u ", "journalctl -u  -n 100 --no-pager"},
        {"journalctl -u  ", {}},
        {"sudo s", "sudo systemctl restart "},
        {"sudo sy", "sudo systemctl status "},
        {"sudo ap", "sudo apt list --upgradable"},
        {"sudo systemctl rel", "sudo systemctl reload "},
        {"grep", "grep -rn \"\" ."},
        {"watch", "watch -n 2 "},
    };
    for (const auto& [typed, proposed] : cases)
        EXPECT_EQ(CommandCompleter().completion(typed), proposed) << typed;
}

TEST(CommandCompleter, prefersWhatWasSentLast) {
    const auto completer = completerAfter({"docker top a", "docker top b", " docker top a\t", "uptime"});
    EXPECT_EQ(completer.completion("do"), "docker top a");
    EXPECT_EQ(completer.completion("docker top a"), std::nullopt);
    EXPECT_EQ(completer.completion("docker top b"), std::nullopt);
    EXPECT_EQ(completer.completion("docker p"), "docker ps");
}

TEST(CommandCompleter, forgetsShortLongAndSecretLines) {
    const std::string longest = "zz" + std::string(298, 'z');
    EXPECT_EQ(completerAfter({"zz"}).completion("zz"), std::nullopt);
    EXPECT_EQ(completerAfter({"zzz"}).completion("zz"), "zzz");
    EXPECT_EQ(completerAfter({longest}).completion("zz"), longest);
    EXPECT_EQ(completerAfter({longest + "z"}).completion("zz"), std::nullopt);
    for (const std::string_view secret :
         {"zz PassWord=1", "zz passwd bob", "zz $TOKEN", "zz -p 2222", "zz --pass x", "zz my_secret",
          "zz APIKEY", "zz api_key", "zz 'Authorization: x'"})
        EXPECT_EQ(completerAfter({secret}).completion("zz"), std::nullopt) << secret;
}

TEST(CommandCompleter, remembersThreeHundredLines) {
    CommandCompleter completer;
    for (int i = 0; i <= 300; ++i) completer.remember(std::to_string(1000 + i) + " lines");
    EXPECT_EQ(completer.completion("1000"), std::nullopt);
    EXPECT_EQ(completer.completion("1001"), "1001 lines");
    EXPECT_EQ(completer.completion("1300"), "1300 lines");
}
