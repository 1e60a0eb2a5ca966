#include "app/vault/VaultStore.h"

#include "app/vault/VaultSettings.h"

#include <QSysInfo>

// How changes reach the vault, and what it does on its own over time.

namespace tidewell {

using namespace std::chrono_literals;

void VaultStore::saveHost(HostEntry host, Announcement announcement) {
    const bool isNew = !visibleEntry(data_.hosts, host.id);
    host.updatedAt = data_.nextStamp(host.id);
    mutate([&](VaultData& vault) { vault.upsertHost(host); });
    if (isNew && announcement == Announcement::toTheAccount) postHostEvent(true, host);
}

void VaultStore::deleteHost(const platform::Uuid& id) {
    if (const HostEntry* host = visibleEntry(data_.hosts, id)) postHostEvent(false, *host);
    mutate([&](VaultData& vault) { vault.tombstoneHost(id); });
}

void VaultStore::saveKey(SSHKeyEntry key) {
    mutate([&](VaultData& vault) { vault.upsertKey(std::move(key)); });
}

void VaultStore::saveSnippet(SnippetEntry snippet) {
    mutate([&](VaultData& vault) { vault.upsertSnippet(std::move(snippet)); });
}

void VaultStore::mutate(const std::function<void(VaultData&)>& change) {
    if (phase_ != Phase::unlocked) return;
    noteActivity();
    VaultData edited = data_;
    change(edited);
    // As every other copy will read it: text can lose an invisible mark in front when it is written.
    if (auto written = VaultData::fromJson(edited.json())) edited = std::move(*written);
    if (edited == data_) return;
    data_ = std::move(edited);
    persist(Change::edit);
    agent_.sync(visibleKeys());
    scheduleSync(1500ms); // a burst of edits travels together
    changed.notify();
}

/// Nobody waits for the event, and nothing depends on it.
void VaultStore::postHostEvent(bool isAdded, const HostEntry& host) const {
    const auto client = account();
    if (!client || !keys_) return;
    const std::string device = QSysInfo::machineHostName().toStdString();
    client->post({.isAdded = isAdded,
                  .name = host.label.empty() ? host.hostname : host.label,
                  .device = device.empty() ? "Mac" : device},
                 keys_->authKey);
}

void VaultStore::scheduleSync(platform::Duration delay) {
    if (phase_ != Phase::unlocked) return;
    const SyncState::Kind kind = stateBetweenSyncs();
    if (kind != SyncState::Kind::idle) return publish({.kind = kind});
    pendingSync_.arm(platform::Clock::now() + delay);
}

void VaultStore::followSyncSettings() {
    scheduleSync(0s);
}

SyncState::Kind VaultStore::stateBetweenSyncs() const {
    if (account()) return SyncState::Kind::idle;
    const bool lacksAccount = settings_[setting::syncEnabled] && !(local_ && local_->email);
    return lacksAccount ? SyncState::Kind::needsAccount : SyncState::Kind::off;
}

void VaultStore::publish(SyncState state) {
    if (state == syncState_) return;
    syncState_ = std::move(state);
    changed.notify();
}

void VaultStore::tick(platform::BootClock::time_point now) {
    if (phase_ != Phase::unlocked) return;
    periodic_.arm(platform::Clock::now() + tickInterval);
    if (!isSaved_) saveAgain(); // else it would read the file each minute

    const std::int64_t minutes = settings_[setting::autoLockMinutes];
    const auto idleFor = [&](platform::BootClock::time_point last) {
        return std::chrono::duration<double, std::ratio<60>>(now - last).count();
    };
    const double limit = static_cast<double>(minutes);
    const bool isTyping = lastSessionInput && idleFor(lastSessionInput()) < limit;
    if (minutes >= 1 && idleFor(lastActivity_) > limit && !isTyping) return lock();

    const bool isFresh = syncState_.kind == SyncState::Kind::ok && now - lastSynced_ < 300s;
    if (!isFresh) scheduleSync(0s);
}

} // namespace tidewell
