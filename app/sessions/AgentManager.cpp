#include "app/sessions/AgentManager.h"

#include "platform/File.h"
#include "platform/Log.h"
#include "platform/Text.h"

#include <algorithm>
#include <cstdlib>
#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <thread>
#include <unistd.h>
#include <utility>

namespace tidewell {

namespace {

namespace fs = std::filesystem;
using namespace std::chrono_literals;

std::size_t materialHash(const SSHKeyEntry& key) {
    const std::hash<std::string> hash;
    return hash(key.privateKey) ^ hash(key.passphrase);
}

} // namespace

std::optional<AgentManager::SocketFolder> AgentManager::SocketFolder::take(const fs::path& usual) {
    if (auto folder = locked(usual)) return folder;
    std::string fresh = usual.string() + "-XXXXXX";
    if (!mkdtemp(fresh.data())) return std::nullopt;
    auto folder = locked(fresh);
    if (folder) folder->isTemporary = true;
    return folder;
}

/// Others may write beside the folder, so it must prove to be a real one of ours before it is used.
std::optional<AgentManager::SocketFolder> AgentManager::SocketFolder::locked(const fs::path& path) {
    mkdir(path.c_str(), 0700);
    platform::Descriptor folder(open(path.c_str(), O_RDONLY | O_DIRECTORY | O_NOFOLLOW | O_CLOEXEC));
    struct stat status{};
    if (!folder || fstat(folder.get(), &status) != 0 || status.st_uid != getuid()) return std::nullopt;
    if (fchmod(folder.get(), 0700) != 0) return std::nullopt;
    auto lock = platform::FileLock::tryLock("lock", folder.get());
    if (!lock) return std::nullopt;
    flock(folder.get(), LOCK_SH | LOCK_NB); // what cleans up /tmp leaves a locked folder alone
    return SocketFolder{.path = path, .folder = std::move(folder), .lock = std::move(*lock)};
}

bool AgentManager::SocketFolder::isInPlace() const {
    struct stat ours{}, there{};
    return fstat(folder.get(), &ours) == 0 && lstat(path.c_str(), &there) == 0 &&
           ours.st_dev == there.st_dev && ours.st_ino == there.st_ino;
}

AgentManager::AgentManager(const Surroundings& surroundings)
    : folder_(SocketFolder::take(surroundings.agentFolder)),
      socketPath_(folder_ ? folder_->path / "agent.sock" : "none"), // ssh knows "none" as no agent at all
      publicKeyFolder_(surroundings.publicKeyFolder()),
      tools_(surroundings.askpassProgram) {
    queue_.async([this] { discardOldSocket(); });
}

AgentManager::~AgentManager() {
    stop();
    std::error_code ignored;
    if (folder_ && folder_->isTemporary) fs::remove_all(folder_->path, ignored);
}

void AgentManager::sync(std::vector<SSHKeyEntry> keys) {
    requests_.withLock([&](Requests& requests) { requests.keys = std::move(keys); });
    queue_.async([this] { handleRequests(); });
}

void AgentManager::stop() {
    requests_.withLock([](Requests& requests) {
        requests.end.request_stop();
        requests.keys.reset();
    });
    queue_.sync([this] { handleRequests(); });
}

void AgentManager::whenReady(std::vector<platform::Uuid> keys, std::shared_ptr<platform::Queue> queue,
                             platform::Job job) {
    requests_.withLock([&](Requests& requests) {
        requests.logins.emplace_back(std::move(keys), std::move(queue), std::move(job));
    });
    queue_.async([this] { handleRequests(); });
}

fs::path AgentManager::publicKeyFile(const platform::Uuid& key) const {
    return publicKeyFolder_ / (key.text() + ".pub");
}

/// Looks after each key whether somebody has asked for something more urgent.
void AgentManager::handleRequests() {
    do {
        Requests requests = requests_.withLock([](Requests& all) { return std::exchange(all, {}); });
        if (requests.end.stop_requested()) stopAgent();
        if (requests.keys) applyKeys(std::move(*requests.keys));
        for (Login& login : requests.logins) prepare(std::move(login));
    } while (loadNextKey());
}

void AgentManager::applyKeys(std::vector<SSHKeyEntry> keys) {
    std::map<platform::Uuid, std::size_t> wanted;
    for (const SSHKeyEntry& key : keys) wanted.emplace(key.id, materialHash(key));
    // The only way for a single key to leave the agent is a new agent.
    const bool holdsOnlyWanted = std::ranges::includes(wanted, loadedKeyHash_);
    if (!holdsOnlyWanted) stopAgent();
    keys_ = std::move(keys);
    tried_.clear();
    startAgent();
}

void AgentManager::prepare(Login login) {
    if (!keys_.empty()) startAgent();
    for (const SSHKeyEntry& key : keys_)
        if (std::ranges::count(login.keys, key.id) > 0) load(key);
    login.queue->async(std::move(login.job));
}

/// False when none is left.
bool AgentManager::loadNextKey() {
    const auto next =
        std::ranges::find_if(keys_, [&](const SSHKeyEntry& key) { return !tried_.contains(key.id); });
    if (next == keys_.end()) return false;
    load(*next);
    return true;
}

void AgentManager::load(const SSHKeyEntry& key) {
    const bool isNew = tried_.insert(key.id).second && !loadedKeyHash_.contains(key.id);
    const std::stop_token end = askedToEnd();
    if (!isNew || key.privateKey.empty() || end.stop_requested()) return;
    if (isOurs() && tools_.addToAgent(socketPath_, key.privateKey, key.passphrase, end))
        loadedKeyHash_.emplace(key.id, materialHash(key));
    writePublicKey(key);
}

/// Unless it runs, or the socket could be somebody else's.
void AgentManager::startAgent() {
    if (!isOurs() || (agent_ && agent_->isRunning())) return;
    discardOldSocket();
    if (hasSocket()) return;
    agent_ = std::make_unique<platform::HelperProgram>(platform::HelperProgram::Command{
        .path = "/usr/bin/ssh-agent",
        .arguments = {"-D", "-a", socketPath_},
        .environment = {"PATH=/usr/bin:/bin"},
    });
    loadedKeyHash_.clear();
    tried_.clear();
    // A busy machine may need long for it, and no key is tried twice.
    const std::stop_token end = askedToEnd();
    for (int i = 0; i < 1000 && !end.stop_requested() && agent_->isRunning() && !hasSocket(); ++i)
        std::this_thread::sleep_for(20ms);
}

void AgentManager::stopAgent() {
    const bool hadSocket = agent_ != nullptr;
    agent_.reset();
    if (hadSocket) unlink(socketPath_.c_str());
    loadedKeyHash_.clear();
    keys_.clear();
}

/// Whoever ends the agent waits on the main thread. So what takes long asks for this meanwhile.
std::stop_token AgentManager::askedToEnd() {
    return requests_.withLock([](const Requests& next) { return next.end.get_token(); });
}

bool AgentManager::isOurs() const {
    return folder_ && folder_->isInPlace();
}

bool AgentManager::hasSocket() const {
    return folder_ && access(socketPath_.c_str(), F_OK) == 0;
}

/// An agent that outlived a crash of this program must not keep its keys. When there is no time to empty it,
/// the next start does so.
void AgentManager::discardOldSocket() {
    if (!hasSocket()) return;
    const std::stop_token end = askedToEnd();
    KeyTools::emptyAgent(socketPath_, end);
    if (!end.stop_requested()) unlink(socketPath_.c_str());
}

void AgentManager::writePublicKey(const SSHKeyEntry& key) {
    if (key.publicKey.empty()) return;
    std::error_code ignored;
    fs::create_directories(publicKeyFolder_, ignored);
    const std::string_view line = platform::trimmed(key.publicKey, " \t\r\n\v\f");
    const fs::path file = publicKeyFile(key.id);
    // Where the agent lacks the key, ssh tries this file as a private one, and warns if others can read it.
    if (!platform::replaceFile(file, std::string(line) + "\n"))
        platform::log(platform::LogLevel::warning, "agent", "can't write " + file.string());
}

} // namespace tidewell
