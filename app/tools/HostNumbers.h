#pragma once

#include "app/vault/VaultStore.h"

#include <cstdint>
#include <filesystem>
#include <map>
#include <optional>

namespace tidewell {

/// A number that was found out about each host, kept in a file of its own until it is found out anew. It goes
/// with its host.
class HostNumbers {
  public:
    /// The file lies beside the vault's.
    HostNumbers(const Surroundings& surroundings, std::string_view fileName, VaultStore& store);

    std::optional<std::int64_t> operator[](const platform::Uuid& host) const;
    /// None forgets it.
    void set(const platform::Uuid& host, std::optional<std::int64_t> number);

    /// Tells the host whose number has changed.
    platform::Notifier<const platform::Uuid&> changed;

  private:
    void forgetDeletedHosts();
    void save() const;

    std::filesystem::path file_;
    const VaultStore& store_;
    std::map<platform::Uuid, std::int64_t> numbers_;
    platform::Subscription storeChange_;
};

} // namespace tidewell
