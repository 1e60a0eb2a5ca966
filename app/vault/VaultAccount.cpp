#include "app/vault/VaultStore.h"

#include "app/vault/VaultSettings.h"
#include "platform/Base64.h"

// What the open vault does with its sync account.

namespace tidewell {

using namespace std::chrono_literals;

std::optional<SyncClient> VaultStore::account() const {
    if (!settings_[setting::syncEnabled] || !local_ || !local_->email) return std::nullopt;
    return makeSyncClient(*local_->email);
}

QCoro::Task<std::optional<bool>> VaultStore::isAccountThere() const {
    constexpr auto patience = 5s; // of a person who waits for it
    auto client = local_ && local_->email ? makeSyncClient(*local_->email) : std::nullopt;
    if (!client) co_return std::nullopt;
    client->patience = patience;
    const auto salt = platform::base64Decoded(local_->salt);
    const auto meta = co_await answer(client->meta());
    if (!meta) co_return isAccountLost_ ? std::optional(false) : std::nullopt;
    co_return meta->salt == salt; // for an unknown e-mail the server makes one up
}

QCoro::Task<VaultStore::Outcome> VaultStore::attachAccount(std::string email) {
    const VaultError isLocked{VaultError::Kind::server, "хранилище заблокировано"};
    const auto salt = local_ ? platform::base64Decoded(local_->salt) : std::nullopt;
    const auto client = makeSyncClient(email);
    if (!keys_ || !salt || !client) co_return std::unexpected(isLocked);

    const std::uint64_t unlocksBefore = unlocks_;
    const auto isStillOpen = [&] { return keys_ && local_ && unlocks_ == unlocksBefore; };
    const auto meta = co_await answer(client->meta());
    if (!meta) co_return std::unexpected(meta.error());
    if (!isStillOpen()) co_return std::unexpected(isLocked);

    std::int64_t rev = 0;
    if (meta->salt == *salt) { // the account was made from this very vault; the copy proves that it is ours
        const auto copy = co_await answer(client->pull(keys_->authKey));
        if (!copy) co_return std::unexpected(copy.error());
    } else {
        LocalFile file = *local_;
        const VaultData vault = data_;
        if (const auto sealed = file.seal(vault, *keys_); !sealed) co_return sealed;
        const auto registered = co_await answer(client->registerAccount(file, keys_->authKey));
        if (!registered) co_return std::unexpected(registered.error());
        rev = *registered;
        if (isStillOpen()) known_ = {vault};
    }
    if (!isStillOpen()) co_return std::unexpected(isLocked);

    local_->remoteRev = rev;
    local_->email = client->email;
    isAccountLost_ = false;
    settings_.set(setting::syncEnabled, true);
    if (const auto saved = save(Change::edit); !saved) co_return saved;
    scheduleSync(0s);
    co_return {};
}

QCoro::Task<VaultStore::Outcome> VaultStore::deleteAccount() {
    const auto client = account();
    if (!client || !keys_) co_return {};
    const std::string vault = local_->salt;
    if (const auto deleted = co_await answer(client->deleteAccount(keys_->authKey)); !deleted) {
        noteRefusal(deleted.error());
        co_return deleted;
    }
    // Locked or not, this vault has no account any more; another one may have come in its place.
    if (!local_ || local_->salt != vault) co_return {};

    local_->email.reset();
    local_->remoteRev = 0;
    local_->known.clear();
    settings_.set(setting::syncEnabled, false);
    publish({.kind = SyncState::Kind::off});
    co_return save(Change::sync);
}

void VaultStore::noteRefusal(const VaultError& error) {
    if (error.kind != VaultError::Kind::unknownAccount || isAccountLost_) return;
    isAccountLost_ = true;
    changed.notify();
}

QCoro::Task<VaultStore::Outcome> VaultStore::setNotifyHosts(bool notify) {
    const auto client = account();
    if (!client || !keys_) co_return {};
    const Outcome outcome = co_await answer(client->setNotifyHosts(notify, keys_->authKey));
    if (!outcome) noteRefusal(outcome.error());
    co_return outcome;
}

void VaultStore::setTouchIDEnabled(bool enabled) {
    settings_.set(setting::touchIDEnabled, enabled);
    if (enabled && keys_) {
        keychain_.enable(*keys_);
    } else {
        keychain_.disable(); // a locked vault's next password unlock brings them back
    }
}

QCoro::Task<> VaultStore::syncNow() {
    const auto client = account();
    if (!client || !keys_) co_return;
    if (isSyncing_) co_return scheduleSync(2s);
    isSyncing_ = true;
    co_await performSync(*client, *keys_);
    isSyncing_ = false;
}

} // namespace tidewell
