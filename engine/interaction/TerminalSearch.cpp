#include "engine/interaction/TerminalSearch.h"

#include "engine/reports/TextExport.h"
#include "engine/selection/FindAndSelect.h"

#include <algorithm>

namespace cobaltine {

std::optional<std::string> TerminalSearch::find(const SearchPattern& pattern, const Step& step) {
    std::optional<std::string> line;
    const auto found = host_.locked([&](const Terminal& terminal) {
        if (step.mayStay) host_.search().beginAnew();
        auto match =
            findAndSelect(host_.search(), host_.selection(), pattern, step.direction, step.highlights);
        if (match)
            line = getText(terminal, {0, match->row},
                           {terminal.cols(), cellsOf(*match, terminal.cols()).end.row});
        return match;
    });
    host_.requestFrame();
    if (found && step.scrollsToResult) reveal(*found);
    return line;
}

/// The match comes into the middle of the screen, unless it is seen already.
void TerminalSearch::reveal(const SearchResult& match) {
    const std::int64_t row = match.row;
    const auto target = host_.locked([&](const Terminal& terminal) {
        const Buffer& buffer = terminal.buffer();
        const bool isInView = row >= buffer.yDisp() && row < buffer.yDisp() + buffer.rows();
        const bool isSeen =
            isInView && !host_.isCovered(row - buffer.yDisp(), {match.col, match.col + match.size});
        if (isSeen || terminal.isCurrentBufferAlternate()) return std::optional<std::int64_t>();
        const std::int64_t last = std::max<std::int64_t>(buffer.lines().count() - buffer.rows(), 0);
        return std::optional(std::clamp<std::int64_t>(row - buffer.rows() / 2, 0, last));
    });
    if (target) host_.scrollTo(*target);
}

TerminalSearch::Count TerminalSearch::count(const SearchPattern& pattern, std::int64_t limit) {
    return host_.locked([&](Terminal&) {
        SearchService& search = host_.search();
        std::optional<Position> current;
        if (const auto& last = search.lastResult())
            current = {.col = last->col, .row = last->row};
        else if (const auto selected = searchSelection(host_.selection()))
            current = selected->start;
        return Count{.matches = search.countMatches(pattern, limit, current),
                     .generation = search.generation()};
    });
}

std::int64_t TerminalSearch::generation() {
    return host_.locked([&](Terminal&) { return host_.search().generation(); });
}

void TerminalSearch::clear(SearchService::Highlights highlights) {
    host_.locked([&](Terminal&) {
        host_.search().reset(highlights);
        host_.selection().selectNone();
    });
    host_.requestFrame();
}

void TerminalSearch::clearHighlights(std::optional<SearchHighlightOwner> owner) {
    host_.locked([&](Terminal&) {
        auto& patterns = host_.search().highlightPatterns;
        owner ? void(patterns.erase(*owner)) : patterns.clear();
    });
    host_.requestFrame();
}

std::string TerminalSearch::selectedText() {
    return host_.locked([&](Terminal&) {
        const SelectionService& selection = host_.selection();
        return selection.isActive() ? selection.getSelectedText() : std::string();
    });
}

} // namespace cobaltine
