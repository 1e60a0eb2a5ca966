#pragma once

#include "platform/Uuid.h"

#include <algorithm>
#include <chrono>
#include <cstdint>
#include <expected>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace tidewell {

/// The time of a change, in whole milliseconds: so it survives being written and read.
using Timestamp = std::chrono::sys_time<std::chrono::milliseconds>;
Timestamp timestampNow();

/// How a session proves to a host who the user is.
enum class AuthMethod { key, password, agent };
inline constexpr AuthMethod authMethods[] = {AuthMethod::key, AuthMethod::password, AuthMethod::agent};

std::string_view nameOf(AuthMethod method);
std::optional<AuthMethod> authMethodNamed(std::string_view name);

/// One server. A new one has a fresh id and counts as changed now.
struct HostEntry {
    platform::Uuid id = platform::Uuid::random();
    std::string label{};
    std::string group{};
    std::string hostname{};
    std::int64_t port = 22;
    std::string username{}; ///< empty lets ssh choose
    AuthMethod auth = AuthMethod::key;
    std::optional<platform::Uuid> keyId{};
    std::string password{}; ///< for `AuthMethod::password` the login password, else one for sudo
    std::optional<platform::Uuid> jumpHostId{};
    std::string notes{};
    std::string color{};
    Timestamp updatedAt = timestampNow();
    bool deleted = false;

    bool operator==(const HostEntry&) const = default;

    /// "user@host:port", without the parts that go without saying.
    std::string displayAddress() const;
};

struct SSHKeyEntry {
    platform::Uuid id = platform::Uuid::random();
    std::string name{};
    std::string privateKey{}; ///< OpenSSH text
    std::string passphrase{};
    std::string publicKey{}; ///< OpenSSH line
    Timestamp updatedAt = timestampNow();
    bool deleted = false;

    bool operator==(const SSHKeyEntry&) const = default;
};

/// A command kept for use in a terminal.
struct SnippetEntry {
    platform::Uuid id = platform::Uuid::random();
    std::string name{};
    std::string command{};
    Timestamp updatedAt = timestampNow();
    bool deleted = false;

    bool operator==(const SnippetEntry&) const = default;
};

/// The entry with what differs between two other versions of it. Its id, time and deletion stay.
HostEntry withChange(HostEntry entry, const HostEntry& before, const HostEntry& after);
SSHKeyEntry withChange(const SSHKeyEntry& entry, const SSHKeyEntry& before, const SSHKeyEntry& after);
SnippetEntry withChange(SnippetEntry entry, const SnippetEntry& before, const SnippetEntry& after);

/// The entry with this id, unless it is deleted.
template <typename Entry>
const Entry* visibleEntry(const std::vector<Entry>& entries, const std::optional<platform::Uuid>& id) {
    const auto found =
        std::ranges::find_if(entries, [&](const Entry& entry) { return !entry.deleted && entry.id == id; });
    return found == entries.end() ? nullptr : &*found;
}

/// All that the vault protects, in the clear.
///
/// A deleted entry stays in its list as a tombstone, `deleted` and otherwise empty, so that the deletion
/// reaches the other copies of the vault.
struct VaultData {
    std::int64_t version = 1;
    std::vector<HostEntry> hosts{};
    std::vector<SSHKeyEntry> keys{};
    std::vector<SnippetEntry> snippets{};

    bool operator==(const VaultData&) const = default;

    /// Compact JSON with sorted keys.
    std::string json() const;
    /// Lenient: what is missing or of a wrong type takes its default, an entry without a valid id is left
    /// out. Fails, with the reader's own words, only when the text is no JSON object.
    static std::expected<VaultData, std::string> fromJson(std::string_view text);

    /// For a change to the entry with this id, which may be new: now, but later than the stored entry's own,
    /// so that a clock that ran ahead on another machine never swallows the change.
    Timestamp nextStamp(const platform::Uuid& id) const;

    /// In the place of the entry with the same id, or at the end.
    void upsertHost(HostEntry host);
    void upsertKey(SSHKeyEntry key);
    void upsertSnippet(SnippetEntry snippet);

    void tombstoneHost(const platform::Uuid& id);
    /// Hosts that use the key go on without one.
    void tombstoneKey(const platform::Uuid& id);
    void tombstoneSnippet(const platform::Uuid& id);

    /// Forgets the tombstones that are older than 180 days.
    void purgeTombstones(Timestamp now);
};

} // namespace tidewell
