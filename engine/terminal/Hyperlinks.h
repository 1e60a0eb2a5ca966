#pragma once

#include "engine/model/TinyAtom.h"

#include <bitset>
#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <variant>
#include <vector>

namespace cobaltine {

class LinkedLine;

/// The link that new text belongs to, and the payload codes that this terminal's cells hold.
struct Hyperlinks {
    struct Unavailable {}; ///< no code could be had
    /// An address that no cell needed yet, its code, or neither.
    using Active = std::variant<std::string, TinyAtom, Unavailable>;
    std::optional<Active> active;

    using Codes = std::bitset<65'536>;
    Codes held;
    static constexpr std::size_t leastCountToCollect = 1024;
    /// With so many codes held, unused ones are released before the next is taken.
    std::size_t collectAtCount = leastCountToCollect;
    std::int64_t linksUntilCollectRetry = 0;

    /// Links seen before, so that the same one again gets the same code.
    struct Known {
        std::string payload;
        std::uint16_t code = 0;
    };
    std::vector<Known> known;

    /// The last line of text that was searched for links.
    std::shared_ptr<const LinkedLine> lastLine;
};

} // namespace cobaltine
