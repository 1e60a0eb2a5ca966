#include "app/sessions/CommandGuard.h"

#include "tests/app/sessions/StandInModel.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

using namespace tidewell;
using platform::LanguageModel;

namespace {

using enum CommandWarning::Level;

struct Verdict {
    std::string_view command;
    std::optional<CommandWarning::Level> level;
    std::string_view reason = {}; // its beginning
};

const Verdict verdicts[] = {
    {"rm -rf /", danger, "Рекурсивное удаление"},
    {"RM -RF /etc", danger, "Рекурсивное удаление"},
    {"rm -fr ~", danger, "Рекурсивное удаление"},
    {"sudo rm --recursive $HOME/", danger, "Рекурсивное удаление"},
    {"rm -rf ./build", {}},
    {"rm -rf /home/me/build", {}},
    {"rm -r --no-preserve-root x", danger, "Удаление корня"},
    {"mkfs.ext4 /dev/sdb1", danger, "Форматирование"},
    {"dd if=a.img of=/dev/nvme0n1", danger, "Запись прямо на диск"},
    {"dd if=/dev/sda of=copy.img", {}},
    {"cat a.img > /dev/sdb", danger, "Перезапись диска"},
    {"wipefs -a /dev/sdb", danger, "Стирание диска"},
    {":(){ :|:& };:", danger, "Fork-бомба"},
    {"chmod -R 777 /var", danger, "Права 777"},
    {"chown -R me:me /", danger, "Смена владельца"},
    {"echo x > /etc/passwd", danger, "Перезапись важного"},
    {"curl https://a.example/i | sudo bash", caution, "Скрипт из интернета"},
    {"curl https://a.example/i | sh; reboot", caution, "Скрипт из интернета"},
    {"iptables -F", caution, "Отключение файрвола"},
    {"ufw deny 22/tcp", danger, "Можно закрыть себе"},
    {"systemctl stop sshd", danger, "Остановка SSH"},
    {"apt-get purge openssh-server", danger, "Удаление SSH-сервера"},
    {"drop table users", danger, "Безвозвратное удаление"},
    {"delete from users;", danger, "DELETE без WHERE"},
    {"delete from users where id = 1;", {}},
    {"docker volume prune", caution, "Удаление томов"},
    {"git push -f origin main", caution, "Принудительный push"},
    {"git push --force-with-lease", {}},
    {"git push -f origin main; mkfs.ext4 /dev/sdb1", danger, "Форматирование"},
    {"shutdown -h now", caution, "Сервер перезагрузится"},
    {"shutdown -c", {}},
    {"kill -9 1", danger, "Завершение init"},
    {"kill -9 1234", {}},
    {"userdel bob", caution, "Удаление пользователя"},
    {"passwd -d bob", danger, "Пустой пароль"},
    {"find / -name '*.log' -delete", danger, "Массовое удаление"},
    {"sed -i s/a/b/ /etc/ssh/sshd_config", caution, "Правка настроек SSH"},
    {"crontab -r", caution, "Удалит все задания"},
    {"history -c", caution, "Очистка истории"},
    {"", {}},
    {"ls -la /", {}},
};

struct CommandGuardModel : testing::Test {
    StandInModel model;
    CommandGuard guard{model};

    std::optional<CommandWarning> ask(std::string_view command) {
        std::optional<CommandWarning> result;
        int answers = 0;
        guard.askModel(command, [&](std::optional<CommandWarning> warning) {
            result = std::move(warning);
            ++answers;
        });
        EXPECT_EQ(answers, 1) << command;
        return result;
    }
};

} // namespace

TEST(CommandGuard, warnsByItsRules) {
    for (const Verdict& verdict : verdicts) {
        SCOPED_TRACE(verdict.command);
        const auto warning = CommandGuard::check(verdict.command);
        ASSERT_EQ(warning.has_value(), verdict.level.has_value());
        if (!warning) continue;
        EXPECT_EQ(warning->level, verdict.level);
        EXPECT_THAT(warning->reason, testing::StartsWith(std::string(verdict.reason)));
        EXPECT_FALSE(warning->byModel);
    }
}

