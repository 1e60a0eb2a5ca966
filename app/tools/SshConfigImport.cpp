#include "app/tools/SshConfigImport.h"

#include "app/tools/Wording.h"
#include "platform/Text.h"

#include <algorithm>
#include <charconv>
#include <functional>

namespace tidewell {

namespace {

using Server = SshConfigReading::Server;
using platform::Uuid;

/// What the vault holds itself, what the program sets itself, and what differs by its nature.
const std::vector<std::string_view> heldElsewhere{
    "host",           "hostname",
    "user",           "port",
    "identityfile",   "proxyjump",
    "controlpath",    "serveralivecountmax",
    "identitiesonly", "serveraliveinterval",
};

std::int64_t portFrom(std::string_view text) {
    std::int64_t port = 22;
    std::from_chars(text.data(), text.data() + text.size(), port);
    return port;
}

/// Who has typed no name logs in by that of this machine.
const std::string& userOf(const HostEntry& host, const std::string& localUser) {
    return host.username.empty() ? localUser : host.username;
}

/// "user@host:port" as ssh names a jump host; an address with colons stands in brackets.
struct Jump {
    explicit Jump(std::string_view text) {
        if (const std::size_t at = text.rfind('@'); at != std::string_view::npos) {
            user = text.substr(0, at);
            text.remove_prefix(at + 1);
        }
        if (const std::size_t colon = text.rfind(':');
            colon != std::string_view::npos && !text.ends_with(']')) {
            port = portFrom(text.substr(colon + 1));
            text = text.substr(0, colon);
        }
        host = platform::trimmed(text, "[]");
    }

    /// What isn't said is as the host has it when it was called by its name, else as usual.
    bool leadsTo(const HostEntry& entry, const std::string& localUser) const {
        const bool isNamed = entry.label == host;
        if (!isNamed && entry.hostname != host) return false;
        const bool isSameUser =
            (user.empty() && isNamed) || userOf(entry, localUser) == (user.empty() ? localUser : user);
        return isSameUser && port.value_or(isNamed ? entry.port : 22) == entry.port;
    }

    std::string user, host;
    std::optional<std::int64_t> port;
};

class Planner {
  public:
    Planner(const SshConfigReading& reading, const VaultData& vault) : reading_(reading), vault_(vault) {
        for (const Server& server : reading.servers) candidates_.push_back(hostFrom(server));
        // A jump host's own address must be settled before others look for it.
        for (const bool wantsJump : {false, true})
            for (std::size_t i = 0; i < candidates_.size(); ++i)
                if (isDirect(reading.servers[i]) != wantsJump) findWay(candidates_[i], reading.servers[i]);
        settleKnownJumpHosts();
        for (const HostEntry& host : candidates_) addUnlessKnown(host);
        addUsedKeys();
    }

    SshConfigImport result;

  private:
    static bool isDirect(const Server& server) { return server.answer["proxyjump"].empty(); }

    /// The person goes on from this very server, and a key of the vault would end there.
    bool forwardsAgent(const Server& server) const {
        return server.answer["forwardagent"] != "no" && reading_.unnamed["forwardagent"] == "no";
    }

    HostEntry hostFrom(const Server& server) {
        const SshAnswer& answer = server.answer;
        HostEntry host{.label = platform::isValidUtf8(server.name) ? server.name : answer["hostname"],
                       .hostname = answer["hostname"],
                       .port = portFrom(answer["port"]),
                       .username = answer["user"], // on another machine, the person may be called otherwise
                       .auth = AuthMethod::agent};
        if (server.key && !forwardsAgent(server)) {
            host.auth = AuthMethod::key;
            host.keyId = keyId(*server.key);
        }
        return host;
    }

    /// Two names may share a key, and the vault may have it already.
    Uuid keyId(const SshConfigReading::Key& key) {
        const auto text = [](const std::string& key) { return platform::trimmed(key, " \t\r\n"); };
        for (const std::vector<SSHKeyEntry>& keys : {std::cref(vault_.keys), std::cref(newKeys_)})
            for (const SSHKeyEntry& known : keys)
                if (!known.deleted && text(known.privateKey) == text(key.privateKey)) return known.id;
        newKeys_.push_back({.name = key.name, .privateKey = key.privateKey, .publicKey = key.publicKey});
        return newKeys_.back().id;
    }

