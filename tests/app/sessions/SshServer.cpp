#include "tests/app/sessions/SshServer.h"

#include "app/sessions/KeyTools.h"
#include "platform/Check.h"
#include "platform/Descriptor.h"
#include "platform/File.h"

#include <cstdint>
#include <netinet/in.h>
#include <sys/socket.h>
#include <sys/stat.h>
#include <unistd.h>

namespace tidewell {

namespace {

constexpr const char* program = "/usr/sbin/sshd";

sockaddr_in loopback(int port) {
    sockaddr_in address{};
    address.sin_family = AF_INET;
    address.sin_port = htons(static_cast<std::uint16_t>(port));
    address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
    return address;
}

int freePort() {
    const platform::Descriptor probe(socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0));
    sockaddr_in address = loopback(0);
    socklen_t length = sizeof address;
    CHECK(bind(probe.get(), reinterpret_cast<sockaddr*>(&address), length) == 0);
    CHECK(getsockname(probe.get(), reinterpret_cast<sockaddr*>(&address), &length) == 0);
    return ntohs(address.sin_port);
}

bool answers(int port) {
    const platform::Descriptor probe(socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0));
    const sockaddr_in address = loopback(port);
    return connect(probe.get(), reinterpret_cast<const sockaddr*>(&address), sizeof address) == 0;
}

} // namespace

std::optional<std::string> SshServer::missingPiece() {
    if (access(program, X_OK) != 0) return "openssh-server is not installed";
    if (getuid() == 0 && access("/run/sshd", F_OK) != 0) return "the server's folder /run/sshd is missing";
    return std::nullopt;
}

SshServer::SshServer(const std::string& authorizedKey) : port_(freePort()) {
    const auto hostKey = KeyTools::generateEd25519Key("host");
    const std::string port = std::to_string(port_);
    // The program counts a server's updates, and this server is somebody's own machine. What their shell runs
    // at its start may take long, too.
    std::filesystem::create_directory(file("programs"));
    write("programs/apt-get", "#!/bin/sh\necho 'Inst tzdata [2025a-0] (2025b-0)'\n");
    chmod(file("programs/apt-get").c_str(), 0700);
    write("host_key", hostKey->privateKey);
    write("authorized_keys", authorizedKey + "\n");
    write("server", "ListenAddress 127.0.0.1:" + port + "\nHostKey " + file("host_key") +
                        "\nAuthorizedKeysFile " + file("authorized_keys") +
                        "\nPidFile none\nStrictModes no\nPermitRootLogin prohibit-password\nSetEnv PATH=" +
                        file("programs") + ":/usr/bin:/bin HOME=" + file("programs") + "\n");
    write("known_hosts", "[127.0.0.1]:" + port + " " + hostKey->publicKey + "\n");
    write("client",
          "UserKnownHostsFile " + file("known_hosts") +
              "\nGlobalKnownHostsFile none\nStrictHostKeyChecking yes\nNumberOfPasswordPrompts 1\n");
    write("ssh", "#!/bin/sh\nexec /usr/bin/ssh -F " + file("client") + " \"$@\"\n");
    chmod(file("ssh").c_str(), 0700);

    program_ = std::make_unique<platform::HelperProgram>(platform::HelperProgram::Command{
        .path = program,
        .arguments = {"-D", "-f", file("server"), "-E", file("log")},
        .environment = {"PATH=/usr/bin:/bin"},
    });
    for (int i = 0; i < 500 && !answers(port_); ++i) usleep(10'000);
    CHECK(program_->isRunning());
}

void SshServer::addClientSettings(const std::string& lines) const {
    write("client", platform::readFile(file("client")).value_or("") + lines);
}

std::string SshServer::log() const {
    return platform::readFile(file("log")).value_or("");
}

std::string SshServer::knownHostsLine() const {
    return platform::readFile(file("known_hosts")).value_or("");
}

void SshServer::write(const char* name, const std::string& content) const {
    CHECK(platform::replaceFile(file(name), content));
}

} // namespace tidewell
