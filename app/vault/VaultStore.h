#pragma once

#include "app/vault/KeyAgent.h"
#include "app/vault/Keychain.h"
#include "app/vault/SyncClient.h"
#include "app/vault/VaultPlace.h"
#include "platform/BootClock.h"
#include "platform/Notifier.h"
#include "platform/OnOwnThread.h"
#include "platform/SerialQueue.h"
#include "platform/Settings.h"

#include <expected>
#include <functional>
#include <memory>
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

    /// Whether there is an account to synchronise with.
    bool isOn() const { return kind != Kind::off && kind != Kind::needsAccount; }
    /// Whether the user can synchronise now.
    bool canStart() const { return kind == Kind::ok || kind == Kind::failed || kind == Kind::idle; }
    bool operator==(const SyncState&) const = default;
};

/// The one owner of the vault in the running program. For the main thread.
///
/// What takes time is a task; nothing stops the user from doing something else meanwhile. A task whose store
/// is gone ends with an exception that nobody needs to catch.
class VaultStore {
  public:
    enum class Phase {
        setup, ///< no vault here yet
        locked,
        unlocked,
    };
    using Outcome = std::expected<void, VaultError>;

    /// What the store works with.
    struct Helpers {
        std::shared_ptr<platform::Queue> mainQueue;
        platform::HttpClient& http;
        KeyAgent& agent;
        FingerprintHardware& fingerprints = FingerprintHardware::ofThisMachine();
        /// For the vault's file alone.
        std::shared_ptr<platform::Queue> disk = std::make_shared<platform::SerialQueue>("tidewell.vault");
        /// How long the main thread waits for that disk.
        platform::Duration patience = std::chrono::seconds(2);
    };

    /// Reads the vault's file. One that can't be read leads to `setup` and is named in `lastError`.
    VaultStore(const Surroundings& surroundings, platform::Settings& settings, Helpers helpers);
    VaultStore(const VaultStore&) = delete;
    VaultStore& operator=(const VaultStore&) = delete;
    ~VaultStore();

    Phase phase() const { return phase_; }
    /// Empty unless the vault is unlocked.
    const VaultData& data() const { return data_; }
    const SyncState& syncState() const { return syncState_; }
    /// Why the vault could not be read or saved, for the user, until it is saved; else what `setAside` tells.
    const std::optional<std::string>& lastError() const { return lastError_ ? lastError_ : setAside_; }
    /// The user has read it. The next failure brings one back.
    void dismissError();
    /// Where the file went that lay at the vault's place and was no copy of it, for the user.
    const std::optional<std::string>& setAside() const { return setAside_; }
    /// After any of the above has changed.
    platform::Notifier<> changed;

    platform::Settings& settings() const { return settings_; }
    /// The vault's file as last read, or as it is to be written.
    const std::optional<LocalFile>& local() const { return local_; }

    /// Without what was deleted, in stored order.
    std::vector<HostEntry> visibleHosts() const;
    std::vector<SSHKeyEntry> visibleKeys() const;
    std::vector<SnippetEntry> visibleSnippets() const;

    // The life of the vault on this machine.

    /// With an e-mail it gets a sync account, else it stays here.
    QCoro::Task<Outcome> create(platform::SecretText password, std::string email = {});
    /// Brings the vault of an account here.
    QCoro::Task<Outcome> connect(std::string email, platform::SecretText password);
    QCoro::Task<Outcome> unlock(platform::SecretText password);
    QCoro::Task<bool> unlockWithTouchID();
    enum class KeySource { password, fingerprint };
    Outcome openLocal(const MasterKeys& keys, KeySource source = KeySource::password);
    void lock();
    /// Forgets the vault on this machine. The server's copy stays. So does the vault when its file can't be
    /// removed.
    Outcome resetLocalCopy();
    /// Whether the server still has this vault's account; it says so without a password. None when it gives
    /// no answer, and has not refused the account before.
    QCoro::Task<std::optional<bool>> isAccountThere() const;

    // The sync account.

    QCoro::Task<Outcome> attachAccount(std::string email);
    /// The server has refused this vault's account, which was deleted elsewhere or went with the server. It
    /// can be attached again.
    bool isAccountLost() const { return isAccountLost_; }
    QCoro::Task<Outcome> deleteAccount();
    QCoro::Task<Outcome> setNotifyHosts(bool notify);
    void setTouchIDEnabled(bool enabled);
    /// Ends when the sync has. While another one runs nothing starts, but one more follows soon.
    QCoro::Task<> syncNow();
    bool isSyncing() const { return isSyncing_; }
    /// To be called when the person has changed whether or where to synchronise.
    void followSyncSettings();

    // Edits. Each is saved at once and synchronised soon; while the vault is not open they do nothing.

    enum class Announcement { none, toTheAccount };
    /// Stamps the host. A new one may be announced to the account's owner.
    void saveHost(HostEntry host, Announcement announcement);
    void deleteHost(const platform::Uuid& id);
    /// Whoever changed the entry stamps it, with `VaultData::nextStamp`.
    void saveKey(SSHKeyEntry key);
    void saveSnippet(SnippetEntry snippet);
    void mutate(const std::function<void(VaultData&)>& change);

    // Time.

    /// An idle vault locks itself; to be called for what the user does. Sleep counts as idle time.
    void noteActivity(platform::BootClock::time_point now = platform::BootClock::now()) {
        lastActivity_ = now;
    }
    platform::BootClock::time_point lastActivity() const { return lastActivity_; }
    /// When something was last typed into any open tab, which keeps the vault open too.
    std::function<platform::BootClock::time_point()> lastSessionInput;
    /// Runs every minute while the vault is open: locks it when it is idle, else keeps the sync going.
    void tick(platform::BootClock::time_point now = platform::BootClock::now());

