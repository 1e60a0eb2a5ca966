#pragma once

#include "app/vault/LocalFile.h"
#include "app/vault/Surroundings.h"
#include "app/vault/SyncClient.h"
#include "app/vault/VaultData.h"
#include "platform/BootClock.h"
#include "platform/Notifier.h"
#include "platform/Settings.h"

#include <expected>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace tidewell {

/// What the sync line shows.
struct SyncState {
    enum class Kind {
        ok,
        failed,
        off,  ///< switched off, or without a usable server address
        idle, ///< possible, but nothing was synchronised since the vault was opened
        syncing,
        needsAccount,
    };

    Kind kind = Kind::off;
    Timestamp time{};   ///< with `ok`: when
    std::string text{}; ///< with `failed`: why, for the user

    bool operator==(const SyncState&) const = default;
};

/// The one owner of the vault in the running program. For the main thread.
class VaultStore {
  public:
    enum class Phase {
        setup, ///< no vault here yet
        locked,
        unlocked,
    };

    /// Reads the vault's file. One that can't be read leads to `setup` and is named in `lastError`.
    VaultStore(const Surroundings& surroundings, platform::Settings& settings);
    VaultStore(const VaultStore&) = delete;
    VaultStore& operator=(const VaultStore&) = delete;

    Phase phase() const { return phase_; }
    /// Empty unless the vault is unlocked.
    const VaultData& data() const { return data_; }
    const SyncState& syncState() const { return syncState_; }
    /// Why the vault could not be read or saved, for the user.
    const std::optional<std::string>& lastError() const { return lastError_; }
    /// After any of the above has changed.
    platform::Notifier<> changed;

    platform::Settings& settings() const { return settings_; }
    /// The vault's file as last read or written.
    const std::optional<LocalFile>& local() const { return local_; }

    /// An idle vault locks itself; to be called for what the user does. Sleep counts as idle time.
    void noteActivity() { lastActivity_ = platform::BootClock::now(); }
    platform::BootClock::time_point lastActivity() const { return lastActivity_; }

    /// Without what was deleted, in stored order.
    std::vector<HostEntry> visibleHosts() const;
    std::vector<SSHKeyEntry> visibleKeys() const;
    std::vector<SnippetEntry> visibleSnippets() const;

    std::expected<void, VaultError> openLocal(const MasterKeys& keys);

    /// To be done before a new vault is written or registered: a file that could not be read may be the only
    /// copy of someone's keys, so it moves out of the way and keeps its content.
    std::expected<void, VaultError> setDamagedFileAside();

    enum class Change { edit, sync };
    /// Seals the open vault into its file. A failure ends up in `lastError`.
    void persist(Change change);

    /// None when the server's address is unusable. Plain http needs TIDEWELL_ALLOW_HTTP=1 in the environment.
    std::optional<SyncClient> makeSyncClient(std::string_view email) const;

  private:
    std::expected<void, VaultError> writeLocalFile() const;

    std::filesystem::path file_;
    platform::Settings& settings_;
    Phase phase_ = Phase::setup;
    VaultData data_;
    SyncState syncState_;
    std::optional<std::string> lastError_;
    std::optional<MasterKeys> keys_; ///< exactly while the vault is unlocked
    std::optional<LocalFile> local_;
    platform::BootClock::time_point lastActivity_ = platform::BootClock::now();
};

} // namespace tidewell
