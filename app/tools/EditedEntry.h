#pragma once

#include "app/vault/VaultStore.h"

#include <optional>
#include <string>
#include <string_view>

namespace tidewell {

/// What an editor has to save: the entry as it is in the vault now, with only what the person changed since
/// it was opened. None when that is nothing; all of it when the entry is new or was deleted meanwhile.
std::optional<HostEntry> editedEntry(const VaultData& vault, const HostEntry& opened, HostEntry edited);
std::optional<SSHKeyEntry> editedEntry(const VaultData& vault, const SSHKeyEntry& opened, SSHKeyEntry edited);
std::optional<SnippetEntry> editedEntry(const VaultData& vault, const SnippetEntry& opened,
                                        SnippetEntry edited);

/// Saves just that.
void saveEdited(VaultStore& store, const HostEntry& opened, HostEntry edited);
void saveEdited(VaultStore& store, const SSHKeyEntry& opened, SSHKeyEntry edited);
void saveEdited(VaultStore& store, const SnippetEntry& opened, SnippetEntry edited);

/// An address or a user name without the blanks and line breaks that come along when it is pasted. Saving a
/// host does this by itself.
std::string withoutBlankEnds(std::string_view text);

} // namespace tidewell
