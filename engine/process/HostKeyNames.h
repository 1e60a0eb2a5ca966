#pragma once

#include "engine/process/KittyKeyEvent.h"

#include <optional>
#include <string>

namespace cobaltine {

/// A key by the names of the web's UI Events, so that a front end of any kind can pass keys on.
struct HostKey {
    std::string key;  ///< what the key means: "a", "ArrowUp"
    std::string code; ///< which key it is: "KeyA", "Numpad8"

    bool operator==(const HostKey&) const = default;
};

/// None for keys that type a character.
std::optional<KittyFunctionalKey> functionalKey(const HostKey& names);

/// Names that lead back to the key; empty ones for a key that has none.
HostKey hostKey(const KittyKey& key);

} // namespace cobaltine
