#pragma once

#include "engine/model/BufferLine.h"
#include "engine/model/Position.h"

#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <vector>

namespace cobaltine {

class Buffer;
class Terminal;

// Finds the link under a cell: one that a program made, or text that looks like one. The caller holds the
// terminal's lock. Rows count from the oldest line kept.

struct LinkMatch {
    struct RowRange {
        std::int64_t row = 0;
        ColumnRange range;
        bool operator==(const RowRange&) const = default;
    };

    std::string text; ///< the address
    std::int64_t row = 0;
    ColumnRange range; ///< on that row
    bool isExplicit = false;
    std::vector<RowRange> rowRanges; ///< all that the link covers

    bool operator==(const LinkMatch&) const = default;
};

struct LinkLookupLocation {
    enum class Rows : std::uint8_t {
        buffer,
        screen
    }; ///< those of the screen as far as the user has scrolled

    Position position;
    Rows rows = Rows::buffer;
};

enum class LinkLookupMode : std::uint8_t { explicitOnly, explicitAndImplicit };

std::optional<std::string> link(Terminal& terminal, LinkLookupLocation at, LinkLookupMode mode);

/// The nearest cell that there is; none when the buffer has no lines.
std::optional<Position> resolveLinkLocation(LinkLookupLocation at, const Buffer& buffer);

std::optional<LinkMatch> explicitLinkMatch(const Terminal& terminal, Position at, const Buffer& buffer);

/// Looks at the line of text, over all the rows that it fills, as far as a link can reach. The terminal
/// remembers the last one.
std::optional<LinkMatch> implicitLinkMatch(Terminal& terminal, Position at, const Buffer& buffer);

/// Where a link that a program made leads to, by the payload code of its cells.
std::optional<std::string> hyperlinkAddress(std::uint16_t payload);
/// What the program said of it besides.
std::map<std::string, std::string> hyperlinkParameters(std::uint16_t payload);

} // namespace cobaltine
