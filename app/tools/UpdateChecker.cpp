#include "app/tools/UpdateChecker.h"

#include "app/sessions/SSHLaunch.h"
#include "app/tools/HostRoute.h"
#include "app/tools/PackageUpdates.h"
#include "platform/BackgroundJob.h"

#include <algorithm>

namespace tidewell {

namespace {

using namespace std::chrono_literals;

constexpr platform::Duration longestCount = 2min; // dnf may have to fetch its lists first
constexpr auto longestUpgrade = 1h;

// All keys but those on tokens: nobody would know why one wants to be touched. An RSA key signs in the first
// way that the server knows, and it may accept no other than SHA-512.
constexpr const char* silentOptions[] = {"BatchMode=yes", "ConnectTimeout=10", "PermitLocalCommand=no",
                                         "PubkeyAcceptedAlgorithms=rsa-sha2-512*,rsa-*,ssh-*,ecdsa-*"};

// What the person's settings may add for a shell is in the way of a quick question. An agent would end with
// it, though the server's ~/.ssh/rc may have led the person's tmux there.
constexpr const char* plainOptions[] = {"RequestTTY=no", "RemoteCommand=none", "ClearAllForwardings=yes",
                                        "ForwardAgent=no", "ControlMaster=no"};

/// The jump host's ssh is a program of its own, and would ask for a password in a window.
void silenceProxy(std::string& option) {
    constexpr std::string_view start = "ProxyCommand='ssh'";
    if (!option.starts_with(start)) return;
    std::string silent;
    for (const char* one : silentOptions) silent += " '-o' '" + std::string(one) + "'";
    option.insert(start.size(), silent);
}

/// A login there wants a password, or a touch of the token that has the key.
bool wantsThePerson(const HostEntry* host, const VaultData& vault) {
    if (!host) return false;
    const SSHKeyEntry* key = keyOf(*host, vault);
    return host->auth == AuthMethod::password || (key && KeyTools::isOnToken(key->publicKey));
}

} // namespace

UpdateChecker::UpdateChecker(const Surroundings& surroundings, VaultStore& store, const AgentManager& agent,
                             std::shared_ptr<platform::Queue> mainQueue)
    : store_(store),
      agent_(agent),
      mainQueue_(std::move(mainQueue)),
      counts_(surroundings, "updates.json", store) {}

platform::HelperProgram::Command UpdateChecker::counting(const HostEntry& host, const VaultData& vault,
                                                         const AgentManager& agent) {
    SSHLaunch launch = sshLaunch(host, vault, agent);
    for (std::string& argument : launch.args) silenceProxy(argument);
    std::vector<std::string> arguments;
    const auto add = [&](const char* option) { arguments.insert(arguments.end(), {"-o", option}); };
    for (const char* option : silentOptions) add(option);
    for (const char* option : plainOptions) add(option);
    arguments.insert(arguments.end(), launch.args.begin(), launch.args.end());
    arguments.push_back(packages::countCommand());

    // Without a display no ssh can open a window, not even that of a jump host from the person's settings.
    std::erase_if(launch.env, [](const std::string& entry) { return entry.starts_with("DISPLAY="); });
    return {launch.executable, std::move(arguments), std::move(launch.env)};
}

bool UpdateChecker::isRefusal(const platform::HelperProgram::Result& result) {
    constexpr int failedSsh = 255;
    constexpr std::string_view refusals[] = {"Permission denied", "Too many authentication failures",
                                             "exec request failed"};
    if (result.status != failedSsh) return result.status >= 0 && result.status != packages::failedCount;
    return std::ranges::any_of(refusals, [&](auto words) { return result.output.contains(words); });
}

bool UpdateChecker::mayAsk(const HostEntry& host) const {
    if (store_.phase() != VaultStore::Phase::unlocked) return false; // the agent has no keys
    const VaultData& vault = store_.data();
    return !wantsThePerson(&host, vault) && !wantsThePerson(jumpHostOf(host, vault), vault);
}

void UpdateChecker::checkAfterLogin(const HostEntry& host) {
    if (!counts_.isFresh(host) && !running_.contains(host.id)) check(host);
}

void UpdateChecker::check(const HostEntry& host) {
    running_.erase(host.id);
    if (!mayAsk(host)) return counts_.set(host.id, {});
    const std::weak_ptr run = running_[host.id] = std::make_shared<char>();
    const HostEntry asked{.id = host.id, .updatedAt = host.updatedAt}; // a lock must not leave its password
    platform::runInBackground(
        "updates", [this, run, queue = mainQueue_, asked, command = counting(host, store_.data(), agent_)] {
            const auto result = platform::HelperProgram::run(command, longestCount);
            queue->async(
                [this, run, asked, isRefused = isRefusal(result), count = packages::countIn(result.output)] {
                    if (run.expired()) return;
                    running_.erase(asked.id);
                    const bool mayBeUpgrading = timestampNow() - upgradedAt_[asked.id] < longestUpgrade;
                    if (count ? !mayBeUpgrading : isRefused)
                        counts_.note(asked, count.value_or(0));
                    else // the next login may have more luck
                        counts_.set(asked.id, count ? HostNumbers::Numbers{*count} : HostNumbers::Numbers());
                });
        });
}

void UpdateChecker::expectUpgrade(const platform::Uuid& host) {
    upgradedAt_[host] = timestampNow();
    if (const auto count = updates(host)) counts_.set(host, {*count});
}

std::optional<std::int64_t> UpdateChecker::updates(const platform::Uuid& host) const {
    const auto count = counts_[host];
    return count.empty() ? std::nullopt : std::optional(count.front());
}

std::string UpdateChecker::upgradeCommand() {
    return packages::upgradeCommand();
}

std::string UpdateChecker::upgradeTitle(const HostEntry& host) {
    return "Обновление: " + nameOf(host);
}

} // namespace tidewell
