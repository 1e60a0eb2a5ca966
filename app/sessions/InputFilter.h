#pragma once

#include "app/sessions/CommandCompleter.h"
#include "app/sessions/CommandGuard.h"
#include "app/sessions/PickList.h"
#include "app/sessions/RecalledLine.h"
#include "app/sessions/SentInput.h"
#include "app/sessions/SessionScreen.h"
#include "app/sessions/TypedInput.h"
#include "app/sessions/TypedLine.h"
#include "platform/Queue.h"

#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <vector>

namespace tidewell {

/// What a tab shows about the line that is being typed.
struct CommandHints {
    std::optional<CommandWarning> warning{};
    std::optional<std::string> confirmPending{}; ///< the command whose Return was held back
    std::optional<std::string> suggestion{};     ///< how the whole line could read
    std::string typedPart{};                     ///< how much of that is typed

    bool operator==(const CommandHints&) const = default;
};

/// Stands between the user's keys and ssh.
///
/// It follows the line that is typed, proposes how to go on, and holds back the Return of a command that
/// looks dangerous until the very next key is Return again. The line that runs is the shell's, and the keys
/// alone don't tell it: so the rules look at what was typed and at what stands on the screen, and either can
/// warn.
class InputFilter {
  public:
    struct Helpers {
        std::shared_ptr<platform::Queue> mainQueue;
        CommandGuard& guard;
        CommandCompleter& completer;
        std::function<SessionScreen()> screen;
        std::function<bool(CursorPlace)> showsPickList;
        std::function<bool()> guardEnabled;
        std::function<bool()> suggestionsEnabled;
        std::function<void()> soundAlarm;                                 ///< a Return was held back
        std::function<void(const SentInput&, const SessionScreen&)> sent; ///< right before ssh gets it
        std::function<void()> hintsChanged;
    };

    explicit InputFilter(Helpers helpers);

    /// What ssh gets in place of the input, perhaps nothing; none when the input goes on as it is.
    std::optional<std::string> filterInput(const TypedInput& input);

    /// The screen may show something else now.
    void outputArrived(const SessionScreen& screen);

    /// The connection is gone, and the line with it.
    void connectionEnded();

    const CommandHints& hints() const { return hints_; }
    /// Where the user's lines have begun.
    const RecalledLine& recalledLine() const { return recalled_; }

  private:
    struct Danger {
        std::string command;
        CommandWarning warning;
    };

    bool holdsBack(const TypedInput& input, const SessionScreen& screen);
    std::optional<std::string> acceptSuggestion(std::string_view input);
    void trackTypedInput(std::string_view input, const SessionScreen& screen);
    void beginLine(const SessionScreen& screen);
    void submit(SentInput& sent, const SessionScreen& screen);

    bool isGuarding(const SessionScreen& screen) const {
        return !screen.isAlternate && helpers_.guardEnabled();
    }
    bool mayBeSecret(const SessionScreen& screen) const;
    std::optional<Danger> danger(const SessionScreen& screen, std::size_t longestCommand) const;
    std::vector<std::string> commands(const SessionScreen& screen) const;
    /// The user's own keys tell all of the line.
    bool isWhole() const { return lineBuffer_.text() && !lineBuffer_.mayHaveRest(); }
    bool isTyped() const { return isWhole() && lineBuffer_.text() != ""; }
    std::vector<std::string> commandsOn(const SessionScreen& screen) const;
    std::vector<std::string> readings(SessionScreen screen) const;
    bool awaitsCompletion(const SessionScreen& screen) const;
    bool isPicking(const SessionScreen& screen) const;
    std::optional<std::string> shownCommand(const SessionScreen& screen) const;

    void followTyping(const SessionScreen& screen);
    void updateSuggestion(const SessionScreen& screen);
    void updateWarning(const SessionScreen& screen);
    void askModel();
    void publish(CommandHints hints);

    const Helpers helpers_;
    TypedLine lineBuffer_;
    RecalledLine recalled_;
    bool afterControlX_ = false;
    std::string unfinished_;      ///< what was sent of a command that a backslash at its end continues
    bool knowsUnfinished_ = true; ///< the user's own keys tell all of it
    bool wasJudged_ = false;      ///< the guard has seen each of its Returns
    /// Where the command that was sent last stands. What is below is its output.
    std::optional<std::int64_t> sentAt_;
    std::optional<std::string> givenUp_; ///< what stood before the cursor when the latest key gave it up
    bool awaitsPrompt_ = false;          ///< the shell has still to answer Ctrl+C, if it has seen that
    bool hadMoreBelow_ = false;          ///< before the line's first key, so that this is no part of it
    CommandHints hints_;
    /// As it was when the last line was sent. Until it changes, it shows nothing that is still to be sent.
    std::optional<SessionScreen> sentScreen_;
    bool wasAlternate_ = false;
    std::string commandForModel_;
    platform::Timer modelTask_;
    std::shared_ptr<char> self_ = std::make_shared<char>(); ///< tells late answers that the filter is gone
};

} // namespace tidewell
