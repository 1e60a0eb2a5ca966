#pragma once

#include "engine/interaction/EditCommand.h"
#include "engine/selection/SearchService.h"

#include <QWidget>
#include <string>
#include <variant>

namespace cobaltine {

class TerminalFindBar;

/// What a bar is told of its search.
struct TerminalFindStatus {
    struct None {}; ///< nothing is searched
    /// And not counted.
    struct Found {
        std::string line; ///< with the match
    };
    struct NotFound {};
    using Matches = SearchService::MatchCount;
    using Message = std::string;

    std::variant<None, Found, NotFound, Matches, Message> value;
};

/// Hears what the user does in a find bar.
class TerminalFindBarDelegate {
  public:
    virtual ~TerminalFindBarDelegate() = default;

    virtual void findBarSearchTextChanged(TerminalFindBar& bar) = 0;
    virtual void findBarOptionsChanged(TerminalFindBar& bar) = 0;
    virtual void findBar(TerminalFindBar& bar, SearchService::Direction direction) = 0;
    virtual void findBarClose(TerminalFindBar& bar) = 0;
    /// The key of a command was pressed in the bar.
    virtual void findBarCommand(TerminalFindBar& bar, EditCommand command) = 0;
};

/// A bar that lies over a terminal and says what to look for. A host may bring its own.
///
/// It keeps all keys, clicks and turns of the wheel to itself: the terminal would take them for input.
class TerminalFindBar : public QWidget {
  public:
    explicit TerminalFindBar(QWidget* parent = nullptr);

    TerminalFindBarDelegate* findBarDelegate = nullptr; ///< not owned

    virtual std::string searchText() const = 0;
    /// Tells nobody, unlike typing.
    virtual void setSearchText(const std::string& text) = 0;
    virtual SearchOptions searchOptions() const = 0;
    virtual void focusSearchField() = 0;

    /// Whether matches shall be counted for it.
    virtual bool showsMatchCount() const { return false; }
    virtual void setFindStatus(const TerminalFindStatus&) {}

  protected:
    bool event(QEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    bool focusNextPrevChild(bool) override { return true; }
};

} // namespace cobaltine
