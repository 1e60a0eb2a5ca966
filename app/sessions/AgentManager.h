#pragma once

#include "app/sessions/KeyTools.h"
#include "app/vault/KeyAgent.h"
#include "app/vault/Surroundings.h"
#include "app/vault/VaultData.h"
#include "engine/model/Locked.h"
#include "platform/Descriptor.h"
#include "platform/FileLock.h"
#include "platform/HelperProgram.h"
#include "platform/SerialQueue.h"

#include <map>
#include <memory>
#include <optional>
#include <set>
#include <stop_token>
#include <string>
#include <vector>

namespace tidewell {

/// The program's own ssh-agent. While the vault is open it holds exactly the vault's keys, so that ssh never
/// needs them in files.
///
/// A key that can't be loaded is left out without a word, and tried again at the next `sync`.
class AgentManager final : public KeyAgent {
  public:
    explicit AgentManager(const Surroundings& surroundings);
    ~AgentManager() override;
    AgentManager(const AgentManager&) = delete;
    AgentManager& operator=(const AgentManager&) = delete;

    /// Brings the agent in step with the vault's keys, without tombstones. Returns at once.
    void sync(std::vector<SSHKeyEntry> keys) override;
    /// Ends the agent, and gives up the keys that are still on their way there.
    void stop() override;

    /// Where everything happens to the agent.
    platform::Queue& queue() { return queue_; }
    /// Runs the job on the other queue once these keys, which go before all others, were loaded. An agent
    /// that was ended from outside is replaced for them. Nobody waits.
    void whenReady(std::vector<platform::Uuid> keys, std::shared_ptr<platform::Queue> queue,
                   platform::Job job);

    const std::string& socketPath() const { return socketPath_; }
    /// Names the key to ssh. Written when the key is loaded, and never deleted.
    std::filesystem::path publicKeyFile(const platform::Uuid& key) const;

  private:
    /// The socket's folder, this program's alone while it runs.
    struct SocketFolder {
        std::filesystem::path path;
        platform::Descriptor folder;
        platform::FileLock lock;
        bool isTemporary = false;

        /// The usual folder, or a new one beside it while that can't be trusted or another program uses it.
        static std::optional<SocketFolder> take(const std::filesystem::path& usual);
        static std::optional<SocketFolder> locked(const std::filesystem::path& path);

        /// Once the folder is gone, anybody could put another one there, with an agent that collects keys.
        bool isInPlace() const;
    };

    struct Login {
        std::vector<platform::Uuid> keys;
        std::shared_ptr<platform::Queue> queue;
        platform::Job job;
    };
    /// What nobody has seen to yet.
    struct Requests {
        std::stop_source end{}; ///< of the agent, and of the key that is on its way there
        std::optional<std::vector<SSHKeyEntry>> keys{};
        std::vector<Login> logins{};
    };

    void handleRequests();
    void applyKeys(std::vector<SSHKeyEntry> keys);
    void prepare(Login login);
    bool loadNextKey();
    void load(const SSHKeyEntry& key);
    void startAgent();
    void stopAgent();
    std::stop_token askedToEnd();
    bool isOurs() const;
    bool hasSocket() const;
    void discardOldSocket();
    void writePublicKey(const SSHKeyEntry& key);

    const std::optional<SocketFolder> folder_; ///< without one there is no agent
    const std::string socketPath_;
    const std::filesystem::path publicKeyFolder_;
    const KeyTools tools_;

    cobaltine::Locked<Requests> requests_;

    // Used on the queue only.
    std::vector<SSHKeyEntry> keys_;  ///< of the open vault
    std::set<platform::Uuid> tried_; ///< with the present agent, since the vault's last change
    std::unique_ptr<platform::HelperProgram> agent_;
    std::map<platform::Uuid, std::size_t> loadedKeyHash_; ///< of text and passphrase, as the agent has them

    platform::SerialQueue queue_{"tidewell.agent"};
};

} // namespace tidewell
