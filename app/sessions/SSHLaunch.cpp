#include "app/sessions/SSHLaunch.h"

#include "engine/terminal/ChildEnvironment.h"

#include <algorithm>
#include <cstdlib>

namespace tidewell {

namespace {

using Texts = std::vector<std::string>;

/// The entry with this id that is not deleted.
template <typename Entry>
const Entry* visible(const std::vector<Entry>& entries, const std::optional<platform::Uuid>& id) {
    const auto found =
        std::ranges::find_if(entries, [&](const Entry& entry) { return !entry.deleted && entry.id == id; });
    return found == entries.end() ? nullptr : &*found;
}

void append(Texts& texts, Texts more) {
    std::ranges::move(more, std::back_inserter(texts));
}

/// One word for the shell that runs the proxy command; ssh replaces "%" sequences before.
std::string shellWord(std::string_view word) {
    std::string result = "'";
    for (const char character : word) {
        if (character == '\'')
            result += "'\\''";
        else if (character == '%')
            result += "%%";
        else
            result += character;
    }
    return result + "'";
}

/// Lets the jump host pass the connection on to the target.
std::string proxyCommand(const HostEntry& jumpHost, const HostEntry& target, const VaultData& vault,
                         const AgentManager& agent) {
    const bool isIPv6 = target.hostname.contains(':');
    std::string command = std::string("'ssh' '-W' ") + (isIPv6 ? "'[%h]:%p'" : "%h:%p");
    Texts words{"-p", std::to_string(jumpHost.port)};
    append(words, identityOptions(jumpHost, vault, agent));
    const std::string destination = sshDestination(jumpHost);
    if (destination.starts_with('-')) words.push_back("--"); // or it would be read as an option
    words.push_back(destination);
    for (const std::string& word : words) command += " " + shellWord(word);
    return "ProxyCommand=" + command;
}

Texts arguments(const HostEntry& host, const VaultData& vault, const AgentManager& agent,
                const std::optional<std::string>& command) {
    Texts args{"-o", "ServerAliveInterval=30", "-o", "ServerAliveCountMax=4",
               "-p", std::to_string(host.port)};
    if (command) args.push_back("-t");
    append(args, identityOptions(host, vault, agent));
    if (const HostEntry* jumpHost = jumpHostOf(host, vault))
        append(args, {"-o", proxyCommand(*jumpHost, host, vault, agent)});

    const std::string destination = sshDestination(host);
    // Options may stand on either side of the destination.
    if (destination.starts_with('-') || (command && command->starts_with('-'))) args.push_back("--");
    args.push_back(destination);
    if (command) args.push_back(*command);
    return args;
}

Texts environment() {
    Texts env = cobaltine::getEnvironmentVariables("xterm-256color", true);
    env.push_back(*std::ranges::find_if(env, [](const auto& entry) { return entry.starts_with("LANG="); }));
    env.push_back("LC_CTYPE=C.UTF-8");
    for (const char* name : {"HOME", "USER"})
        if (const char* value = std::getenv(name)) env.push_back(std::string(name) + "=" + value);
    env.push_back("PATH=/usr/bin:/bin:/usr/sbin:/sbin");
    return env;
}

} // namespace

SSHLaunch sshLaunch(const HostEntry& host, const VaultData& vault, const AgentManager& agent,
                    const std::optional<std::string>& command) {
    SSHLaunch launch{
        .executable = "/usr/bin/ssh",
        .args = arguments(host, vault, agent, command),
        .env = environment(),
    };
    for (const HostEntry* one : {jumpHostOf(host, vault), &host}) {
        const SSHKeyEntry* key = one ? keyOf(*one, vault) : nullptr;
        if (!key || std::ranges::count(launch.keys, key->id) > 0) continue;
        launch.keys.push_back(key->id);
    }
    return launch;
}

std::vector<std::string> identityOptions(const HostEntry& host, const VaultData& vault,
                                         const AgentManager& agent) {
    switch (host.auth) {
    case AuthMethod::key: {
        const SSHKeyEntry* key = keyOf(host, vault);
        if (!key) return {};
        return {"-i", agent.publicKeyFile(key->id),         "-o", "IdentitiesOnly=yes",
                "-o", "IdentityAgent=" + agent.socketPath()};
    }
    case AuthMethod::password:
        return {"-o", "PreferredAuthentications=keyboard-interactive,password", "-o",
                "PubkeyAuthentication=no"};
    case AuthMethod::agent: return {};
    }
    return {};
}

const HostEntry* jumpHostOf(const HostEntry& host, const VaultData& vault) {
    const HostEntry* jumpHost = visible(vault.hosts, host.jumpHostId);
    return jumpHost && jumpHost->id != host.id ? jumpHost : nullptr;
}

const SSHKeyEntry* keyOf(const HostEntry& host, const VaultData& vault) {
    return host.auth == AuthMethod::key ? visible(vault.keys, host.keyId) : nullptr;
}

std::string sshDestination(const HostEntry& host) {
    return host.username.empty() ? host.hostname : host.username + "@" + host.hostname;
}

} // namespace tidewell