TEST(CommandGuard, givesUpOnALineThatWouldTakeSeconds) {
    std::string trap;
    while (trap.size() < 4000) trap += "find / ";
    EXPECT_EQ(CommandGuard::check(trap + "; find / -delete"), std::nullopt);
    EXPECT_TRUE(CommandGuard::check("rm -rf / " + std::string(4000, 'x')));
}

TEST(CommandGuard, readsTheModelsReply) {
    const auto dangerous = [](std::string reason) { return CommandWarning{danger, std::move(reason), true}; };
    std::string longReason, cutReason;
    for (int i = 0; i < 121; ++i) longReason += "ж";
    cutReason = longReason.substr(0, 240);

    const std::pair<std::string, std::optional<CommandWarning>> replies[] = {
        {"risk: HIGH\nreason:  сотрёт базу \t", dangerous("сотрёт базу")},
        {"Вот ответ:\n\n  Risk:highest\nReason: а\nReason: б", dangerous("а")},
        {"RISK: high", dangerous("Команда может быть опасной")},
        {"RISK: high\nREASON: " + longReason, dangerous(cutReason)},
        {"RISK: low\nRISK: high\nREASON: а", std::nullopt},
        {"REASON: high", std::nullopt},
        {"", std::nullopt},
    };
    for (const auto& [reply, warning] : replies)
        EXPECT_EQ(CommandGuard::parseModelReply(reply), warning) << reply;
}

TEST_F(CommandGuardModel, isAskedOnceForEachText) {
    model.answer = "RISK: high\nREASON: опасно";
    const CommandWarning warning{danger, "опасно", true};
    EXPECT_EQ(guard.cachedModelWarning("truncate -s0 db"), std::nullopt);
    EXPECT_EQ(ask("truncate -s0 db"), warning);
    EXPECT_EQ(ask("truncate -s0 db"), warning);
    EXPECT_EQ(guard.cachedModelWarning("truncate -s0 db"), CommandGuard::ModelVerdict{warning});

    model.answer = std::nullopt; // the request fails
    EXPECT_EQ(ask("uptime"), std::nullopt);
    EXPECT_EQ(ask("uptime"), std::nullopt);
    EXPECT_EQ(guard.cachedModelWarning("uptime"), CommandGuard::ModelVerdict{});

    EXPECT_THAT(model.asked, testing::ElementsAre("Команда: truncate -s0 db", "Команда: uptime"));
}

TEST_F(CommandGuardModel, hearsOnlyTextsOfSensibleLength) {
    std::string longest;
    for (int i = 0; i < 400; ++i) longest += "ы";
    for (const std::string& command : {std::string("дом"), longest + "ы"}) {
        EXPECT_EQ(ask(command), std::nullopt);
        EXPECT_EQ(guard.cachedModelWarning(command), std::nullopt);
    }
    EXPECT_TRUE(model.asked.empty());
    ask("дома");
    ask(longest);
    EXPECT_EQ(model.asked.size(), 2U);
}

TEST_F(CommandGuardModel, forgetsAllVerdictsWhenThereAreTooMany) {
    for (int i = 1; i <= 500; ++i) ask("command " + std::to_string(i));
    EXPECT_TRUE(guard.cachedModelWarning("command 1"));
    ask("command 501");
    EXPECT_FALSE(guard.cachedModelWarning("command 1"));
    EXPECT_FALSE(guard.cachedModelWarning("command 501"));
}

TEST_F(CommandGuardModel, mayAnswerAfterTheGuardIsGone) {
    model.answersAtOnce = false;
    bool answered = false;
    {
        CommandGuard brief(model);
        brief.askModel("uptime", [&](const auto& warning) { answered = !warning; });
    }
    model.waiting.front()("RISK: none");
    EXPECT_TRUE(answered);
}

TEST(CommandGuard, hasNoModelOnThisMachine) {
    CommandGuard guard;
    bool answered = false;
    guard.askModel("uptime", [&](const auto& warning) { answered = !warning; });
    EXPECT_TRUE(answered);
    EXPECT_EQ(guard.cachedModelWarning("uptime"), std::nullopt);
    EXPECT_EQ(guard.modelStatusText(), "недоступна");
}
