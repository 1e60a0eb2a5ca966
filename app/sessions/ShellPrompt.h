#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace tidewell {

/// What a prompt tells: on which server it stands, and whether a shell waits behind it.
///
/// Everybody writes their own, and no word in it says what it is. But a login's first one stands in the home
/// folder, so the words in that stand in each later one of the same server, too.
class ShellPrompt {
  public:
    /// `above` is the row over it: output, or the upper row of the same prompt.
    explicit ShellPrompt(std::string_view row, std::string_view above = {});

    /// A shell waits behind it, and no question.
    bool isOfShell() const { return isOfShell_; }
    /// As in "me@web:~$ ", which no other server's is taken for.
    bool namesServer() const { return namesServer_; }
    /// Such as "$ ", below output.
    bool isMereSign() const { return place_ == Place::output; }
    /// A long command hides what stands at the right edge of its prompt.
    bool mayBeLeftOf(const ShellPrompt& whole) const {
        return place_ == Place::row && words_.empty() && !whole.areFirst_;
    }

    enum class Server { same, another, untold };
    /// Where a later one stands, when this is the first.
    Server serverOf(const ShellPrompt& later) const;

  private:
    enum class Place { row, upperRow, output };

    std::vector<std::string> words_; ///< the server alone where it reads "me@web"
    bool areSure_ = false;           ///< they are no folder, branch or environment
    bool areFirst_ = false;          ///< before the folder, which leaves them there however long it is
    Place place_ = Place::row;
    bool isInHome_ = false; ///< a folder that leaves room for all else
    bool isOfShell_ = false;
    bool namesServer_ = false;
};

} // namespace tidewell
