/*
 * Compares a host name with this machine's own, ignoring case and a trailing ".local"; an empty
 * name and "localhost" match at once.
 */
#include "platform/HostName.h"

#include "platform/Characters.h"

#include <array>
#include <string>
#include <unistd.h>

namespace platform {

namespace {

std::string comparable(std::string_view host) {
    std::string name = lowercased(host);
    if (name.ends_with(".local")) name.resize(name.size() - 6);
    return name;
}

} // namespace

bool isLocalHost(std::string_view host) {
    if (host.empty() || lowercased(host) == "localhost") return true;
    // Zeroed, with its last byte withheld from gethostname, so the name stays terminated even when
    // cut.
    std::array<char, 256> own{};
    return gethostname(own.data(), own.size() - 1) == 0 && comparable(host) == comparable(own.data());
}

} // namespace platform
