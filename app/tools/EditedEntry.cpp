#include "app/tools/EditedEntry.h"

#include <QString>

namespace tidewell {

namespace {

template <typename Entry>
std::optional<Entry> merged(const std::vector<Entry>& stored, const Entry& opened, Entry edited) {
    const Entry* const present = visibleEntry(stored, edited.id);
    if (!present) {
        edited.deleted = false;
        return edited;
    }
    Entry result = withChange(*present, opened, edited);
    return result == *present ? std::nullopt : std::optional(std::move(result));
}

} // namespace

std::optional<HostEntry> editedEntry(const VaultData& vault, const HostEntry& opened, HostEntry edited) {
    edited.hostname = withoutBlankEnds(edited.hostname);
    edited.username = withoutBlankEnds(edited.username);
    return merged(vault.hosts, opened, std::move(edited));
}

std::optional<SSHKeyEntry> editedEntry(const VaultData& vault, const SSHKeyEntry& opened,
                                       SSHKeyEntry edited) {
    return merged(vault.keys, opened, std::move(edited));
}

std::optional<SnippetEntry> editedEntry(const VaultData& vault, const SnippetEntry& opened,
                                        SnippetEntry edited) {
    return merged(vault.snippets, opened, std::move(edited));
}

void saveEdited(VaultStore& store, const HostEntry& opened, HostEntry edited) {
    if (auto host = editedEntry(store.data(), opened, std::move(edited)))
        store.saveHost(std::move(*host), VaultStore::Announcement::toTheAccount);
}

void saveEdited(VaultStore& store, const SSHKeyEntry& opened, SSHKeyEntry edited) {
    auto key = editedEntry(store.data(), opened, std::move(edited));
    if (!key) return;
    key->updatedAt = store.data().nextStamp(key->id);
    store.saveKey(std::move(*key));
}

void saveEdited(VaultStore& store, const SnippetEntry& opened, SnippetEntry edited) {
    auto snippet = editedEntry(store.data(), opened, std::move(edited));
    if (!snippet) return;
    snippet->updatedAt = store.data().nextStamp(snippet->id);
    store.saveSnippet(std::move(*snippet));
}

std::string withoutBlankEnds(std::string_view text) {
    return QString::fromUtf8(text.data(), static_cast<qsizetype>(text.size())).trimmed().toStdString();
}

} // namespace tidewell
