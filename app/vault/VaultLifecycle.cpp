#include "app/vault/VaultStore.h"

#include "app/vault/VaultSettings.h"
#include "platform/Base64.h"

#include <QCoroFuture>
#include <QPromise>
#include <QtConcurrentRun>

// How a vault comes to this machine, opens, closes and goes.

namespace tidewell {

using namespace std::chrono_literals;

namespace {

using platform::SecretText;

/// What a server may ask for: no vault has fewer rounds, which would let it guess the password, and more
/// would only keep the machine busy.
constexpr std::int64_t fewestIterations = MasterKeys::newVaultIterations;
constexpr std::int64_t mostIterations = 10'000'000;

const VaultError unusableServer{VaultError::Kind::server, "неверный адрес сервера синхронизации"};

/// On a thread of its own, for it takes its time.
QCoro::Task<std::expected<MasterKeys, VaultError>> deriveKeys(LocalFile file, SecretText password) {
    co_return co_await QtConcurrent::run([file = std::move(file), password = std::move(password)] {
        auto keys = file.deriveKeys(password.view());
        platform::releaseCryptoThread();
        return keys;
    });
}

/// Without the main thread, too: a disk may take its time.
QCoro::Task<std::optional<VaultPlace::Finding>> lookAt(platform::OnOwnThread<VaultPlace> place) {
    co_return co_await QtConcurrent::run([place = std::move(place)] { return place.ask(&VaultPlace::look); });
}

QCoro::Task<std::optional<MasterKeys>> askForFingerprint(Keychain& keychain) {
    QPromise<std::optional<MasterKeys>> promise;
    promise.start();
    auto keys = promise.future();
    keychain.unlock("открыть хранилище серверов", [promise = std::move(promise)](auto unwrapped) mutable {
        promise.addResult(std::move(unwrapped));
        promise.finish();
    });
    co_return co_await keys;
}

} // namespace

QCoro::Task<VaultStore::Outcome> VaultStore::create(SecretText password, std::string email) {
    const std::uint64_t unlocksBefore = unlocks_;
    const auto salt = MasterKeys::newSalt();
    if (!salt) co_return std::unexpected(salt.error());
    LocalFile file{.salt = platform::base64Encoded(*salt)};
    const auto keys = co_await answer(deriveKeys(file, std::move(password)));
    if (!keys) co_return std::unexpected(keys.error());
    if (const auto sealed = file.seal({}, *keys); !sealed) co_return sealed;

    const bool wantsAccount = !SyncClient::normalized(email).empty();
    const auto client = wantsAccount ? makeSyncClient(email) : std::nullopt;
    if (wantsAccount && !client) co_return std::unexpected(unusableServer);
    if (client) file.email = client->email;

    // First the file: an account without it would be in the way of the next try, while a file whose account
    // was never made opens, and can be connected.
    if (const auto placed = place(file); !placed) co_return placed;
    if (client) {
        const auto rev = co_await answer(client->registerAccount(file, keys->authKey));
        if (!rev) {
            if (phase_ == Phase::setup) place_.tell(&VaultPlace::takeBack);
            co_return std::unexpected(rev.error());
        }
        file.remoteRev = *rev;
    }
    co_return begin(std::move(file), *keys, {}, unlocksBefore);
}

QCoro::Task<VaultStore::Outcome> VaultStore::connect(std::string email, SecretText password) {
    const std::uint64_t unlocksBefore = unlocks_;
    const auto client = makeSyncClient(email);
    if (!client) co_return std::unexpected(unusableServer);
    const auto meta = co_await answer(client->meta());
    if (!meta) co_return std::unexpected(meta.error());
    if (meta->salt.size() != MasterKeys::Salt().size() || meta->iterations < fewestIterations ||
        meta->iterations > mostIterations)
        co_return std::unexpected(VaultError{VaultError::Kind::crypto});

    LocalFile file{.salt = platform::base64Encoded(meta->salt), .iterations = meta->iterations};
    const auto keys = co_await answer(deriveKeys(file, std::move(password)));
    if (!keys) co_return std::unexpected(keys.error());
    const auto copy = co_await answer(client->pull(keys->authKey));
    if (!copy) co_return std::unexpected(copy.error());
    const auto vault = copy->vault ? keys->open(*copy->vault) : VaultData();
    if (!vault) co_return std::unexpected(vault.error());

    if (const auto sealed = file.seal(*vault, *keys); !sealed) co_return sealed;
    file.remoteRev = copy->rev;
    file.email = client->email;
    if (const auto placed = place(file); !placed) co_return placed;
    co_return begin(std::move(file), *keys, *vault, unlocksBefore);
}

/// The common end of `create` and `connect`. A vault that was opened or found while they waited stays.
VaultStore::Outcome VaultStore::begin(LocalFile file, const MasterKeys& keys, VaultData vault,
                                      std::uint64_t unlocksBefore) {
    if (unlocks_ != unlocksBefore || (local_ && local_->salt != file.salt))
        return std::unexpected(VaultError{VaultError::Kind::other, "Хранилище уже открыто"});
    local_ = std::move(file);
    lastError_.reset(); // it may have told of a damaged file, which this vault replaces
    didUnlock(keys, std::move(vault), KeySource::password);
    return {};
}

QCoro::Task<> VaultStore::readAgain() {
    if (auto found = co_await answer(lookAt(place_))) follow(std::move(*found));
}

QCoro::Task<VaultStore::Outcome> VaultStore::unlock(SecretText password) {
    co_await readAgain();
    if (!local_) co_return std::unexpected(VaultError{VaultError::Kind::corrupted});
    const auto keys = co_await answer(deriveKeys(*local_, std::move(password)));
    if (!keys) co_return std::unexpected(keys.error());
    co_return openLocal(*keys, KeySource::password);
}

QCoro::Task<bool> VaultStore::unlockWithTouchID() {
    if (!settings_[setting::touchIDEnabled] || !keychain_.holdsKeys()) co_return false;
    co_await readAgain();
    const auto keys = co_await answer(askForFingerprint(keychain_));
    if (!keys) co_return false;
    if (openLocal(*keys, KeySource::fingerprint)) co_return true;
    keychain_.disable();
    co_return false;
}

VaultStore::Outcome VaultStore::openLocal(const MasterKeys& keys, KeySource source) {
    if (!local_) return std::unexpected(VaultError{VaultError::Kind::corrupted});
    auto vault = local_->open(keys);
    if (!vault) return std::unexpected(vault.error());
    didUnlock(keys, std::move(*vault), source);
    return {};
}

void VaultStore::didUnlock(const MasterKeys& keys, VaultData vault, KeySource source) {
    keys_ = keys;
    data_ = std::move(vault);
    known_ = local_->dirty ? local_->openKnown(keys) : std::vector{data_};
    if (settings_[setting::touchIDEnabled] && source == KeySource::password) keychain_.enable(keys);
    phase_ = Phase::unlocked;
    ++unlocks_;
    isAccountLost_ = false;
    noteActivity();
    syncState_ = {.kind = stateBetweenSyncs()};
    agent_.sync(visibleKeys());
    scheduleSync(0s);
    periodic_.arm(platform::Clock::now() + tickInterval);
    changed.notify();
}

void VaultStore::lock() {
    saveAgain();
    keys_.reset();
    data_ = {};
    known_.clear();
    phase_ = local_ ? Phase::locked : Phase::setup;
    periodic_.cancel();
    pendingSync_.cancel();
    agent_.stop();
    changed.notify();
}

VaultStore::Outcome VaultStore::resetLocalCopy() {
    auto found = place_.ask(&VaultPlace::look);
    if (found && local_ && found->vault && found->vault->salt != local_->salt) {
        follow(std::move(*found));
        return std::unexpected(
            VaultError{VaultError::Kind::other, "На его месте уже лежит другое. Теперь открывается оно."});
    }
    const auto error = found ? place_.ask(&VaultPlace::remove) : std::nullopt;
    if (local_ && found && !error) {
        isSaved_ = false; // the disk may still remove it, and the person is told that it stays
        saveLate(platform::Clock::now());
    }
    if (!error || *error)
        return std::unexpected(
            VaultError{VaultError::Kind::other, error ? error->message() : "Его диск не отвечает."});
    local_.reset();
    late_.reset();
    isSaved_ = true;
    keychain_.disable();
    lock();
    return {};
}

} // namespace tidewell
