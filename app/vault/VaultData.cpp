#include "app/vault/VaultData.h"

#include <algorithm>

namespace tidewell {

Timestamp timestampNow() {
    return std::chrono::round<std::chrono::milliseconds>(std::chrono::system_clock::now());
}

std::string_view nameOf(AuthMethod method) {
    switch (method) {
    case AuthMethod::key: return "key";
    case AuthMethod::password: return "password";
    case AuthMethod::agent: break;
    }
    return "agent";
}

std::optional<AuthMethod> authMethodNamed(std::string_view name) {
    const auto* method = std::ranges::find(authMethods, name, nameOf);
    return method == std::end(authMethods) ? std::nullopt : std::optional(*method);
}

std::string HostEntry::displayAddress() const {
    std::string address = username.empty() ? "" : username + "@";
    address += hostname;
    if (port != 22) address += ":" + std::to_string(port);
    return address;
}

void VaultData::purgeTombstones(Timestamp now) {
    const Timestamp cutoff = now - std::chrono::days(180);
    const auto isOld = [&](const auto& entry) { return entry.deleted && entry.updatedAt < cutoff; };
    std::erase_if(hosts, isOld);
    std::erase_if(keys, isOld);
    std::erase_if(snippets, isOld);
}

} // namespace tidewell
