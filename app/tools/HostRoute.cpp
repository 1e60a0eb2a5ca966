#include "app/tools/HostRoute.h"

#include <algorithm>

namespace tidewell {

namespace {

/// Means nothing but itself to any shell.
bool isPlain(char character) {
    return (character >= 'a' && character <= 'z') || (character >= 'A' && character <= 'Z') ||
           (character >= '0' && character <= '9') || std::string_view("@:.,/_+-").contains(character);
}

std::string shellWord(std::string_view word) {
    if (!word.empty() && std::ranges::all_of(word, isPlain)) return std::string(word);
    std::string quoted = "'";
    for (const char character : word) {
        const bool isControl = static_cast<unsigned char>(character) < 0x20 || character == 0x7f;
        if (isControl) continue; // to a shell that is being typed into it is a key
        if (character == '\'' || character == '\\') {
            quoted += std::string("'\\") + character + "'"; // fish reads backslashes inside quotes
        } else {
            quoted += character;
        }
    }
    return quoted + "'";
}

/// As `ssh -J` wants it.
std::string jumpAddress(const HostEntry& host) {
    std::string address = host.username.empty() ? "" : host.username + "@";
    address += host.hostname.contains(':') ? "[" + host.hostname + "]" : host.hostname;
    if (host.port != 22) address += ":" + std::to_string(host.port);
    return address;
}

} // namespace

std::string sshCommandLine(const HostEntry& host, const VaultData& vault) {
    std::string line = "ssh";
    if (host.port != 22) line += " -p " + std::to_string(host.port);
    if (const HostEntry* jumpHost = jumpHostOf(host, vault))
        line += " -J " + shellWord(jumpAddress(*jumpHost));
    const std::string destination = sshDestination(host);
    if (destination.starts_with('-')) line += " --"; // or it would be read as an option
    return line + " " + shellWord(destination);
}

} // namespace tidewell
