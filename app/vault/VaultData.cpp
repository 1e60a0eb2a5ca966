#include "app/vault/VaultData.h"

#include "platform/Text.h"

#include <algorithm>

namespace tidewell {

Timestamp timestampNow() {
    return std::chrono::round<std::chrono::milliseconds>(std::chrono::system_clock::now());
}

namespace {

template <typename Entry>
void upsert(std::vector<Entry>& entries, Entry entry) {
    const auto stored = std::ranges::find(entries, entry.id, &Entry::id);
    if (stored == entries.end()) {
        entries.push_back(std::move(entry));
    } else {
        *stored = std::move(entry);
    }
}

template <typename Entry>
void tombstone(std::vector<Entry>& entries, const platform::Uuid& id, Timestamp stamp) {
    const auto stored = std::ranges::find(entries, id, &Entry::id);
    if (stored != entries.end()) *stored = Entry{.id = id, .updatedAt = stamp, .deleted = true};
}

template <typename Entry, typename... Fields>
Entry changed(Entry entry, const Entry& before, const Entry& after, Fields Entry::*... fields) {
    const auto take = [&](auto field) {
        if (after.*field != before.*field) entry.*field = after.*field;
    };
    (take(fields), ...);
    return entry;
}

/// An editor may have taken away the blanks around it.
bool hasSameKey(const SSHKeyEntry& one, const SSHKeyEntry& other) {
    constexpr std::string_view blanks = " \t\r\n";
    return platform::trimmed(one.privateKey, blanks) == platform::trimmed(other.privateKey, blanks);
}

} // namespace

std::string_view nameOf(AuthMethod method) {
    switch (method) {
    case AuthMethod::key: return "key";
    case AuthMethod::password: return "password";
    case AuthMethod::agent: break;
    }
    return "agent";
}

std::optional<AuthMethod> authMethodNamed(std::string_view name) {
    const auto* method = std::ranges::find(authMethods, name, nameOf);
    return method == std::end(authMethods) ? std::nullopt : std::optional(*method);
}

std::string HostEntry::displayAddress() const {
    std::string address = username.empty() ? "" : username + "@";
    address += hostname;
    if (port != 22) address += ":" + std::to_string(port);
    return address;
}

HostEntry withChange(HostEntry entry, const HostEntry& before, const HostEntry& after) {
    return changed(std::move(entry), before, after, &HostEntry::label, &HostEntry::group,
                   &HostEntry::hostname, &HostEntry::port, &HostEntry::username, &HostEntry::auth,
                   &HostEntry::keyId, &HostEntry::password, &HostEntry::jumpHostId, &HostEntry::notes,
                   &HostEntry::color);
}

/// Where the key itself was replaced, the passphrase and the public key are those that belong to it.
SSHKeyEntry withChange(const SSHKeyEntry& entry, const SSHKeyEntry& before, const SSHKeyEntry& after) {
    SSHKeyEntry result = changed(entry, before, after, &SSHKeyEntry::name, &SSHKeyEntry::privateKey,
                                 &SSHKeyEntry::passphrase, &SSHKeyEntry::publicKey);
    if (hasSameKey(entry, after)) return result;
    const SSHKeyEntry& latest = hasSameKey(before, after) ? entry : after;
    result.privateKey = latest.privateKey;
    result.passphrase = latest.passphrase;
    result.publicKey = latest.publicKey;
    return result;
}

SnippetEntry withChange(SnippetEntry entry, const SnippetEntry& before, const SnippetEntry& after) {
    return changed(std::move(entry), before, after, &SnippetEntry::name, &SnippetEntry::command);
}

Timestamp VaultData::nextStamp(const platform::Uuid& id) const {
    Timestamp stamp = timestampNow();
    const auto passOver = [&](const auto& entries) {
        for (const auto& entry : entries)
            if (entry.id == id) stamp = std::max(stamp, entry.updatedAt + std::chrono::milliseconds(1));
    };
    passOver(hosts);
    passOver(keys);
    passOver(snippets);
    return stamp;
}

void VaultData::upsertHost(HostEntry host) {
    upsert(hosts, std::move(host));
}

void VaultData::upsertKey(SSHKeyEntry key) {
    upsert(keys, std::move(key));
}

void VaultData::upsertSnippet(SnippetEntry snippet) {
    upsert(snippets, std::move(snippet));
}

void VaultData::tombstoneHost(const platform::Uuid& id) {
    tombstone(hosts, id, nextStamp(id));
}

void VaultData::tombstoneKey(const platform::Uuid& id) {
    tombstone(keys, id, nextStamp(id));
    for (HostEntry& host : hosts) {
        if (host.keyId != id) continue;
        host.keyId.reset();
        // No person changed the server: one who did so elsewhere, or deleted it, goes first.
        host.updatedAt += std::chrono::milliseconds(1);
    }
}

void VaultData::tombstoneSnippet(const platform::Uuid& id) {
    tombstone(snippets, id, nextStamp(id));
}

void VaultData::purgeTombstones(Timestamp now) {
    const Timestamp cutoff = now - std::chrono::days(180);
    const auto isOld = [&](const auto& entry) { return entry.deleted && entry.updatedAt < cutoff; };
    std::erase_if(hosts, isOld);
    std::erase_if(keys, isOld);
    std::erase_if(snippets, isOld);
}

} // namespace tidewell
