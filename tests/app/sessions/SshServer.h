#pragma once

#include "app/vault/Surroundings.h"
#include "platform/HelperProgram.h"

#include <memory>
#include <optional>
#include <string>
#include <vector>

namespace tidewell {

/// A server on this machine with a port and a host key of its own. `ssh` knows no other server and none of
/// the user's settings.
class SshServer {
  public:
    /// Why there can be no server here.
    static std::optional<std::string> missingPiece();

    explicit SshServer(const std::string& authorizedKey);

    int port() const { return port_; }
    /// To stand before all other arguments of ssh.
    std::vector<std::string> clientArguments() const { return {"-F", file("client")}; }
    /// Holds an `ssh` that brings these arguments itself, for whoever looks it up in `PATH`.
    std::string clientFolder() const { return folder_->applicationFolder; }
    /// To those that `ssh` has. An earlier line wins.
    void addClientSettings(const std::string& lines) const;
    std::string log() const;
    /// The server as ssh remembers it.
    std::string knownHostsLine() const;

  private:
    std::string file(const char* name) const { return folder_->applicationFolder / name; }
    void write(const char* name, const std::string& content) const;

    FreshSurroundings folder_;
    int port_;
    std::unique_ptr<platform::HelperProgram> program_;
};

} // namespace tidewell