    enum class Change { edit, sync };
    /// Seals the open vault into its file. A failure ends up in `lastError`.
    void persist(Change change);
    /// Brings a save that has failed to its end, if that is possible by now, and joins the open vault with a
    /// copy at its place that lacks edits. Fails when edits would be lost with the program. For that a disk
    /// gets so many patiences in all, even one that is late already.
    Outcome saveAgain(int patiences = 0);
    /// The same before the program ends. Nowhere else is the vault then, so another file at its place gives
    /// way once more.
    Outcome saveAtEnd(int patiences = 1);
    /// For a program that ends whatever comes: saves what it can, and leaves no agent behind.
    void end();

    /// None when the server's address is unusable. Plain http needs TIDEWELL_ALLOW_HTTP=1 in the environment.
    std::optional<SyncClient> makeSyncClient(std::string_view email) const;

  private:
    static constexpr std::chrono::minutes tickInterval{1};

    struct Gone {};

    /// Waits for an answer from elsewhere.
    template <typename Answer>
    QCoro::Task<Answer> answer(QCoro::Task<Answer> task) const {
        const std::weak_ptr<const void> self = self_;
        Answer result = co_await task;
        if (self.expired()) throw Gone();
        co_return result;
    }

    /// Lets the vault's disk do something that nobody waits for; the main thread hears what came of it.
    template <typename Call, typename Then>
    void onceItAnswers(Call call, Then then) {
        place_.leave(call, [then, queue = mainQueue_, self = std::weak_ptr(self_)](auto found) {
            queue->async([then, self, found = std::move(found)]() mutable {
                if (!self.expired()) then(std::move(found));
            });
        });
    }

    /// False while its disk doesn't answer. Then the vault appears later.
    bool readLocalFile();
    void beginWith(VaultPlace::Finding found);
    /// The file of a locked vault may have changed: another machine works with it, or a backup was put back.
    QCoro::Task<> readAgain();
    /// A locked vault is what was found there, unless edits still wait to be saved.
    void follow(VaultPlace::Finding found);
    /// Writes the file of a vault that is new here, before anything else knows of it. A vault that can be
    /// read by now stays: its disk may have come after the program.
    Outcome place(const LocalFile& file);
    Outcome begin(LocalFile file, const MasterKeys& keys, VaultData vault, std::uint64_t unlocksBefore);
    void didUnlock(const MasterKeys& keys, VaultData vault, KeySource source);
    /// The one way into the file of a vault that is here already. What others have written there joins the
    /// vault. What is no copy of it may be the only one of someone's keys, and is set aside.
    Outcome save(Change change);
    enum class Found {
        nothingNew,
        news,        ///< for the person, too
        anotherFile, ///< to be set aside
    };
    /// Fails where nothing may be written now.
    std::expected<Found, VaultError> takeOver(std::optional<VaultPlace::Finding> finding);
    /// Joins what changed in the file since it was last read or written here with the open vault. True when
    /// that changes the vault.
    bool bringTogether(const VaultPlace::Finding& found, const VaultData& there);
    /// The open vault with what was found there.
    VaultData joined(const VaultPlace::Finding& found, const VaultData& there) const;
    /// Whether a copy of the open vault lies there that lacks edits. A tool that carries files between
    /// machines may have put it there.
    bool isCopyBehind() const;
    Outcome write(const LocalFile& file, platform::OldFile old);
    /// Nobody waits long again for a disk that was too slow for the last save.
    platform::OnOwnThread<VaultPlace> placeToSave() const { return isDiskSlow_ ? place_.hurried() : place_; }
    /// Leaves a save that comes too late to the disk's own thread, for the window must not stand still again.
    void saveLate(platform::Instant began);
    void noteSaved();
    void forgetFailure();

    /// None unless the vault is synchronised.
    std::optional<SyncClient> account() const;
    void postHostEvent(bool isAdded, const HostEntry& host) const;
    void scheduleSync(platform::Duration delay);
    SyncState::Kind stateBetweenSyncs() const;
    void publish(SyncState state);

    QCoro::Task<> performSync(SyncClient client, MasterKeys keys);
    void noteRefusal(const VaultError& error);
    void finishSync(std::int64_t rev, const VaultData& there);

    const std::shared_ptr<const void> self_ = std::make_shared<char>(); ///< expires with the store
    const std::shared_ptr<platform::Queue> mainQueue_;
    platform::OnOwnThread<VaultPlace> place_;
    platform::Settings& settings_;
    platform::HttpClient& http_;
    KeyAgent& agent_;
    Keychain keychain_;
    Phase phase_ = Phase::setup;
    VaultData data_;
    /// The server's copy as last seen, then what was sent since and may have arrived. Empty when an older
    /// program has left edits unsent.
    std::vector<VaultData> known_;
    SyncState syncState_;
    std::optional<std::string> lastError_;
    std::optional<std::string> setAside_;
    bool hasSetAside_ = false;       ///< two open programs would push each other's file aside for ever
    std::optional<MasterKeys> keys_; ///< exactly while the vault is unlocked
    std::optional<LocalFile> local_;
    bool isSaved_ = true;                   ///< whether its file holds the same
    std::shared_ptr<const LocalFile> late_; ///< the same, on its way to the file while nobody waits
    bool isDiskSlow_ = false;               ///< too slow for the last save
    std::uint64_t unlocks_ = 0;             ///< so many until now: tells an answer that it comes too late
    bool isSyncing_ = false;
    bool isAccountLost_ = false;
    platform::BootClock::time_point lastSynced_;
    platform::BootClock::time_point lastActivity_ = platform::BootClock::now();
    platform::Timer pendingSync_;
    platform::Timer periodic_;
};

} // namespace tidewell
