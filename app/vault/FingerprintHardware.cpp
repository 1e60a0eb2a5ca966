#include "app/vault/FingerprintHardware.h"

namespace tidewell {

namespace {

struct NoHardware : FingerprintHardware {
    bool isAvailable() const override { return false; }
    std::optional<NewKey> createKey() override { return std::nullopt; }
    void confirm(std::string_view, std::move_only_function<void(Agreement)> done) override { done({}); }
};

} // namespace

FingerprintHardware& FingerprintHardware::ofThisMachine() {
    static NoHardware none;
    return none;
}

} // namespace tidewell
