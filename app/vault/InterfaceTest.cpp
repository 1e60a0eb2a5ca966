#include "app/vault/InterfaceTest.h"

#include "app/vault/VaultSettings.h"

#include <cstdlib>

namespace tidewell {

std::unique_ptr<InterfaceTest> InterfaceTest::ifAsked() {
    const char* folder = std::getenv("TIDEWELL_UI_TEST_DIR");
    return folder ? std::unique_ptr<InterfaceTest>(new InterfaceTest(folder)) : nullptr;
}

InterfaceTest::InterfaceTest(const std::filesystem::path& folder) : surroundings_(*fresh_) {
    surroundings_.applicationFolder = folder;
    surroundings_.settingsFile = folder / "settings.json";
    std::error_code ignored; // whoever writes there reports it
    std::filesystem::create_directories(folder, ignored);
}

QCoro::Task<VaultStore::Outcome> InterfaceTest::prepare(VaultStore& store) const {
    store.settings().set(setting::syncEnabled, false);
    store.settings().set(setting::touchIDEnabled, false);
    if (store.phase() != VaultStore::Phase::setup) co_return {};
    const char* password = std::getenv("TIDEWELL_UI_TEST_PASSWORD");
    co_return co_await store.create(
        platform::SecretText(password ? password : platform::Uuid::random().text()));
}

} // namespace tidewell
