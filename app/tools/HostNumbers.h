#pragma once

#include "app/vault/VaultStore.h"

#include <cstdint>
#include <filesystem>
#include <map>
#include <vector>

namespace tidewell {

/// What was found out about each host, in numbers, kept in a file of its own until it is found out anew. It
/// goes with its host.
class HostNumbers {
  public:
    /// The file lies beside the vault's.
    HostNumbers(const Surroundings& surroundings, std::string_view fileName, VaultStore& store);

    using Numbers = std::vector<std::int64_t>;
    /// None where nothing is known.
    Numbers operator[](const platform::Uuid& host) const;
    void set(const platform::Uuid& host, Numbers numbers);

    /// A number that was found out just now, with the time and that of the host's last edit, both in
    /// milliseconds since 1970.
    void note(const HostEntry& host, std::int64_t number);
    /// Whether that was done today, and the host has not been edited since. A day is 20 hours long, for
    /// people who come at nine each morning.
    bool isFresh(const HostEntry& host) const;

    /// Tells the host whose numbers have changed.
    platform::Notifier<const platform::Uuid&> changed;

  private:
    void forgetDeletedHosts();
    void save() const;

    std::filesystem::path file_;
    const VaultStore& store_;
    std::map<platform::Uuid, Numbers> numbers_;
    platform::Subscription storeChange_;
};

} // namespace tidewell
