#pragma once

#include <string_view>

namespace tidewell {

// What a command line calls, read as a shell reads it: words, quotes, separators, and commands inside others.
// Nothing is expanded. A word that only stands among the arguments of another command calls nothing.

/// One of its commands is sudo itself, which asks for a password before it does anything, and none of them is
/// a sudo that reads the answer from a pipe.
bool callsSudo(std::string_view line);

/// One of its commands is another shell on the same machine, which may have another prompt, or gives one to
/// this shell.
bool startsShell(std::string_view line);

enum class LineStart {
    command,
    grownPrompt,   ///< which may leave its end there, as in "(main) ✗ ssh there"
    unknownPrompt, ///< so any word may be the first of the command
};

/// One of its commands may go on to another machine or into a container, whose shell then gets what is typed.
bool leadsElsewhere(std::string_view line, LineStart start = LineStart::command);

/// It ends in a sign, as in "/etc/ssh ❯ ", or is a sign and a folder, as in "➜  ssh ", perhaps with its
/// branch. So is neither "❯ ssh there ", which the shell has put there before the first key, nor "~ ❯ ssh ",
/// which the user may take back.
bool isMerePrompt(std::string_view text);

/// The same for a line that only the shell knows whole, which it takes out of its history: "!42", "!ss".
bool leadsOutOfSight(std::string_view line);

/// It calls nothing but everyday commands like "ls", after which the user is where they were.
bool staysHere(std::string_view line);

} // namespace tidewell
