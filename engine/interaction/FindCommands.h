#pragma once

#include "engine/interaction/TerminalFindBar.h"
#include "engine/interaction/TerminalSearch.h"
#include "platform/qt/Pasteboard.h"

#include <QPointer>
#include <QTimer>
#include <functional>

namespace cobaltine {

/// The commands that find text in a view, and the bar over its upper right corner.
class FindCommands final : TerminalFindBarDelegate {
  public:
    FindCommands(QWidget& view, TerminalSearch& search);
    ~FindCommands() override;

    /// What is searched in one view can be found in the next. Not owned.
    platform::Pasteboard* findPasteboard;
    /// The bar has come, gone or moved.
    std::function<void()> barChanged;
    std::function<void(EditCommand)> performCommand;

    /// Makes a bar that the view will own.
    using BarProvider = std::function<TerminalFindBar*()>;
    void setBarProvider(BarProvider provider);

    void showBar();
    void hideBar();
    void findAgain(SearchService::Direction direction);
    void useSelection();

    /// None while it isn't shown.
    TerminalFindBar* visibleBar() const;
    /// The bar's field, while the user types there: then copying and pasting mean its text.
    QWidget* focusedField() const;
    /// True when the command was the field's, whatever came of it.
    bool performInField(const char* command) const;
    void place() const;

  private:
    void findBarSearchTextChanged(TerminalFindBar& bar) override;
    void findBarOptionsChanged(TerminalFindBar& bar) override;
    void findBar(TerminalFindBar& bar, SearchService::Direction direction) override;
    void findBarClose(TerminalFindBar& bar) override;
    void findBarCommand(TerminalFindBar& bar, EditCommand command) override;

    /// Looks for the selected text, or else for what was searched last.
    void findSelection();
    void makeBar();
    void removeBar();
    void searchTextChanged();
    enum class Counting : std::uint8_t { atOnce, later };
    void run(const SearchPattern& pattern, TerminalSearch::Step step, Counting counting);
    SearchPattern pattern() const;
    void remember(const std::string& text) const;

    /// The bar may need more room to say it.
    void tell(const TerminalFindStatus& status) const;

    void cancelCount();
    void count();
    void refreshCount();

    QWidget& view_;
    TerminalSearch& search_;
    BarProvider provider_;
    QPointer<TerminalFindBar> bar_;
    QTimer countTimer_;
    std::optional<std::int64_t> countedGeneration_; ///< none while the bar is owed a count
};

} // namespace cobaltine
