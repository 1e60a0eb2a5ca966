#include "app/tools/HostSearch.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

using namespace tidewell;

namespace {

const std::vector<HostEntry> hosts{
    {.label = "web-10", .group = "Продакшен", .hostname = "192.0.2.10", .username = "deploy"},
    {.label = "Почта", .hostname = "mail.example.org", .port = 2200, .username = "root"},
    {.label = "web-2", .group = "Продакшен", .hostname = "192.0.2.2"},
    {.label = "архив", .hostname = "old-web.example.org"},
    {.hostname = "10.0.0.5", .username = "pi"},
    {.label = "Web", .group = "дом", .hostname = "192.0.2.77"},
};

template <typename Hosts>
std::string labels(const Hosts& list) {
    std::string line;
    for (const auto& one : list) {
        const HostEntry* host = nullptr;
        if constexpr (std::is_pointer_v<std::remove_cvref_t<decltype(one)>>) {
            host = one;
        } else {
            host = &one;
        }
        line += (line.empty() ? "" : " ") + (host->label.empty() ? host->hostname : host->label);
    }
    return line;
}

} // namespace

TEST(HostsByGroup, keepTheOrderInWhichTheyWereMadeWithTheUngroupedLast) {
    EXPECT_EQ(labels(hostsByGroup(hosts)), "web-10 web-2 Web Почта архив 10.0.0.5");
}

TEST(HostSearch, findsLettersAnywhereAndBeginningsFirst) {
    const HostSearch search(hostsByGroup(hosts));
    const std::pair<const char*, const char*> cases[] = {
        {"", "web-10 web-2 Web Почта архив 10.0.0.5"},
        {"WEB", "Web web-10 web-2 архив"},
        {"eb-", "web-10 web-2"},
        {"поч", "Почта"},
        {"прод", "web-10 web-2"},
        {"root@mail", "Почта"},
        {" deploy ", "web-10"},
        {"10", "10.0.0.5 web-10"},
        {"2", "web-2 web-10 Web Почта"}, // names before addresses
        {"никто", ""},
    };
    for (const auto& [typed, found] : cases) EXPECT_EQ(labels(search.hits(typed)), found) << typed;
}
