#include "app/vault/VaultStore.h"

#include "app/vault/SyncRecord.h"

// How the vault here, the server's copy and what others write into the vault's file become one.

namespace tidewell {

namespace {

constexpr int mostUploads = 4;

template <SyncRecord Entry>
std::unordered_map<platform::Uuid, const Entry*> byId(const std::vector<Entry>& entries) {
    std::unordered_map<platform::Uuid, const Entry*> result;
    for (const Entry& entry : entries) result.try_emplace(entry.id, &entry);
    return result;
}

/// What becomes of an entry that was changed here, and there, too, since both had the same: the latest
/// version, with what only the other side changed.
template <SyncRecord Entry>
Entry withBothChanges(const Entry& before, const Entry& here, const Entry& there) {
    const bool isOlderHere = here.updatedAt < there.updatedAt;
    const Entry& latest = isOlderHere ? there : here;
    Entry both = withChange(isOlderHere ? here : there, before, latest);
    both.updatedAt = latest.updatedAt;
    if (both != latest) both.updatedAt += std::chrono::milliseconds(1);
    return both;
}

/// Deletions stay whole.
template <SyncRecord Entry>
void takeOverChanges(std::vector<Entry>& here, const std::vector<Entry>& before,
                     const std::vector<Entry>& there) {
    const auto known = byId(before);
    const auto copies = byId(there);
    for (Entry& entry : here) {
        const auto old = known.find(entry.id);
        const auto copy = copies.find(entry.id);
        if (old == known.end() || copy == copies.end() || entry == *old->second) continue;
        if (entry.deleted || copy->second->deleted || old->second->deleted) continue;
        entry = withBothChanges(*old->second, entry, *copy->second);
    }
}

/// Of each entry the latest version.
///
/// The ones here win a tie, and then count as the later ones: else each machine would send its own for ever.
/// For the same reason a list that differs from the server's only in its order takes that one.
template <SyncRecord Entry>
std::vector<Entry> settled(const std::vector<Entry>& here, const std::vector<Entry>& there) {
    std::vector<Entry> entries = merge(here, there);
    const auto copies = byId(there);
    bool isKnownThere = entries.size() == there.size();
    for (Entry& entry : entries) {
        const auto copy = copies.find(entry.id);
        if (copy != copies.end() && *copy->second == entry) continue;
        isKnownThere = false;
        if (copy != copies.end() && copy->second->updatedAt == entry.updatedAt)
            entry.updatedAt += std::chrono::milliseconds(1);
    }
    return isKnownThere ? there : entries;
}

/// `before` is what both had in common; null when that isn't known.
VaultData merged(VaultData here, const VaultData* before, const VaultData& there) {
    if (before) {
        takeOverChanges(here.hosts, before->hosts, there.hosts);
        takeOverChanges(here.keys, before->keys, there.keys);
        takeOverChanges(here.snippets, before->snippets, there.snippets);
    }
    VaultData vault{.version = std::max(here.version, there.version),
                    .hosts = settled(here.hosts, there.hosts),
                    .keys = settled(here.keys, there.keys),
                    .snippets = settled(here.snippets, there.snippets)};
    vault.purgeTombstones(timestampNow());
    return vault;
}

/// The server's copy with all that changed here, step by step.
///
/// The first step is the copy as last seen: the server may have been put back to an earlier state. Whether a
/// later step ever reached it makes no difference.
VaultData withSteps(VaultData vault, const std::vector<VaultData>& steps) {
    const VaultData* before = nullptr;
    for (const VaultData& step : steps) {
        vault = merged(step, before, vault);
        before = &step;
    }
    return vault;
}

SyncState failed(std::string why) {
    return {.kind = SyncState::Kind::failed, .text = std::move(why)};
}

} // namespace

VaultData VaultStore::joined(const VaultPlace::Finding& found, const VaultData& there) const {
    const auto before = found.before ? found.before->open(*keys_) : there;
    return withSteps(there, {before.value_or(there), data_});
}

bool VaultStore::isCopyBehind() const {
    const auto found = keys_ && local_ ? place_.ask(&VaultPlace::look) : std::nullopt;
    if (!found || !found->vault || found->vault->salt != local_->salt) return false;
    const auto there = found->vault->open(*keys_);
    return there && joined(*found, *there) != *there;
}

bool VaultStore::bringTogether(const VaultPlace::Finding& found, const VaultData& there) {
    const LocalFile& file = *found.vault;
    const auto& seen = found.before;
    const bool isAccountNewer = file.email == local_->email ? file.remoteRev > local_->remoteRev
                                                            : seen && seen->email == local_->email;
    if (isAccountNewer) {
        local_->email = file.email;
        local_->remoteRev = file.remoteRev;
        if (file.email) known_ = file.openKnown(*keys_);
    }
    const VaultData mine = std::exchange(data_, joined(found, there));
    return data_ != mine;
}

QCoro::Task<> VaultStore::performSync(SyncClient client, MasterKeys keys) {
    publish({.kind = SyncState::Kind::syncing});
    // By the time an answer comes another vault may be open, which gets nothing of this one, or the account
    // may be deleted.
    const auto isOver = [this, unlocksBefore = unlocks_] {
        return unlocks_ != unlocksBefore || !local_ || !local_->email;
    };

    for (int upload = 0; upload < mostUploads; ++upload) {
        const auto copy = co_await answer(client.pull(keys.authKey));
        if (isOver()) co_return;
        if (!copy) {
            // The account may be gone, and with it the copy that a person may count on who forgets this one.
            const bool isRefused = copy.error().kind != VaultError::Kind::network;
            if (isRefused && !local_->dirty) persist(Change::edit);
            noteRefusal(copy.error());
            co_return publish(failed(copy.error().description()));
        }
        isAccountLost_ = false;
        const auto there = copy->vault ? keys.open(*copy->vault) : VaultData();
        if (!there) co_return publish(failed(there.error().description()));
        if (phase_ != Phase::unlocked) co_return;

        // What another program on this file has sent meanwhile must not pass for an edit of this one.
        const bool hasNews = takeOver(place_.ask(&VaultPlace::look)) == Found::news;
        if (isOver()) co_return;
        known_.push_back(data_);
        const VaultData vault = withSteps(*there, known_);
        known_ = {*there};
        if (hasNews || vault != data_) {
            data_ = vault;
            agent_.sync(visibleKeys());
            changed.notify();
        }
        if (copy->vault && vault == *there) co_return finishSync(copy->rev, vault);

        // It may arrive though no answer comes, or the program quits before.
        known_.push_back(vault);
        persist(Change::edit);
        const auto box = keys.seal(vault);
        if (!box) co_return publish(failed(box.error().description()));
        const auto pushed = co_await answer(client.push(copy->rev, *box, keys.authKey));
        if (isOver()) co_return;
        if (!pushed) co_return publish(failed(pushed.error().description()));
        if (pushed->outcome == SyncClient::PushResult::stored) co_return finishSync(pushed->rev, vault);
    }
    publish(failed("слишком много одновременных изменений, повторю позже"));
}

void VaultStore::finishSync(std::int64_t rev, const VaultData& there) {
    local_->remoteRev = rev;
    if (keys_) {
        known_ = {there};
        local_->dirty = data_ != there; // after an edit during the upload
    }
    persist(Change::sync);
    lastSynced_ = platform::BootClock::now();
    publish({.kind = SyncState::Kind::ok, .time = timestampNow()});
}

} // namespace tidewell
