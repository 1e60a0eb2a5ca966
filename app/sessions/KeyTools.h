#pragma once

#include <filesystem>
#include <optional>
#include <stop_token>
#include <string>
#include <string_view>

namespace tidewell {

/// What OpenSSH's own tools do with keys, unseen by the user.
///
/// A call waits for its tool, at most 15 seconds, on any thread. Whatever goes wrong gives none or false.
class KeyTools {
  public:
    /// The tools run the askpass program when a key has a passphrase, which so stays out of their arguments.
    explicit KeyTools(std::filesystem::path askpassProgram) : askpassProgram_(std::move(askpassProgram)) {}

    std::optional<std::string> derivePublicKey(std::string_view privateKey,
                                               std::string_view passphrase) const;

    struct KeyPair {
        std::string privateKey;
        std::string publicKey;
    };
    static std::optional<KeyPair> generateEd25519Key(std::string_view comment);

    /// Whether the key needs a passphrase.
    static bool isEncrypted(std::string_view privateKey);
    /// Whether the key itself is on a hardware token, which wants a touch for each login.
    static bool isOnToken(std::string_view publicKey);
    /// As ssh shows it: "SHA256:" and the digest of the key.
    static std::optional<std::string> fingerprint(std::string_view publicKey);

    /// Loads the key into the agent at the socket, unless somebody asks for a stop before.
    bool addToAgent(const std::string& socket, std::string_view privateKey, std::string_view passphrase,
                    const std::stop_token& stop = {}) const;
    /// Makes the agent at the socket forget all its keys, unless somebody asks for a stop before.
    static bool emptyAgent(const std::string& socket, const std::stop_token& stop = {});

  private:
    std::filesystem::path askpassProgram_;
};

} // namespace tidewell
