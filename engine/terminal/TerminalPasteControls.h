#pragma once

#include "engine/model/Bytes.h"

#include <optional>
#include <set>
#include <vector>

namespace cobaltine {

/// Decides whether a pasted text may go to the program in the terminal, and in which form.
struct TerminalPasteControls {
    /// Blanks in every paste.
    static const std::set<std::uint8_t> fixedDisallowedBytes;
    /// What a line discipline usually acts on, for when the real characters cannot be read.
    static const std::set<std::uint8_t> approximateTerminalControlBytes;

    /// The bytes to send. Nothing when the text could run a command line by line or end the bracketed paste
    /// early, unless unsafe pastes are allowed.
    static std::optional<std::vector<std::uint8_t>> sanitize(Bytes text, bool bracketedPasteMode,
                                                             const std::set<std::uint8_t>& controlBytes,
                                                             bool allowUnsafe);
};

} // namespace cobaltine
