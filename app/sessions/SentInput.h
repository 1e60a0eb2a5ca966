#pragma once

#include "app/sessions/RecalledLine.h"

#include <optional>
#include <string>
#include <vector>

namespace tidewell {

/// What a batch of the user's input, once it is sent, means to the rest of the session.
struct SentInput {
    bool beginsLine = false;    ///< nothing stood in the line before
    bool endsLine = false;      ///< a Return is the last thing in it
    bool isBelowOutput = false; ///< of the command before, where a program may ask something
    bool startsCommand = false; ///< one of its lines stood at the prompt for all to see
    bool opensEditor = false;   ///< for the line; bash runs what that leaves, without a Return
    /// The lines that it ends. None for one that only the shell knows, which recalled or completed it.
    std::vector<std::optional<std::string>> lines{};
    RecalledLine recalled{}; ///< where lines have begun, this one included
};

} // namespace tidewell
