#pragma once

#include "app/sessions/KeyTools.h"
#include "app/tools/SshAnswer.h"
#include "app/tools/SshConfigFile.h"

#include <QCoroTask>
#include <optional>

namespace tidewell {

/// What ssh knows about the servers that a person has named in its settings.
struct SshConfigReading {
    struct Key {
        std::string name; ///< of its file
        std::string privateKey;
        std::string publicKey;
    };
    struct Server {
        std::string name;
        SshAnswer answer;      ///< for the name
        SshAnswer plainAnswer; ///< for the bare address and port that the name stands for
        std::optional<Key> key{};
        bool hasMoreKeys = false; ///< with the name ssh tries others than with the address, or none
    };

    std::vector<Server> servers{};
    SshAnswer defaults{};  ///< without any settings
    SshAnswer unnamed{};   ///< for a server that the settings don't name
    std::string problem{}; ///< why there are none; in ssh's words when it takes none of the names

    /// Asks ssh about each name, which takes its time.
    static SshConfigReading of(const SshConfigFile& file, const KeyTools& tools);
    /// The same on other threads.
    static QCoro::Task<SshConfigReading> inBackground(SshConfigFile file, KeyTools tools);
};

} // namespace tidewell
