#include "engine/interaction/FindCommands.h"

#include "engine/interaction/EngineText.h"
#include "engine/interaction/TerminalFindBarView.h"
#include "platform/Regex.h"

#include <QApplication>
#include <chrono>

namespace cobaltine {

using Direction = SearchService::Direction;
using namespace std::chrono_literals;

namespace {

constexpr std::int64_t countLimit = 1000;
constexpr auto pauseAfterTyping = 150ms;
constexpr auto pauseBetweenCounts = 500ms;
constexpr int margin = 8;

platform::Pasteboard& sharedFindPasteboard() {
    static platform::MemoryPasteboard shared;
    return shared;
}

TerminalFindStatus statusWithoutMatch(const SearchPattern& pattern) {
    if (pattern.options.regex && !platform::Regex::compile(pattern.term))
        return {engineText("Invalid regular expression").toStdString()};
    return {TerminalFindStatus::NotFound{}};
}

} // namespace

FindCommands::FindCommands(QWidget& view, TerminalSearch& search)
    : findPasteboard(&sharedFindPasteboard()), view_(view), search_(search) {
    countTimer_.setSingleShot(true);
    countTimer_.callOnTimeout([this] { refreshCount(); });
}

FindCommands::~FindCommands() {
    if (bar_) bar_->findBarDelegate = nullptr;
}

// ---- The bar

/// The match of a search doesn't take the place of what the user typed for it.
void FindCommands::showBar() {
    focusedField() ? bar_->focusSearchField() : findSelection();
}

void FindCommands::findSelection() {
    makeBar();
    bar_->show();
    place();
    const std::string selected = search_.selectedText();
    const std::string text = selected.empty() ? findPasteboard->text().value_or("") : selected;
    // Several lines stay selected: no match could be found for them.
    const bool isWanted = !text.empty() && !selected.contains('\n');
    if (isWanted) bar_->setSearchText(text);
    bar_->focusSearchField(); // a screen reader would read the field over what is wrong with it
    if (isWanted) searchTextChanged();
}

void FindCommands::hideBar() {
    cancelCount();
    if (!bar_) return;
    view_.setFocus(); // before the bar is hidden, or the focus would wander through its options
    bar_->setFindStatus({TerminalFindStatus::None{}}); // or it would be told when the bar is shown again
    bar_->hide();
    search_.clearHighlights(SearchHighlightOwner::findBar);
    if (barChanged) barChanged();
}

void FindCommands::makeBar() {
    if (bar_) return;
    bar_ = provider_ ? provider_() : new TerminalFindBarView;
    bar_->hide();
    bar_->setParent(&view_);
    bar_->findBarDelegate = this;
}

void FindCommands::removeBar() {
    cancelCount();
    bar_->findBarDelegate = nullptr;
    bar_->hide();
    bar_->deleteLater();
    bar_.clear();
}

void FindCommands::setBarProvider(BarProvider provider) {
    provider_ = std::move(provider);
    if (!bar_) return;
    const bool wasVisible = visibleBar();
    const bool hadFocus = focusedField();
    const std::string text = bar_->searchText();
    removeBar();
    if (!wasVisible) return;
    makeBar();
    bar_->setSearchText(text);
    bar_->show();
    place();
    search_.clear(SearchService::Highlights::keepHost);
    searchTextChanged();
    if (hadFocus) bar_->focusSearchField();
}

/// As large as it likes to be, if the view has the room.
void FindCommands::place() const {
    if (!visibleBar()) return;
    const QSize wanted =
        bar_->testAttribute(Qt::WA_Resized) && !bar_->layout() ? bar_->size() : bar_->sizeHint();
    const int width = std::min({wanted.width(), view_.width() - 2 * margin, bar_->maximumWidth()});
    bar_->setGeometry(view_.width() - margin - width, margin, width, wanted.height());
    if (barChanged) barChanged();
}

TerminalFindBar* FindCommands::visibleBar() const {
    return bar_ && !bar_->isHidden() ? bar_.get() : nullptr;
}

QWidget* FindCommands::focusedField() const {
    QWidget* focused = QApplication::focusWidget();
    return focused && visibleBar() && (bar_ == focused || bar_->isAncestorOf(focused)) ? focused : nullptr;
}

bool FindCommands::performInField(const char* command) const {
    QWidget* field = focusedField();
    if (field && field->metaObject()->indexOfSlot((std::string(command) + "()").c_str()) >= 0)
        QMetaObject::invokeMethod(field, command);
    return field;
}

// ---- What the user does in it

void FindCommands::findBarSearchTextChanged(TerminalFindBar& bar) {
    if (&bar == visibleBar()) searchTextChanged();
}
void FindCommands::findBarOptionsChanged(TerminalFindBar& bar) {
    if (&bar == visibleBar() && !bar.searchText().empty())
        run(pattern(), {.mayStay = true}, Counting::atOnce);
}
void FindCommands::findBar(TerminalFindBar& bar, Direction direction) {
    if (&bar == visibleBar()) findAgain(direction);
}
void FindCommands::findBarClose(TerminalFindBar& bar) {
    if (&bar == visibleBar()) hideBar();
}
void FindCommands::findBarCommand(TerminalFindBar& bar, EditCommand command) {
    if (&bar == visibleBar() && performCommand) performCommand(command);
}

void FindCommands::searchTextChanged() {
    const SearchPattern wanted = pattern();
    if (!wanted.term.empty()) {
        remember(wanted.term);
        return run(wanted, {.mayStay = true}, Counting::later);
    }
    cancelCount();
    search_.clear(SearchService::Highlights::keepHost);
    tell({TerminalFindStatus::None{}});
}

// ---- Searching

void FindCommands::findAgain(Direction direction) {
    const SearchPattern wanted = pattern();
    if (wanted.term.empty()) return;
    remember(wanted.term);
    run(wanted, {.direction = direction}, Counting::atOnce);
}

void FindCommands::useSelection() {
    const std::string selected = search_.selectedText();
    if (!selected.empty() && !selected.contains('\n')) findPasteboard->setText(selected);
    findSelection();
}

/// Without a bar, what was searched last.
SearchPattern FindCommands::pattern() const {
    if (const TerminalFindBar* bar = visibleBar())
        return {.term = bar->searchText(), .options = bar->searchOptions()};
    return {.term = findPasteboard->text().value_or("")};
}

void FindCommands::remember(const std::string& text) const {
    if (findPasteboard->text() != text) findPasteboard->setText(text);
}

void FindCommands::run(const SearchPattern& pattern, TerminalSearch::Step step, Counting counting) {
    cancelCount();
    TerminalFindBar* bar = visibleBar();
    if (bar) step.highlights = SearchHighlightOwner::findBar;
    const auto line = search_.find(pattern, step);
    if (!bar) return;
    const bool countsNow = line && bar->showsMatchCount() && counting == Counting::atOnce;
    if (countsNow)
        count();
    else
        tell(line ? TerminalFindStatus{TerminalFindStatus::Found{*line}} : statusWithoutMatch(pattern));
    if (bar->showsMatchCount())
        countTimer_.start(line && counting == Counting::later ? pauseAfterTyping : pauseBetweenCounts);
}

void FindCommands::tell(const TerminalFindStatus& status) const {
    bar_->setFindStatus(status);
    place();
}

// ---- Counting

void FindCommands::cancelCount() {
    countTimer_.stop();
    countedGeneration_.reset();
}

void FindCommands::count() {
    const SearchPattern wanted = pattern();
    const TerminalSearch::Count counted = search_.count(wanted, countLimit);
    countedGeneration_ = counted.generation;
    tell(counted.matches.total > 0 ? TerminalFindStatus{counted.matches} : statusWithoutMatch(wanted));
}

/// Looks now and then whether the text has changed.
void FindCommands::refreshCount() {
    const TerminalFindBar* bar = visibleBar();
    if (!bar || !bar->showsMatchCount() || bar->searchText().empty()) return;
    if (countedGeneration_ != search_.generation()) count();
    countTimer_.start(pauseBetweenCounts);
}

} // namespace cobaltine
