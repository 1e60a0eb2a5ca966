#include "app/sessions/KeyTools.h"

#include "platform/Base64.h"
#include "platform/Crypto.h"
#include "platform/File.h"
#include "platform/HelperProgram.h"
#include "platform/Text.h"
#include "platform/Uuid.h"

#include <algorithm>
#include <sys/stat.h>

namespace tidewell {

namespace {

using namespace std::chrono_literals;
using platform::HelperProgram;
using Texts = std::vector<std::string>;

constexpr std::string_view whitespace = " \t\r\n\v\f";

HelperProgram::Result runTool(const char* path, Texts arguments, Texts environment, std::string input = {},
                              const std::stop_token& stop = {}) {
    environment.insert(environment.begin(), "PATH=/usr/bin:/bin");
    return HelperProgram::run({path, std::move(arguments), std::move(environment), std::move(input)}, 15s,
                              stop);
}

HelperProgram::Result runKeygen(Texts arguments, Texts environment = {}) {
    return runTool("/usr/bin/ssh-keygen", std::move(arguments), std::move(environment));
}

bool runSshAdd(Texts arguments, Texts environment, std::string input = {}, const std::stop_token& stop = {}) {
    return runTool("/usr/bin/ssh-add", std::move(arguments), std::move(environment), std::move(input), stop)
               .status == 0;
}

/// Makes the tools ask the askpass program, which finds the answer in its environment.
Texts askpassEnvironment(const std::filesystem::path& program, std::string_view passphrase) {
    if (passphrase.empty()) return {};
    return {"SSH_ASKPASS=" + program.string(), "SSH_ASKPASS_REQUIRE=force", "DISPLAY=:0",
            "TIDEWELL_ASKPASS=" + std::string(passphrase)};
}

/// The tools want plain line ends, the last one included.
std::string normalized(std::string_view keyText) {
    std::string result;
    for (std::size_t i = 0; i < keyText.size(); ++i)
        if (!keyText.substr(i).starts_with("\r\n")) result += keyText[i];
    if (!result.ends_with('\n')) result += '\n';
    return result;
}

std::filesystem::path temporaryFolder() {
    std::error_code error;
    const std::filesystem::path folder = std::filesystem::temp_directory_path(error);
    return error ? "/tmp" : folder;
}

/// Holds a key in files for the time of one call: "k", and its public half "k.pub".
class TemporaryKeyFolder {
  public:
    TemporaryKeyFolder() { mkdir(path_.c_str(), 0700); }
    ~TemporaryKeyFolder() {
        std::error_code ignored;
        std::filesystem::remove_all(path_, ignored);
    }
    TemporaryKeyFolder(const TemporaryKeyFolder&) = delete;
    TemporaryKeyFolder& operator=(const TemporaryKeyFolder&) = delete;

    std::string privateKey() const { return path_ / "k"; }
    std::string publicKey() const { return path_ / "k.pub"; }

  private:
    const std::filesystem::path path_ = temporaryFolder() / ("tidewell-" + platform::Uuid::random().text());
};

} // namespace

std::optional<std::string> KeyTools::derivePublicKey(std::string_view privateKey,
                                                     std::string_view passphrase) const {
    const TemporaryKeyFolder folder;
    if (!platform::replaceFile(folder.privateKey(), normalized(privateKey))) return std::nullopt;
    Texts arguments{"-y"};
    if (passphrase.empty()) arguments.insert(arguments.end(), {"-P", ""});
    arguments.insert(arguments.end(), {"-f", folder.privateKey()});
    const auto result = runKeygen(std::move(arguments), askpassEnvironment(askpassProgram_, passphrase));
    if (result.status != 0) return std::nullopt;
    for (const std::string_view line : platform::pieces(result.output, '\n')) // warnings may come first
        if (line.starts_with("ssh-") || line.starts_with("ecdsa-") || isOnToken(line))
            return std::string(line);
    return std::nullopt;
}

std::optional<KeyTools::KeyPair> KeyTools::generateEd25519Key(std::string_view comment) {
    const TemporaryKeyFolder folder;
    std::string word(comment.empty() ? "tidewell" : comment);
    std::ranges::replace(word, ' ', '-');
    const auto result = runKeygen({"-q", "-t", "ed25519", "-N", "", "-C", word, "-f", folder.privateKey()});
    if (result.status != 0) return std::nullopt;
    auto privateKey = platform::readFile(folder.privateKey());
    const auto publicKey = platform::readFile(folder.publicKey());
    if (!privateKey || !publicKey) return std::nullopt;
    return KeyPair{std::move(*privateKey), std::string(platform::trimmed(*publicKey, whitespace))};
}

bool KeyTools::isEncrypted(std::string_view privateKey) {
    if (privateKey.contains("ENCRYPTED")) return true; // PEM and PKCS#8 say so
    std::string body;
    const std::string text = normalized(privateKey);
    for (const std::string_view line : platform::pieces(text, '\n'))
        if (!line.starts_with("-----")) body += line;

    // OpenSSH's own container: a magic text, then the length and the name of the cipher.
    const auto bytes = platform::base64Decoded(body);
    if (!bytes) return false;
    std::string_view rest(reinterpret_cast<const char*>(bytes->data()), bytes->size());
    constexpr std::string_view magic("openssh-key-v1\0", 15);
    if (rest.size() <= magic.size() + 8 || !rest.starts_with(magic)) return false;
    rest.remove_prefix(magic.size());
    std::size_t length = 0;
    for (const char byte : rest.substr(0, 4)) length = length << 8 | static_cast<std::uint8_t>(byte);
    rest.remove_prefix(4);
    return length <= rest.size() && rest.substr(0, length) != "none";
}

bool KeyTools::isOnToken(std::string_view publicKey) {
    return publicKey.starts_with("sk-");
}

std::optional<std::string> KeyTools::fingerprint(std::string_view publicKey) {
    const auto fields = platform::pieces(publicKey, ' ');
    if (fields.size() < 2) return std::nullopt;
    const auto key = platform::base64Decoded(fields[1]);
    if (!key) return std::nullopt;
    std::string digest = platform::base64Encoded(platform::sha256(*key));
    std::erase(digest, '=');
    return "SHA256:" + digest;
}

bool KeyTools::addToAgent(const std::string& socket, std::string_view privateKey, std::string_view passphrase,
                          const std::stop_token& stop) const {
    Texts environment = askpassEnvironment(askpassProgram_, passphrase);
    environment.push_back("SSH_AUTH_SOCK=" + socket);
    return runSshAdd({"-q", "-"}, std::move(environment), normalized(privateKey), stop);
}

bool KeyTools::emptyAgent(const std::string& socket, const std::stop_token& stop) {
    return runSshAdd({"-D"}, {"SSH_AUTH_SOCK=" + socket}, {}, stop);
}

} // namespace tidewell
