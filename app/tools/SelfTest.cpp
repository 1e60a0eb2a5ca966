#include "app/tools/SelfTest.h"

#include "app/sessions/AgentManager.h"
#include "app/sessions/CommandGuard.h"
#include "app/tools/CheckReport.h"
#include "app/vault/LocalFile.h"
#include "app/vault/SyncRecord.h"
#include "engine/model/Color.h"
#include "engine/model/TerminalLock.h"
#include "platform/Regex.h"
#include "platform/SerialQueue.h"
#include "platform/Text.h"

#include <thread>

namespace tidewell {

namespace {

using namespace platform;

bool queueKeepsOrder() {
    SerialQueue queue("selftest");
    std::string order;
    queue.async([&] { order += 'a'; });
    queue.sync([&] { order += 'b'; });
    queue.after(1ms, [&] { order += 'c'; });
    while (queue.sync([&] { return order.size(); }) < 3) std::this_thread::sleep_for(1ms);
    return order == "abc";
}

bool expressionsFindCyrillic() {
    const auto expression = Regex::compile("пароль.*:", {.caseInsensitive = true});
    return expression && expression->matcher(utf16FromUtf8("Введите ПАРОЛЬ root:")).find();
}

bool lockAdmitsOneAtATime() {
    cobaltine::TerminalLock lock;
    int count = 0;
    const auto work = [&] {
        for (int i = 0; i < 10'000; ++i) lock.withLock([&] { ++count; });
    };
    std::thread other(work);
    work();
    other.join();
    return count == 20'000;
}

bool paletteHas256Colors() {
    const auto palette = cobaltine::Color::xtermAnsi256Palette(cobaltine::Color::terminalAppColors);
    return palette.size() == 256 && palette[196].formatted() == "rgb:ffff/0000/0000";
}

bool keysSealAndOpen() {
    const auto salt = MasterKeys::newSalt();
    if (!salt) return false;
    const auto keys = MasterKeys::derive("пароль", *salt, 1000);
    if (!keys) return false;
    const VaultData vault{.hosts = {{.hostname = "10.0.0.5"}}};
    const auto box = keys->seal(vault);
    return box && keys->open(*box) == vault;
}

bool vaultFileOpens() {
    const auto file = LocalFile::fromJson(
        R"({"salt":"AAECAwQFBgcICQoLDA0ODw==","iterations":1000,"blob":"AAECAwQFBgcICQoLmA2at6F8euXytJW2ws7USrz6)"
        R"(N0NutdrlTbDd3f4ZGgcb0rp8zDi9ubalPpsAS8VqB7z3BmIWKKFui0bps/khHlHHabu/0XlvB51ld943K0lZRB9cYiIIa2OgTpsqYJseFvM8)"
        R"(M/+nje8hbNyLBQ==","remoteRev":0,"dirty":false})");
    if (!file) return false;
    const auto keys = file->deriveKeys("silver maple lanterns");
    if (!keys) return false;
    const auto vault = file->open(*keys);
    return vault && vault->hosts.size() == 1 && vault->hosts[0].displayAddress() == "10.0.0.5";
}

bool laterChangeWins() {
    const HostEntry host{.label = "old"};
    HostEntry changed = host;
    changed.label = "new";
    changed.updatedAt += 1ms;
    const std::vector<HostEntry> expected{changed};
    return merge<HostEntry>({host}, {changed}) == expected && merge<HostEntry>({changed}, {host}) == expected;
}

bool guardHoldsDangerBack() {
    const auto warning = CommandGuard::check("sudo rm -rf /etc");
    return warning && warning->level == CommandWarning::Level::danger &&
           !CommandGuard::check("rm -rf ./build");
}

bool keyToolsMakeKeys() {
    const FreshSurroundings surroundings;
    const auto pair = KeyTools::generateEd25519Key("selftest");
    return pair && !KeyTools::isEncrypted(pair->privateKey) &&
           KeyTools(surroundings->askpassProgram).derivePublicKey(pair->privateKey, "") == pair->publicKey;
}

bool agentHoldsKeys() {
    const FreshSurroundings surroundings;
    const auto pair = KeyTools::generateEd25519Key("selftest");
    if (!pair) return false;
    AgentManager agent(*surroundings);
    agent.sync({{.privateKey = pair->privateKey, .publicKey = pair->publicKey}});
    agent.queue().sync([] {});
    const auto list = HelperProgram::run({.path = "/usr/bin/ssh-add",
                                          .arguments = {"-L"},
                                          .environment = {"SSH_AUTH_SOCK=" + agent.socketPath()}},
                                         10s);
    return list.output == pair->publicKey + "\n";
}

const SelfTest::Check checks[] = {
    {"queue", queueKeepsOrder},
    {"regular expressions", expressionsFindCyrillic},
    {"terminal lock", lockAdmitsOneAtATime},
    {"palette", paletteHas256Colors},
    {"derive, seal and open", keysSealAndOpen},
    {"read a vault file", vaultFileOpens},
    {"merge", laterChangeWins},
    {"guard table", guardHoldsDangerBack},
    {"key tools", keyToolsMakeKeys},
    {"agent", agentHoldsKeys},
};

} // namespace

bool SelfTest::run() {
    return run(checks);
}

bool SelfTest::run(std::span<const Check> list) {
    CheckReport report("selftest");
    for (const Check& check : list) report.check(check.label, check.passes());
    return report.finish();
}

} // namespace tidewell
