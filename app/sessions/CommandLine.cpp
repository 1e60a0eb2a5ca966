#include "app/sessions/CommandLine.h"

#include "platform/Characters.h"
#include "platform/Text.h"

#include <algorithm>
#include <span>
#include <string>
#include <utility>
#include <vector>

namespace tidewell {

namespace {

using Command = std::vector<std::string>;
using Words = std::span<const std::string>;

/// Takes a text apart into commands. A shell's `(…)`, `$(…)` and backquotes hold commands of their own.
class Reader {
  public:
    explicit Reader(std::string_view text) : rest_(text) {}

    std::vector<Command> commands() {
        while (!rest_.empty()) read(take());
        while (!levels_.empty()) close();
        return std::move(commands_);
    }

  private:
    struct Level {
        char end = 0; ///< what closes it, unless it is the line itself
        bool isQuoted = false;
        Command command{};
        std::string word{};
    };

    void read(char character) {
        Level& level = levels_.back();
        if (character == '\\')
            readEscaped(level);
        else if (character == '"')
            level.isQuoted = !level.isQuoted;
        else if (levels_.size() > 1 && character == level.end && !level.isQuoted)
            close();
        else if (character == '`')
            levels_.push_back({.end = '`'});
        else if (character == '(' && opensCommands(level))
            levels_.push_back({.end = ')'});
        else if (level.isQuoted)
            level.word += character;
        else if (character == '\'')
            readQuoted(level);
        else if (character == '#' && level.word.empty())
            skipComment();
        else if (character == ' ' || character == '\t')
            endWord(level);
        else if (std::string_view("|&;)\n\r").contains(character))
            endCommand(level);
        else
            level.word += character;
    }

    /// Not in "ssh(1)".
    static bool opensCommands(const Level& level) {
        if (level.isQuoted) return level.word.ends_with('$');
        return level.word.empty() || std::string_view("$<>=").contains(level.word.back());
    }

    void readEscaped(Level& level) {
        const char escaped = rest_.empty() ? '\n' : take();
        if (escaped != '\n') level.word += escaped;
    }

    void readQuoted(Level& level) {
        const std::string_view text = rest_.substr(0, rest_.find('\''));
        level.word += text;
        rest_.remove_prefix(std::min(text.size() + 1, rest_.size()));
    }

    /// An apostrophe in it quotes nothing.
    void skipComment() { rest_.remove_prefix(std::min(rest_.find_first_of("\r\n"), rest_.size())); }

    static void endWord(Level& level) {
        if (!level.word.empty()) level.command.push_back(std::exchange(level.word, {}));
    }
    void endCommand(Level& level) {
        endWord(level);
        if (!level.command.empty()) commands_.push_back(std::exchange(level.command, {}));
    }
    void close() {
        endCommand(levels_.back());
        levels_.pop_back();
    }

    char take() {
        const char character = rest_.front();
        rest_.remove_prefix(1);
        return character;
    }

