#pragma once

#include "app/vault/VaultData.h"

#include <QString>
#include <string_view>
#include <vector>

namespace tidewell {

/// The servers gathered by group. Groups, and the servers in each, stand in the order in which the person
/// made them; servers without a group come last.
std::vector<HostEntry> hostsByGroup(std::vector<HostEntry> hosts);

/// Finds servers by some of their letters, fast enough to do it anew for each letter typed.
class HostSearch {
  public:
    /// The hits keep the order of the hosts.
    explicit HostSearch(std::vector<HostEntry> hosts);

    /// Those with the typed text anywhere in label, address, user or group. Labels that are just that come
    /// first, then those that begin with it. Nothing typed finds all. The pointers live as long as this
    /// object.
    std::vector<const HostEntry*> hits(std::string_view typed) const;

  private:
    struct Texts {
        QString label;
        QString all;
    };
    std::vector<HostEntry> hosts_;
    std::vector<Texts> texts_; ///< of each host, with capitals folded
};

} // namespace tidewell
