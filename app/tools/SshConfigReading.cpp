#include "app/tools/SshConfigReading.h"

#include "platform/Crypto.h"
#include "platform/File.h"
#include "platform/Text.h"

#include <QCoroFuture>
#include <QtConcurrentMap>
#include <QtConcurrentRun>
#include <algorithm>
#include <cstdlib>

namespace tidewell {

namespace {

namespace fs = std::filesystem;
using Key = SshConfigReading::Key;
using Server = SshConfigReading::Server;

/// The file behind an "IdentityFile", which may hold letters for parts of the destination and names from the
/// environment. None when only ssh can tell, or when it is told to use no file.
std::optional<fs::path> keyPath(const std::string& setting, const SshAnswer& answer,
                                const SshConfigFile& file) {
    if (setting == "none") return std::nullopt;
    std::string path;
    for (std::size_t i = 0; i < setting.size(); ++i) {
        if (setting.compare(i, 2, "${") == 0) {
            const std::size_t end = std::min(setting.find('}', i), setting.size());
            const char* value = std::getenv(setting.substr(i + 2, end - i - 2).c_str());
            if (!value) return std::nullopt;
            path += value;
            i = end;
            continue;
        }
        if (setting[i] != '%' || i + 1 == setting.size()) {
            path += setting[i];
            continue;
        }
        switch (setting[++i]) {
        case '%': path += '%'; break;
        case 'd': path += file.home; break;
        case 'h': path += answer["hostname"]; break;
        case 'n': path += answer["host"]; break;
        case 'p': path += answer["port"]; break;
        case 'r': path += answer["user"]; break;
        default: return std::nullopt;
        }
    }
    return file.expanded(path);
}

std::string publicHalf(const std::string& privateKey, fs::path file, const KeyTools& tools) {
    if (!KeyTools::isEncrypted(privateKey)) return tools.derivePublicKey(privateKey, "").value_or("");
    const std::string text = platform::readFile(file += ".pub").value_or("");
    return std::string(platform::trimmed(text, " \t\r\n"));
}

std::optional<Key> keyIn(const fs::path& file, const KeyTools& tools) {
    std::error_code ignored;
    if (!fs::is_regular_file(file, ignored)) return std::nullopt;
    auto text = platform::readFile(file);
    if (!text || !text->contains("PRIVATE KEY-----")) return std::nullopt; // it may be a public half
    Key key{.name = file.filename(), .privateKey = *text, .publicKey = publicHalf(*text, file, tools)};
    // Only ssh itself can ask for a token's PIN, and for a touch.
    return KeyTools::isOnToken(key.publicKey) ? std::nullopt : std::optional(key);
}

/// One that ssh presents along with the key. The vault can't hold it.
bool hasCertificate(fs::path keyFile) {
    std::error_code ignored;
    return fs::exists(keyFile += "-cert.pub", ignored);
}

/// Takes the first key that ssh would try. What ssh tries without any settings, it also finds by itself.
void findKeys(Server& server, const SshAnswer& defaults, const SshConfigFile& file, const KeyTools& tools) {
    const auto& settings = server.answer.all("identityfile");
    if (settings == defaults.all("identityfile")) return;
    const auto& plain = server.plainAnswer.all("identityfile");
    // The usual ones are for who names none. Once ssh is given a key, it no longer looks for them.
    const bool losesPlainOnes = plain == defaults.all("identityfile");
    for (const std::string& setting : settings) {
        const auto path = keyPath(setting, server.answer, file);
        if (path && !server.key) {
            server.key = keyIn(*path, tools);
            if (server.key && !hasCertificate(*path)) continue;
        }
        std::error_code ignored;
        const bool matters = !path || fs::exists(*path, ignored);
        if (matters && (losesPlainOnes || std::ranges::count(plain, setting) == 0)) server.hasMoreKeys = true;
    }
}

std::expected<Server, std::string> ask(const std::string& name, const SshConfigFile& file) {
    const auto answer = SshAnswer::to({"-F", file.path, "--", name});
    if (!answer) return std::unexpected(answer.error());
    const auto plain = SshAnswer::to({"-F", file.path, "-p", (*answer)["port"], "--", (*answer)["hostname"]});
    if (!plain) return std::unexpected(plain.error());
    return Server{.name = name, .answer = *answer, .plainAnswer = *plain};
}

} // namespace

SshConfigReading SshConfigReading::of(const SshConfigFile& file, const KeyTools& tools) {
    SshConfigReading reading;
    const std::vector<std::string> names = file.names();
    std::error_code ignored;
    if (!fs::exists(file.path, ignored)) reading.problem = "файла ~/.ssh/config нет";
    if (names.empty()) return reading;
    reading.defaults = SshAnswer::to({"-F", "/dev/null", "localhost"}).value_or(SshAnswer());
    reading.unnamed = SshAnswer::to({"-F", file.path, "unnamed.invalid"}).value_or(SshAnswer());

    using Answer = std::expected<Server, std::string>;
    const auto answers =
        QtConcurrent::blockingMapped<std::vector<Answer>>(names, [&](const std::string& name) {
            Answer server = ask(name, file);
            if (server) findKeys(*server, reading.defaults, file, tools);
            platform::releaseCryptoThread();
            return server;
        });
    for (const Answer& answer : answers) {
        if (answer) {
            reading.servers.push_back(*answer);
        } else if (reading.problem.empty()) {
            reading.problem = answer.error().substr(0, answer.error().find_first_of("\r\n"));
        }
    }
    if (!reading.servers.empty()) reading.problem.clear(); // ssh has no use for the other names either
    return reading;
}

QCoro::Task<SshConfigReading> SshConfigReading::inBackground(SshConfigFile file, KeyTools tools) {
    co_return co_await QtConcurrent::run(
        [file = std::move(file), tools = std::move(tools)] { return of(file, tools); });
}

} // namespace tidewell
