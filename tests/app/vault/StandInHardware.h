#pragma once

#include "app/vault/FingerprintHardware.h"

#include <map>
#include <string>

namespace tidewell {

/// Accepts or refuses fingerprints as told, and counts how often it asked.
class StandInHardware : public FingerprintHardware {
  public:
    bool accepts = true;
    int asked = 0;
    std::string lastReason;

    void forgetKeys() { keys_.clear(); }

    bool isAvailable() const override { return true; }
    std::optional<NewKey> createKey() override {
        const platform::Bytes handle(1, static_cast<std::uint8_t>(keys_.size()));
        const auto& key = keys_.emplace(handle, *platform::AgreementKey::generate()).first->second;
        return NewKey{handle, key.publicKey()};
    }
    void confirm(std::string_view reason, std::move_only_function<void(Agreement)> done) override {
        ++asked;
        lastReason = reason;
        if (!accepts) return done({});
        done([this](std::span<const std::uint8_t> handle,
                    std::span<const std::uint8_t> other) -> std::optional<platform::AgreementKey::Shared> {
            const auto key = keys_.find(platform::Bytes(handle.begin(), handle.end()));
            return key == keys_.end() ? std::nullopt : key->second.sharedSecret(other);
        });
    }

  private:
    std::map<platform::Bytes, platform::AgreementKey> keys_;
};

} // namespace tidewell
