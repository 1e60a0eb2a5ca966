#include "engine/view/ViewSearch.h"

#include "engine/view/TerminalViewParts.h"

namespace cobaltine {

using Direction = SearchService::Direction;

ViewSearch::ViewSearch(TerminalView::Parts& parts) : commands(parts.view, text), parts_(parts) {
    commands.performCommand = [this](EditCommand command) { parts_.view.perform(command); };
    commands.barChanged = [this] {
        if (parts_.owner) parts_.owner->findBarChanged(parts_.view);
    };
}

Terminal& ViewSearch::terminal() {
    return *parts_.terminal;
}
SelectionService& ViewSearch::selection() {
    return *parts_.selection;
}
SearchService& ViewSearch::search() {
    return *parts_.search;
}
void ViewSearch::scrollTo(std::int64_t row) {
    parts_.view.scrollTo(row);
}
bool ViewSearch::isCovered(std::int64_t screenRow, ColumnRange columns) const {
    const TerminalFindBar* bar = commands.visibleBar();
    const platform::Size cell = parts_.size.geometry().cell;
    const QRectF cells(static_cast<double>(columns.start) * cell.width,
                       static_cast<double>(screenRow) * cell.height,
                       static_cast<double>(columns.end - columns.start) * cell.width, cell.height);
    return bar && cells.intersects(bar->geometry());
}
void ViewSearch::requestFrame() {
    parts_.frames.request();
}

// ---- For hosts

static bool findForHost(TerminalSearch& search, const SearchPattern& pattern, Direction direction,
                        bool scrollsToResult) {
    return search
        .find(pattern, {.direction = direction,
                        .scrollsToResult = scrollsToResult,
                        .highlights = SearchHighlightOwner::host})
        .has_value();
}

bool TerminalView::findNext(const SearchPattern& pattern, bool scrollToResult) {
    return findForHost(parts_->find.text, pattern, Direction::next, scrollToResult);
}
bool TerminalView::findPrevious(const SearchPattern& pattern, bool scrollToResult) {
    return findForHost(parts_->find.text, pattern, Direction::previous, scrollToResult);
}
TerminalView::SearchMatchSummary TerminalView::searchMatchSummary(const SearchPattern& pattern,
                                                                  std::int64_t limit) {
    const SearchService::MatchCount matches = parts_->find.text.count(pattern, limit).matches;
    return {.index = matches.index, .total = matches.total};
}
void TerminalView::clearSearch() {
    parts_->find.text.clear(SearchService::Highlights::removeAll);
}
void TerminalView::clearSearchHighlights() {
    parts_->find.text.clearHighlights();
}
void TerminalView::setFindBarProvider(std::function<TerminalFindBar*()> provider) {
    parts_->find.commands.setBarProvider(std::move(provider));
}
QWidget* TerminalView::findBar() const {
    return parts_->find.commands.visibleBar();
}

} // namespace cobaltine