    /// Where the vault can't hold all that ssh knows of the name, ssh gets the name and finds the rest.
    void findWay(HostEntry& host, const Server& server) const {
        const std::string& jump = server.answer["proxyjump"];
        if (!jump.empty()) host.jumpHostId = jumpHost(jump, host.id);
        const bool findsItsWay = host.jumpHostId || jump == server.plainAnswer["proxyjump"];
        // A pattern that turns names into addresses may take the address for one more name.
        const bool staysItself = server.plainAnswer["hostname"] == host.hostname;
        if (findsItsWay && staysItself && !server.hasMoreKeys && !forwardsAgent(server) &&
            server.answer.equals(server.plainAnswer, heldElsewhere))
            return;
        // The name means nothing on another machine, or without these settings.
        if (host.hostname != server.name) host.notes = "Адрес в ~/.ssh/config: " + host.hostname;
        host.hostname = server.name;
    }

    /// One that is itself behind another would be asked directly, so it is none.
    std::optional<Uuid> jumpHost(const std::string& text, const Uuid& from) const {
        if (text.contains(',')) return std::nullopt;
        const Jump jump(text);
        for (const HostEntry& host : vault_.hosts)
            if (!host.deleted && !host.jumpHostId && jump.leadsTo(host, localUser_)) return host.id;
        for (std::size_t i = 0; i < candidates_.size(); ++i)
            if (isDirect(reading_.servers[i]) && candidates_[i].id != from &&
                jump.leadsTo(candidates_[i], localUser_))
                return candidates_[i].id;
        return std::nullopt;
    }

    /// Servers are also compared by the way to them, so the jump hosts that the vault has come first.
    void settleKnownJumpHosts() {
        for (std::size_t i = 0; i < candidates_.size(); ++i)
            for (const HostEntry& known : vault_.hosts)
                if (isDirect(reading_.servers[i]) && isSame(known, candidates_[i])) {
                    replaceJumpHost(candidates_[i].id, known.id);
                    break;
                }
    }

    void addUnlessKnown(const HostEntry& host) {
        for (const std::vector<HostEntry>& hosts : {std::cref(vault_.hosts), std::cref(result.hosts)})
            for (const HostEntry& known : hosts)
                if (isSame(known, host)) return replaceJumpHost(host.id, known.id);
        result.hosts.push_back(host);
    }

    bool isSame(const HostEntry& known, const HostEntry& host) const {
        if (known.deleted) return false;
        return known.label == host.label ||
               (known.hostname == host.hostname && known.port == host.port &&
                userOf(known, localUser_) == host.username && known.auth == host.auth &&
                known.keyId == host.keyId && known.jumpHostId == host.jumpHostId);
    }

    void replaceJumpHost(Uuid from, Uuid to) {
        for (std::vector<HostEntry>& hosts : {std::ref(candidates_), std::ref(result.hosts)})
            for (HostEntry& host : hosts)
                if (host.jumpHostId == from) host.jumpHostId = to;
    }

    void addUsedKeys() {
        for (SSHKeyEntry& key : newKeys_)
            if (std::ranges::count(result.hosts, key.id, &HostEntry::keyId) > 0)
                result.keys.push_back(std::move(key));
    }

    const SshConfigReading& reading_;
    const std::string localUser_ = reading_.defaults["user"];
    const VaultData& vault_;
    std::vector<HostEntry> candidates_; ///< one for each server that was read
    std::vector<SSHKeyEntry> newKeys_;
};

} // namespace

SshConfigImport SshConfigImport::from(const SshConfigReading& reading, const VaultData& vault) {
    SshConfigImport import = Planner(reading, vault).result;
    import.problem = reading.problem;
    return import;
}

SshConfigImport SshConfigImport::into(VaultStore& store, const SshConfigReading& reading) {
    if (store.phase() != VaultStore::Phase::unlocked) return {.problem = "хранилище заблокировано"};
    SshConfigImport import = from(reading, store.data());
    store.mutate([&](VaultData& vault) {
        for (const HostEntry& host : import.hosts) vault.upsertHost(host);
        for (const SSHKeyEntry& key : import.keys) vault.upsertKey(key);
    });
    return import;
}

std::string SshConfigImport::summary() const {
    if (!problem.empty()) return "Импорт не удался: " + problem;
    if (hosts.empty()) return "В ~/.ssh/config нет новых серверов";
    std::string line = "Добавлено: " + counted(static_cast<std::int64_t>(hosts.size()), noun::server);
    if (!keys.empty()) line += ", " + counted(static_cast<std::int64_t>(keys.size()), noun::key);
    std::vector<std::string> locked;
    for (const SSHKeyEntry& key : keys)
        if (KeyTools::isEncrypted(key.privateKey)) locked.push_back(key.name);
    if (locked.empty()) return line;
    line += locked.size() == 1 ? ". Введите пароль ключа" : ". Введите пароли ключей";
    return line + " в разделе «Ключи»: " + listed(locked, noun::key);
}

} // namespace tidewell
