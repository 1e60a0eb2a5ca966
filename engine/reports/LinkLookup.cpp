#include "engine/reports/LinkLookup.h"

#include "engine/reports/LinkedLine.h"
#include "engine/terminal/Terminal.h"
#include "platform/Text.h"

#include <algorithm>

namespace cobaltine {

namespace {

/// The column of the character that a cell belongs to; none outside the buffer.
std::optional<std::int64_t> characterColumn(Position at, const Buffer& buffer) {
    if (at.row < 0 || at.row >= buffer.lines().count()) return std::nullopt;
    const BufferLine& line = buffer.lines()[at.row];
    const std::int64_t columns = std::min(line.count(), buffer.cols());
    if (columns < 1) return std::nullopt;
    const std::int64_t column = std::clamp<std::int64_t>(at.col, 0, columns - 1);
    const bool isSecondHalf = column > 0 && !line[column].hasCharacter() && line[column - 1].isWide();
    return isSecondHalf ? column - 1 : column;
}

} // namespace

std::optional<std::string> link(Terminal& terminal, LinkLookupLocation at, LinkLookupMode mode) {
    const Buffer& buffer = terminal.buffer();
    const std::optional<Position> position = resolveLinkLocation(at, buffer);
    if (!position) return std::nullopt;
    std::optional<LinkMatch> match = explicitLinkMatch(terminal, *position, buffer);
    if (!match && mode == LinkLookupMode::explicitAndImplicit)
        match = implicitLinkMatch(terminal, *position, buffer);
    if (!match) return std::nullopt;
    return std::move(match->text);
}

std::optional<Position> resolveLinkLocation(LinkLookupLocation at, const Buffer& buffer) {
    const std::int64_t count = buffer.lines().count();
    if (count == 0) return std::nullopt;
    const std::int64_t top = at.rows == LinkLookupLocation::Rows::screen ? buffer.yDisp() : 0;
    // Cut first, so that no sum leaves the range of the numbers.
    const std::int64_t row = std::clamp<std::int64_t>(at.position.row, -top, count);
    return Position{.col = std::clamp<std::int64_t>(at.position.col, 0, buffer.cols() - 1),
                    .row = std::min(row + top, count - 1)};
}

std::optional<LinkMatch> explicitLinkMatch(const Terminal& terminal, Position at, const Buffer& buffer) {
    const std::optional<std::int64_t> column = characterColumn(at, buffer);
    if (!column || !terminal.options().enableOsc8Hyperlinks) return std::nullopt;
    const auto cells = buffer.lines()[at.row].cells();
    const std::uint16_t payload = cells[static_cast<std::size_t>(*column)].payload();
    std::optional<std::string> address = hyperlinkAddress(payload);
    if (!address) return std::nullopt;

    const auto belongs = [&](std::int64_t other) {
        return cells[static_cast<std::size_t>(other)].payload() == payload;
    };
    ColumnRange range{.start = *column, .end = *column + 1};
    while (range.start > 0 && belongs(range.start - 1)) --range.start;
    while (range.end < std::min(std::ssize(cells), buffer.cols()) && belongs(range.end)) ++range.end;
    return LinkMatch{.text = std::move(*address),
                     .row = at.row,
                     .range = range,
                     .isExplicit = true,
                     .rowRanges = {{at.row, range}}};
}

std::optional<LinkMatch> implicitLinkMatch(Terminal& terminal, Position at, const Buffer& buffer) {
    const std::optional<std::int64_t> column = characterColumn(at, buffer);
    if (!column) return std::nullopt;
    std::shared_ptr<const LinkedLine>& line = terminal.hyperlinks.lastLine;
    const LinkedLine::Rows rows = LinkedLine::rowsAround(at.row, buffer);
    if (!line || !line->isUnchanged(rows, buffer)) line = std::make_shared<const LinkedLine>(rows, buffer);
    return line->linkAt({.col = *column, .row = at.row}, rows);
}

std::optional<std::string> hyperlinkAddress(std::uint16_t payload) {
    const std::any target = TinyAtom{payload}.target();
    const auto* link = std::any_cast<std::string>(&target);
    if (!link) return std::nullopt;
    // The parameters come first.
    const std::size_t semicolon = link->find(';');
    if (semicolon == std::string::npos || semicolon + 1 == link->size()) return std::nullopt;
    return link->substr(semicolon + 1);
}

std::map<std::string, std::string> hyperlinkParameters(std::uint16_t payload) {
    const std::any target = TinyAtom{payload}.target();
    const auto* link = std::any_cast<std::string>(&target);
    std::map<std::string, std::string> parameters;
    if (!link) return parameters;
    for (const std::string_view item :
         platform::pieces(std::string_view(*link).substr(0, link->find(';')), ':'))
        if (const auto pair = platform::pieces(item, '='); pair.size() == 2)
            parameters.insert_or_assign(std::string(pair[0]), std::string(pair[1]));
    return parameters;
}

} // namespace cobaltine
