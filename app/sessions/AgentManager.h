#pragma once

#include "app/sessions/KeyTools.h"
#include "app/vault/KeyAgent.h"
#include "app/vault/Surroundings.h"
#include "app/vault/VaultData.h"
#include "platform/Descriptor.h"
#include "platform/FileLock.h"
#include "platform/HelperProgram.h"
#include "platform/SerialQueue.h"

#include <map>
#include <memory>
#include <optional>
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
    /// Waits for what `sync` has begun, then ends the agent.
    void stop() override;

    /// Where everything happens to the agent, in the order it was asked for.
    platform::Queue& queue() { return queue_; }
    /// Runs the job on the other queue once the agent has done what it was asked for so far. Nobody waits.
    void whenReady(std::shared_ptr<platform::Queue> queue, platform::Job job);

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

    void applyKeys(const std::vector<SSHKeyEntry>& keys);
    bool startAgent();
    void stopAgent();
    bool hasSocket() const;
    void discardOldSocket();
    void writePublicKey(const SSHKeyEntry& key);

    const std::optional<SocketFolder> folder_; ///< without one there is no agent
    const std::string socketPath_;
    const std::filesystem::path publicKeyFolder_;
    const KeyTools tools_;

    // Used on the queue only.
    std::unique_ptr<platform::HelperProgram> agent_;
    std::map<platform::Uuid, std::size_t> loadedKeyHash_; ///< of text and passphrase, as the agent has them

    platform::SerialQueue queue_{"tidewell.agent"};
};

} // namespace tidewell
