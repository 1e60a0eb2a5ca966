#include "app/tools/ConnectTime.h"

#include "app/sessions/SSHLaunch.h"
#include "app/tools/SshAnswer.h"
#include "platform/Descriptor.h"

#include <cerrno>
#include <cstdlib>
#include <memory>
#include <netdb.h>
#include <poll.h>
#include <sys/socket.h>

namespace tidewell {

namespace {

using namespace std::chrono_literals;

constexpr std::chrono::milliseconds longestConnect = 5s;

using Addresses = std::unique_ptr<addrinfo, decltype(&freeaddrinfo)>;

Addresses lookUp(const std::string& name, std::int64_t port) {
    addrinfo wanted{};
    wanted.ai_socktype = SOCK_STREAM;
    wanted.ai_flags = AI_ADDRCONFIG | AI_NUMERICSERV;
    addrinfo* found = nullptr;
    if (port < 1 || port > 65535 ||
        getaddrinfo(name.c_str(), std::to_string(port).c_str(), &wanted, &found) != 0)
        found = nullptr;
    return {found, freeaddrinfo};
}

bool connects(const addrinfo& address) {
    const platform::Descriptor socket(
        ::socket(address.ai_family, SOCK_STREAM | SOCK_CLOEXEC | SOCK_NONBLOCK, 0));
    if (!socket) return false;
    if (connect(socket.get(), address.ai_addr, address.ai_addrlen) == 0) return true;
    if (errno != EINPROGRESS) return false;
    pollfd polled{socket.get(), POLLOUT, 0};
    if (poll(&polled, 1, static_cast<int>(longestConnect.count())) != 1) return false;
    int error = 0;
    socklen_t length = sizeof error;
    return getsockopt(socket.get(), SOL_SOCKET, SO_ERROR, &error, &length) == 0 && error == 0;
}

std::optional<platform::Duration> timeToConnect(const std::string& name, std::int64_t port) {
    const Addresses addresses = lookUp(name, port);
    for (const addrinfo* one = addresses.get(); one; one = one->ai_next) {
        const platform::Instant start = platform::Clock::now();
        if (connects(*one)) return platform::Clock::now() - start;
    }
    return std::nullopt;
}

} // namespace

ConnectTime ConnectTime::measure(const HostEntry& host) {
    std::vector<std::string> arguments = portOption(host);
    arguments.insert(arguments.end(), {"--", sshDestination(host)});
    const auto answer = SshAnswer::to(std::move(arguments));
    if (!answer) return {.time = timeToConnect(host.hostname, host.port)};
    const bool isDirect = (*answer)["proxyjump"].empty() && (*answer)["proxycommand"].empty();
    if (!isDirect) return {.isDirect = false};
    const std::int64_t port = std::strtol((*answer)["port"].c_str(), nullptr, 10);
    return {.time = timeToConnect((*answer)["hostname"], port)};
}

} // namespace tidewell
