#pragma once

#include "tests/app/vault/TestMachine.h"

namespace tidewell {

/// A machine with an open vault.
struct OpenVault : TestMachine {
    explicit OpenVault(const VaultData& vault = {}) : store(storeOn(fileWith(vault))) { open(); }

    void open() { EXPECT_TRUE(store.openLocal(keys)); }

    const MasterKeys keys = *MasterKeys::derive("silver maple lanterns", {}, 1);
    VaultStore store;

  private:
    std::string fileWith(const VaultData& vault) const {
        LocalFile local;
        EXPECT_TRUE(local.seal(vault, keys));
        return local.json();
    }
};

} // namespace tidewell
