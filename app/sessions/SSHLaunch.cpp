#include "app/sessions/SSHLaunch.h"

#include "engine/terminal/ChildEnvironment.h"

#include <algorithm>
#include <cstdlib>

namespace tidewell {

namespace {

using Texts = std::vector<std::string>;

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

bool followsSettings(const HostEntry& host) {
    return host.auth == AuthMethod::agent;
}

/// Others may share the way over the jump host only where ssh's settings keep a shared connection. Else it
/// would end with the tab that opened it, and end theirs.
std::string sharing(const std::string& jumpHost) {
    return "$('ssh' '-G' " + jumpHost +
           " 2>/dev/null | grep -q '^controlpersist no' && echo '-oControlMaster=no')";
}

/// Lets the jump host pass the connection on to the target.
std::string proxyCommand(const HostEntry& jumpHost, const HostEntry& target, const VaultData& vault,
                         const AgentManager& agent) {
    const bool isIPv6 = target.hostname.contains(':');
    std::string destination = shellWord(sshDestination(jumpHost));
    if (destination.starts_with("'-")) destination.insert(0, "'--' "); // or it would be read as an option
    std::string command = "'ssh' " + sharing(destination) + " '-W' " + (isIPv6 ? "'[%h]:%p'" : "%h:%p");
    Texts options = portOption(jumpHost);
    append(options, identityOptions(jumpHost, vault, agent));
    for (const std::string& option : options) command += " " + shellWord(option);
    return "ProxyCommand=" + command + " " + destination;
}

Texts arguments(const HostEntry& host, const VaultData& vault, const AgentManager& agent,
                const std::optional<std::string>& command) {
    Texts args{"-o", "ServerAliveInterval=30", "-o", "ServerAliveCountMax=4"};
    append(args, portOption(host));
    if (command) append(args, {"-t", "-o", "RemoteCommand=none"}); // ssh refuses to run two
    append(args, identityOptions(host, vault, agent));
    if (const HostEntry* jumpHost = jumpHostOf(host, vault)) {
        append(args, {"-o", proxyCommand(*jumpHost, host, vault, agent)});
        // The way over the jump host ends with the tab that opened it, and all that share its connection.
        append(args, {"-o", "ControlMaster=no"});
        // The person's agent is there for the jump host's login alone.
        if (!followsSettings(host) && followsSettings(*jumpHost)) append(args, {"-o", "ForwardAgent=no"});
    }

    const std::string destination = sshDestination(host);
    // Options may stand on either side of the destination.
    if (destination.starts_with('-') || (command && command->starts_with('-'))) args.push_back("--");
    args.push_back(destination);
    if (command) args.push_back(*command);
    return args;
}

/// Only who logs in by the person's settings gets the use of the person's agent.
Texts environment(const HostEntry& host, const VaultData& vault) {
    Texts env = sshEnvironment();
    const HostEntry* jumpHost = jumpHostOf(host, vault);
    if (!followsSettings(host) && !(jumpHost && followsSettings(*jumpHost)))
        std::erase_if(env, [](const std::string& entry) { return entry.starts_with("SSH_AUTH_SOCK="); });
    return env;
}

std::string passphraseNotice(const SSHKeyEntry& key) {
    const std::string name = key.name.empty() ? "без названия" : "«" + key.name + "»";
    return "Ключ " + name + " закрыт паролем. Введите этот пароль в разделе «Ключи».\r\n";
}

} // namespace

SSHLaunch sshLaunch(const HostEntry& host, const VaultData& vault, const AgentManager& agent,
                    const std::optional<std::string>& command) {
    SSHLaunch launch{
        .executable = "/usr/bin/ssh",
        .args = arguments(host, vault, agent, command),
        .env = environment(host, vault),
    };
    for (const HostEntry* one : {jumpHostOf(host, vault), &host}) {
        const SSHKeyEntry* key = one ? keyOf(*one, vault) : nullptr;
        if (!key || std::ranges::count(launch.keys, key->id) > 0) continue;
        launch.keys.push_back(key->id);
        if (lacksPassphrase(*key)) launch.notice += passphraseNotice(*key);
    }
    return launch;
}

std::vector<std::string> sshEnvironment() {
    Texts env = cobaltine::getEnvironmentVariables("xterm-256color", true);
    env.push_back(*std::ranges::find_if(env, [](const auto& entry) { return entry.starts_with("LANG="); }));
    env.push_back("LC_CTYPE=C.UTF-8");
    // ssh needs some itself, and ends when its settings name one that is missing.
    for (const char* name : {"HOME", "USER", "XDG_RUNTIME_DIR", "XDG_CONFIG_HOME", "XDG_DATA_HOME",
                             "XDG_STATE_HOME", "XDG_CACHE_HOME", "XAUTHORITY", "KRB5CCNAME", "SSH_AUTH_SOCK"})
        if (const char* value = std::getenv(name)) env.push_back(std::string(name) + "=" + value);
    const char* path = std::getenv("PATH");
    env.push_back(std::string("PATH=") + (path ? path : "/usr/bin:/bin:/usr/sbin:/sbin"));
    return env;
}

std::vector<std::string> portOption(const HostEntry& host) {
    if (followsSettings(host) && host.port == 22) return {};
    return {"-p", std::to_string(host.port)};
}

std::vector<std::string> identityOptions(const HostEntry& host, const VaultData& vault,
                                         const AgentManager& agent) {
    switch (host.auth) {
    case AuthMethod::key: {
        const SSHKeyEntry* key = keyOf(host, vault);
        if (!key) return {};
        return {"-i", agent.publicKeyFile(key->id),
                "-o", "IdentitiesOnly=yes",
                "-o", "IdentityAgent=" + agent.socketPath(),
                "-o", "ForwardAgent=no"}; // or the host could use every key of the vault
    }
    case AuthMethod::password:
        return {"-o", "PreferredAuthentications=keyboard-interactive,password", "-o",
                "PubkeyAuthentication=no"};
    case AuthMethod::agent: return {};
    }
    return {};
}

const SSHKeyEntry* keyOf(const HostEntry& host, const VaultData& vault) {
    return host.auth == AuthMethod::key ? visibleEntry(vault.keys, host.keyId) : nullptr;
}

bool lacksPassphrase(const SSHKeyEntry& key) {
    return key.passphrase.empty() && KeyTools::isEncrypted(key.privateKey);
}

const HostEntry* jumpHostOf(const HostEntry& host, const VaultData& vault) {
    const HostEntry* jumpHost = visibleEntry(vault.hosts, host.jumpHostId);
    return jumpHost && jumpHost->id != host.id ? jumpHost : nullptr;
}

std::string sshDestination(const HostEntry& host) {
    return host.username.empty() ? host.hostname : host.username + "@" + host.hostname;
}

} // namespace tidewell