    std::string_view rest_;
    std::vector<Level> levels_{{}};
    std::vector<Command> commands_;
};

// What may stand before a command in the shells that people use; "-p" belongs to "time".
constexpr std::string_view shellWords[] = {
    "if",   "then", "elif",    "else",    "while",  "until",     "do",  "!",  "{",   "time", "-p",
    "exec", "eval", "command", "builtin", "noglob", "nocorrect", "and", "or", "not", "begin"};

constexpr std::string_view remoteShells[] = {"ssh",        "slogin", "autossh", "mosh",  "telnet",
                                             "lxc-attach", "et",     "rsh",     "rlogin"};

struct Door {
    std::string_view program;
    std::string_view verb;
};

constexpr Door doors[] = {
    {"docker", "attach"},    {"docker-compose", "exec"}, {"docker-compose", "run"},
    {"podman", "attach"},    {"kubectl", "exec"},        {"kubectl", "attach"},
    {"machinectl", "shell"}, {"machinectl", "login"},    {"vagrant", "ssh"},
    {"lxc", "exec"},         {"lxc", "shell"},           {"incus", "exec"},
    {"incus", "shell"},      {"virsh", "console"},       {"pct", "enter"},
    {"oc", "rsh"},           {"aws", "start-session"},   {"gcloud", "ssh"},
    {"oc", "exec"},          {"aws", "execute-command"}, {"az", "ssh"},
    {"tsh", "ssh"},          {"minikube", "ssh"},        {"multipass", "shell"},
};

/// A program whose arguments are a command with its own.
struct Launcher {
    std::string_view program;
    std::string_view valueOptions; ///< letters of the options behind which another word belongs to them
    std::size_t operands = 0;      ///< words before the command
};

constexpr Launcher launchers[] = {
    {"sudo", "CDRTUghprtu"}, {"doas", "Cu"},       {"env", "Cu"},         {"nohup", ""},
    {"nice", "n"},           {"ionice", "cn"},     {"setsid", ""},        {"stdbuf", "eio"},
    {"timeout", "ks", 1},    {"sshpass", "Pdfp"},  {"watch", "n"},        {"xargs", "EILPadns"},
    {"torsocks", "Papu"},    {"proxychains", "f"}, {"proxychains4", "f"}, {"k3s", ""},
};

constexpr std::string_view longValueOptions[] = {"--user",   "--group",    "--chdir",   "--host",
                                                 "--prompt", "--unset",    "--signal",  "--kill-after",
                                                 "--env",    "--env-file", "--workdir", "--detach-keys"};

constexpr std::string_view shells[] = {"sh", "bash", "dash", "ash", "ksh", "zsh", "fish", "su"};

/// Nobody gives these names to a way to another server.
constexpr std::string_view localPrograms[] = {
    "apt",   "apt-get", "cat",   "cd",     "chmod", "chown", "clear", "cp",       "date",      "df",
    "dpkg",  "du",      "echo",  "free",   "git",   "grep",  "head",  "hostname", "id",        "ll",
    "ls",    "lsblk",   "mkdir", "mv",     "ps",    "pwd",   "rm",    "sort",     "systemctl", "tail",
    "touch", "true",    "uname", "uptime", "wc",    "who",   "whoami"};

bool isAmong(auto& names, std::string_view name) {
    return std::ranges::find(names, name) != std::end(names);
}

bool isAssignment(std::string_view word) {
    const std::string_view name = word.substr(0, word.find('='));
    return name.size() < word.size() && !name.empty() &&
           std::ranges::all_of(
               name,
               [](char c) {
                   return c == '_' || c == '+' || (c >= '0' && c <= '9') ||
                          ((c | 0x20) >= 'a' && (c | 0x20) <= 'z');
               });
}

/// From the name of what is called on.
Words called(Words words) {
    const auto name = std::ranges::find_if_not(
        words, [](std::string_view word) { return isAmong(shellWords, word) || isAssignment(word); });
    return {name, words.end()};
}

/// "/ssh" is no program: a pager looks for the word.
std::string_view withoutPath(std::string_view program) {
    const std::size_t slash = program.rfind('/');
    return slash == 0 || slash == program.npos ? program : program.substr(slash + 1);
}

bool takesNextWord(std::string_view option, std::string_view valueOptions) {
    if (option.starts_with("--")) return isAmong(longValueOptions, option);
    return option.find_first_of(valueOptions, 1) == option.size() - 1;
}

Words launched(Words arguments, const Launcher& launcher) {
    while (!arguments.empty() && arguments.front().starts_with('-')) {
        const std::size_t count = takesNextWord(arguments.front(), launcher.valueOptions) ? 2 : 1;
        arguments = arguments.subspan(std::min(count, arguments.size()));
    }
    return arguments.subspan(std::min(launcher.operands, arguments.size()));
}

/// "sudo -S" takes the answer from a pipe, and the shell gets what is typed.
bool readsPipe(Words words) {
    const Launcher& sudo = launchers[0];
    const auto isForPipe = [&](std::string_view option) {
        const std::string_view letters = option.substr(0, option.find_first_of(sudo.valueOptions));
        return option == "--stdin" ||
               (option.starts_with('-') && !option.starts_with("--") && letters.contains('S'));
    };
    while (!words.empty()) {
        const bool isSudo = words.front().ends_with("sudo");
        words = words.subspan(1);
        if (isSudo && std::any_of(words.begin(), launched(words, sudo).begin(), isForPipe)) return true;
    }
    return false;
}

/// What a shell is given behind "-c".
std::string_view shellText(Words arguments) {
    const auto option = std::ranges::find_if(arguments, [](std::string_view word) {
        return word.starts_with('-') && !word.starts_with("--") && word.ends_with('c');
    });
    const bool hasText = option != arguments.end() && option + 1 != arguments.end();
    return hasText ? std::string_view(option[1]) : std::string_view();
}

/// "docker run -it …": the container gets what is typed. Not so in the background, and not with "docker exec
/// web nginx -t" or "docker run image ls -lt".
bool runsInTerminal(std::string_view program, Words arguments) {
    constexpr std::string_view runners[] = {"docker", "podman", "kubectl"};
    constexpr Launcher exec{"exec", "euw"};
    const auto verb = std::ranges::find_if(
        arguments, [&](std::string_view word) { return word == "run" || word == exec.program; });
    if (!isAmong(runners, program) || verb == arguments.end()) return false;
    if (isAmong(arguments, "compose")) return true;

    Words options{verb + 1, arguments.end()};
    if (*verb == exec.program) options = {options.begin(), launched(options, exec).begin()};
    bool isInBackground = false;
    for (const std::string_view word : options) {
        const std::string_view letters =
            word.substr(0, word.find_first_of("acehlmpuvw")); // then comes a value
        const bool isShort = word.starts_with('-') && !word.starts_with("--");
        isInBackground |= word == "--detach" || (isShort && letters.contains('d'));
        if (word == "--interactive" || word == "--stdin" || word == "--tty" ||
            (isShort && letters.find_first_of("it") != letters.npos))
            return !isInBackground;
    }
    return false;
}

/// "!42" and "^old^new" stand for a line out of the shell's history.
bool isFromHistory(std::string_view word) {
    return word.size() > 1 && (word.front() == '!' || word.front() == '^') && word != "!!";
}

/// "!who" is the latest line that begins so, and "who" leads nowhere.
bool mayBeginWayOut(std::string_view beginning) {
    const auto isOne = [&](std::string_view name) {
        return name.starts_with(beginning) || beginning.starts_with(name);
    };
    const bool isWord = (beginning.front() | 0x20) >= 'a' && (beginning.front() | 0x20) <= 'z';
    return !isWord || std::ranges::any_of(remoteShells, isOne) || std::ranges::any_of(shells, isOne) ||
           std::ranges::any_of(shellWords, isOne) || std::ranges::any_of(doors, isOne, &Door::program) ||
           std::ranges::any_of(launchers, isOne, &Launcher::program);
}

enum class Way { here, unseen, elsewhere };

Way wayOf(std::string_view line, LineStart start);

Way wayOf(Words command) {
    while (!(command = called(command)).empty()) {
        const std::string_view word = command.front();
        if (isFromHistory(word))
            return word.front() == '^' || mayBeginWayOut(word.substr(1)) ? Way::unseen : Way::here;
        std::string_view program = withoutPath(word);
        if (program.starts_with(":!")) program.remove_prefix(2); // out of an editor
        command = command.subspan(1);
        if (isAmong(remoteShells, program) || runsInTerminal(program, command)) return Way::elsewhere;
        if (isAmong(shells, program)) return wayOf(shellText(command), LineStart::command);
        if (std::ranges::any_of(doors, [&](const Door& door) {
                return door.program == program && isAmong(command, door.verb);
            }))
            return Way::elsewhere;
        const auto* const launcher = std::ranges::find(launchers, program, &Launcher::program);
        if (launcher == std::end(launchers)) return Way::here;
        command = launched(command, *launcher);
    }
    return Way::here;
}

/// Such as "✗", "main*" and "[main]".
bool endsInSign(std::string_view word) {
    char32_t last = 0;
    while (!word.empty()) last = platform::takeScalar(word);
    return last < 0x80 ? last == '*' || last == ']' || last == '?' : !platform::isLetter(last);
}

Way wayOf(std::string_view line, LineStart start) {
    Way farthest = Way::here;
    for (const Command& command : Reader(line).commands()) {
        const auto mayBeginAt = [&](std::size_t word) {
            if (start == LineStart::unknownPrompt) return word + 1 < command.size(); // not "restart ssh"
            return word == 0 || (start == LineStart::grownPrompt && endsInSign(command[word - 1]));
        };
        for (std::size_t word = 0; word < command.size(); ++word)
            if (mayBeginAt(word)) farthest = std::max(farthest, wayOf(Words(command).subspan(word)));
    }
    return farthest;
}

} // namespace

bool callsSudo(std::string_view line) {
    const std::vector<Command> commands = Reader(line).commands();
    const auto pieces = platform::pieces(line, ' '); // also of a text for "sh -c"
    if (readsPipe(Command(pieces.begin(), pieces.end())) || std::ranges::any_of(commands, readsPipe))
        return false;
    return std::ranges::any_of(commands, [](const Command& command) {
        const Words words = called(command);
        if (words.empty()) return false;
        const std::string_view program = withoutPath(words.front());
        return program == "sudo" || program == "sudoedit";
    });
}

bool startsShell(std::string_view line) {
    const auto isOption = [](std::string_view word) { return word.starts_with('-'); };
    const auto setsPrompt = [](std::string_view word) { return word.starts_with("PS1="); };
    return std::ranges::any_of(Reader(line).commands(), [&](const Command& command) {
        if (std::ranges::any_of(command, setsPrompt)) return true;
        const Words words = called(command);
        return !words.empty() && isAmong(shells, withoutPath(words.front())) &&
               std::ranges::all_of(words.subspan(1), isOption); // and no script
    });
}

bool leadsElsewhere(std::string_view line, LineStart start) {
    return wayOf(line, start) == Way::elsewhere;
}

bool isMerePrompt(std::string_view text) {
    if (!text.ends_with(' ')) return false;
    std::vector<std::string_view> words = platform::pieces(text, ' ');
    if (words.empty() || endsInSign(words.back())) return !words.empty();
    if (words.back().ends_with(')')) words.pop_back(); // as in "git:(main)"
    return words.size() == 2 && endsInSign(words.front()) && !words.front().ends_with(']'); // not "[~] ssh "
}

bool leadsOutOfSight(std::string_view line) {
    return wayOf(line, LineStart::command) == Way::unseen;
}

bool staysHere(std::string_view line) {
    const std::vector<Command> commands = Reader(line).commands();
    return !commands.empty() && !line.contains('!') && std::ranges::all_of(commands, [](Words command) {
        if (command.front() == "sudo") command = command.subspan(1);
        return !command.empty() && isAmong(localPrograms, command.front());
    });
}

} // namespace tidewell
