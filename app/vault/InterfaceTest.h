#pragma once

#include "app/vault/VaultStore.h"

#include <memory>

namespace tidewell {

/// A start of the program under a test that works its windows. The test keeps its vault and its
/// settings in a folder of its choice; nothing here is the person's.
class InterfaceTest {
  public:
    /// None unless TIDEWELL_UI_TEST_DIR names the folder.
    static std::unique_ptr<InterfaceTest> ifAsked();

    const Surroundings& surroundings() const { return surroundings_; }

    /// Switches off what reaches beyond the folder, and makes the vault if there is none. Its password stands
    /// in TIDEWELL_UI_TEST_PASSWORD; without that nobody knows it.
    QCoro::Task<VaultStore::Outcome> prepare(VaultStore& store) const;

  private:
    explicit InterfaceTest(const std::filesystem::path& folder);

    FreshSurroundings fresh_;
    Surroundings surroundings_;
};

} // namespace tidewell
