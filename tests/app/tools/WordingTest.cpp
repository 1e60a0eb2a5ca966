#include "app/tools/Wording.h"
#include "app/tools/DeletionQuestion.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

using namespace tidewell;

TEST(Wording, endsNounsAsTheirNumberWants) {
    const std::pair<int, const char*> cases[] = {
        {0, "обновлений"},   {1, "обновление"},   {2, "обновления"},   {4, "обновления"},
        {5, "обновлений"},   {11, "обновлений"},  {12, "обновлений"},  {14, "обновлений"},
        {20, "обновлений"},  {21, "обновление"},  {23, "обновления"},  {101, "обновление"},
        {111, "обновлений"}, {112, "обновлений"}, {122, "обновления"},
    };
    for (const auto& [number, noun] : cases)
        EXPECT_EQ(counted(number, noun::update), std::to_string(number) + " " + noun);
}

TEST(Wording, saysHowManyLinesACommandHas) {
    const std::pair<const char*, const char*> cases[] = {
        {"df -h", "df -h"},
        {"\n df -h \n\n", "df -h"},
        {"uptime\ndf -h\nfree\nwho\n", "uptime … ещё 3 строки"},
        {"if true; then\n\nreboot\nfi\nexit\n:", "if true; then … ещё 5 строк"},
        {" \n", ""},
    };
    for (const auto& [command, line] : cases) EXPECT_EQ(inOneLine(command), line) << command;
}

TEST(DeletionQuestion, namesTheServersThatNeedTheEntry) {
    const SSHKeyEntry key{.name = "рабочий"};
    const HostEntry jump{.label = "Шлюз", .auth = AuthMethod::agent};
    const auto through = [&](std::string label, bool deleted = false) {
        return HostEntry{
            .label = std::move(label), .keyId = key.id, .jumpHostId = jump.id, .deleted = deleted};
    };
    VaultData vault{.hosts = {jump, through("web"), through("gone", true)}};
    EXPECT_EQ(DeletionQuestion::about(jump, vault).title, "Удалить сервер «Шлюз»?");
    EXPECT_EQ(DeletionQuestion::about(jump, vault).text,
              "Через него подключается «web». Без него подключение будет прямым.");
    EXPECT_EQ(DeletionQuestion::about(key, vault).text,
              "Этот ключ нужен для входа на «web». Там понадобится другой ключ.");
    EXPECT_EQ(DeletionQuestion::about(SSHKeyEntry(), vault).title, "Удалить ключ без названия?");
    EXPECT_THAT(DeletionQuestion::about(vault.hosts[1], vault).text, testing::Not(testing::HasSubstr("«")));

    for (int i = 0; i < 30; ++i) vault.hosts.push_back(through(std::to_string(i)));
    EXPECT_THAT(DeletionQuestion::about(jump, vault).text,
                testing::StartsWith("Через него подключаются «web», "));
    EXPECT_THAT(DeletionQuestion::about(jump, vault).text, testing::HasSubstr("«6» и ещё 23 сервера. Без"));
}

TEST(DeletionQuestion, showsTheBeginningOfALongSnippet) {
    EXPECT_EQ(DeletionQuestion::about(SnippetEntry{.command = "ls -l\nrm x"}).title,
              "Удалить сниппет «ls -l…»?");
    EXPECT_EQ(DeletionQuestion::about(SnippetEntry{.name = "чистка", .command = "rm x"}).title,
              "Удалить сниппет «чистка»?");
}
