#include "app/vault/VaultData.h"

#include <array>
#include <utility>

namespace tidewell {

namespace {

constexpr std::array<std::pair<AuthMethod, std::string_view>, 3> authMethods = {{
    {AuthMethod::key, "key"},
    {AuthMethod::password, "password"},
    {AuthMethod::agent, "agent"},
}};

} // namespace

Timestamp timestampNow() {
    return std::chrono::round<std::chrono::milliseconds>(std::chrono::system_clock::now());
}

std::string_view nameOf(AuthMethod method) {
    return authMethods[static_cast<std::size_t>(method)].second;
}

std::optional<AuthMethod> authMethodNamed(std::string_view name) {
    for (const auto& [method, itsName] : authMethods)
        if (itsName == name) return method;
    return std::nullopt;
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
