#pragma once

#include "engine/process/TerminalKeyEvent.h"

#include <optional>
#include <string>
#include <string_view>

namespace tidewell {

/// One key or paste of the user, as the rules of a tab see it.
struct TypedInput {
    std::string_view bytes; ///< a key's are those that it has without the kitty protocol
    bool isRepeat = false;  ///< the key is held down
};

/// What the key sends where no program asked for another keyboard protocol. None for its release, which is no
/// input.
std::optional<std::string> plainBytes(const cobaltine::TerminalKeyEvent& key);

} // namespace tidewell
