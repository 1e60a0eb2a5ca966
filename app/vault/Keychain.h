#pragma once

#include "app/vault/FingerprintHardware.h"
#include "app/vault/MasterKeys.h"
#include "app/vault/Surroundings.h"

#include <filesystem>
#include <functional>
#include <optional>
#include <string_view>

namespace tidewell {

/// Keeps the master keys in a file that only this machine can open, after a fingerprint.
///
/// Nothing here reports a failure: what can't be kept is not there, and the user types the password.
class Keychain {
  public:
    Keychain(const Surroundings& surroundings, FingerprintHardware& hardware);

    bool holdsKeys() const;

    void enable(const MasterKeys& keys);
    /// Calls back once, with the keys unless anything failed or was refused. Without a readable file nobody
    /// is asked for a fingerprint.
    void unlock(std::string_view reason, std::move_only_function<void(std::optional<MasterKeys>)> done);
    void disable();

  private:
    std::filesystem::path file_;
    FingerprintHardware& hardware_;
};

} // namespace tidewell
