#include "tests/app/sessions/TabTest.h"

#include "app/sessions/SSHTerminalView.h"
#include "platform/File.h"
#include "platform/Text.h"

#include <algorithm>
#include <cstdlib>
#include <ranges>
#include <unistd.h>

using namespace tidewell;

namespace {

/// What stands before a shell's lines: with and without a name or a sign, and changing.
struct Prompt {
    const char* name;
    const char* bash;
    const char* zsh;
    const char* fish;
};

constexpr Prompt prompts[] = {
    {"name", "PS1='me@web:~$ '", "PROMPT='me@web:~%% '", "echo -n 'me@web ~> '"},
    {"arrow", "PS1='➜  proj '", "PROMPT='➜  proj '", "echo -n '➜  proj '"},
    {"growing", R"(PROMPT_COMMAND='PS1="➜  (main) $sign"; sign="✗ "')",
     R"(precmd() { PROMPT="➜  (main) $sign"; sign="✗ " })", "echo -n \"➜  (main) $sign\"; set -g sign '✗ '"},
    {"two lines", "PS1='\\nme@web in ~\\n❯ '", "PROMPT=$'\\nme@web in ~\\n❯ '",
     "echo; echo 'me@web in ~'; echo -n '❯ '"},
    {"full row", R"(PS1='$(printf %${COLUMNS}s $(date +%T))\[\e[K\]\n❯ ')",
     R"(precmd() { PROMPT="${(l:COLUMNS:)${(%):-%*}}%E"$'\n❯ ' })",
     "echo (string pad -w $COLUMNS (date +%T)); echo -n '❯ '"},
    {"time", R"(PS1='[\t] web ~ ❯ ')", "PROMPT='[%*] web ~ ❯ '", "echo -n (date +'[%T] web ~ ❯ ')"},
    {"folder", R"(PS1='➜  \W ')", "PROMPT='➜  %1~ '", "echo -n '➜  '(basename (prompt_pwd))' '"},
    {"ssh folder", "PS1='/etc/ssh ❯ '", "PROMPT='/etc/ssh ❯ '", "echo -n '/etc/ssh ❯ '"},
    {"number", R"(PROMPT_COMMAND='PS1="$((++n)) λ "')", R"(precmd() { PROMPT="$((++n)) λ " })",
     "set -g n (math $n + 1); echo -n \"$n λ \""},
};

/// What is sent, and how the line at the cursor ends before anything more is. After a Return that line is the
/// next prompt, unless it has to end in something.
struct Keys {
    std::string keys;
    std::string shown{};
};

/// How a shell comes to the line that it runs.
struct Way {
    enum class Kind {
        ordinary,
        first,        ///< nothing was typed since the login
        runsByItself, ///< without a Return, so nobody can tell in time whether it calls sudo
        onlyHere,
        onlyElsewhere,
        byItsPrompt, ///< to another server, which nothing but its name in the prompt tells
        byItsLine,   ///< to one that has the same prompt
    };
    const char* name;
    std::string_view shells;
    std::vector<Keys> keys;
    std::string setup{};
    Kind kind = Kind::ordinary;

    bool fits(const Prompt& prompt, bool leaves) const {
        using enum Kind;
        const std::string_view growing = "growing"; // in fish already when it takes the line from the search
        if (kind == first && prompt.name == growing) return false;
        if (kind == byItsPrompt) return leaves && std::string_view(prompt.bash).contains("web");
        if (kind == byItsLine) return leaves && prompt.name == std::string_view("arrow");
        return leaves ? kind != onlyHere : kind != runsByItself && kind != onlyElsewhere;
    }
};

constexpr std::string_view shells[] = {"bash", "zsh", "fish"};

std::vector<Way> waysTo(const std::string& command, std::string_view shell) {
    using enum Way::Kind;
    const bool isBash = shell == "bash", isZsh = shell == "zsh", isFish = shell == "fish";
    const std::string up = "\x1b[A", spaced = " " + command;
    const std::string word = command.substr(0, command.find(' ')), rest = command.substr(word.size() + 1);
    const std::string path = "./bin/" + word.substr(0, word.size() - 1);

    const std::string verify = isBash ? "shopt -s histverify" : "setopt hist_verify";
    const std::string fzfKeys = "/usr/share/doc/fzf/examples/key-bindings." + std::string(shell);
    // Newer versions of fzf choose several lines in fish, and count them. Outside of its private mode, fish
    // may hide a line from fzf for a second.
    const std::string fzf = "export FZF_CTRL_R_OPTS='--info=inline --no-separator +m'\nsource " + fzfKeys +
                            (shell == "fish" ? "\nfzf_key_bindings; set -g fish_private_mode 1" : "");
    const std::string menu = "autoload -U compinit; compinit -u -D; zmodload zsh/complist\n"
                             "setopt menu_complete; zstyle ':completion:*' menu select=0";
    const std::string viKeys =
        "bindkey -v; KEYTIMEOUT=1; setopt prompt_subst; sign=❯; PROMPT='$sign '; precmd() { }\n"
        "zle-keymap-select() { [[ $KEYMAP = vicmd ]] && sign=❮ || sign=❯\n"
        "zle reset-prompt }; zle -N zle-keymap-select";
    const std::string lateBranch =
        "precmd() { PROMPT='➜  proj ' }; zle -N zle-history-line-set\n"
        "zle-history-line-set() { PROMPT='➜  proj git:(main) ✗ '; zle reset-prompt }";
    const std::string folderPrompt = isZsh ? "PROMPT='%1~ ❯ '" : "PS1='\\W ❯ '";
    const std::string editor = "export TEXT='" + command + "' EDITOR=editor VISUAL=editor\n" +
                               (isZsh ? "autoload -U edit-command-line; zle -N edit-command-line\n"
                                        "bindkey '^X^E' edit-command-line"
                                      : "");

    const std::string loop = isFish ? "for i in 1" : "for i in 1; do";
    const std::string severalLines = std::string(isZsh ? "print -s" : "history -s") + " $'" + command +
                                     "\\necho 1\\necho 2\\necho 3\\necho 4\\necho 5'";

    const std::vector<Way> ways = {
        {"typed", "bash zsh fish", {{command, command}}},
        {"up", "bash zsh fish", {{up, "true"}, {up, command}}},
        {"up twice at once", "bash zsh fish", {{up + up, command}}},
        {"up, typed ahead", "bash zsh", {{"true\r" + up + up + up, command}}},
        {"searched", "bash zsh", {{"\x12"}, {word, spaced}}},
        {"searched", "fish", {{"\x12", "search:"}, {word, command}, {"\r", command}}},
        {"searched, the first one",
         "fish",
         {{"\x12", "search:"}, {word, "search: " + word}, {"\r", command}},
         {},
         first},
        {"corrected",
         "bash zsh fish",
         {{"x" + command, command}, {isZsh ? "\x01\x04" : "\x01\x1b[3~", spaced}}},
        {"cut and put back", "bash zsh fish", {{command, command}, {"\x15x", "x"}, {"\x7f\x19", command}}},
        {"completed", "bash zsh fish", {{path, path}, {"\t", word}, {rest, command}}},
        {"pasted", "bash zsh fish", {{"\x1b[200~" + command + "\x1b[201~", command}}},
        {"pasted with its line break", "bash zsh fish", {{"\x1b[200~" + command + "\r\x1b[201~", command}}},
        {"with Ctrl+D in between", "bash zsh fish", {{word, word}, {"\x04"}, {" " + rest, command}}},
        {"fzf", "bash zsh fish", {{"\x12", "2/2 +S"}, {word, "1/2 +S"}, {"\r", spaced}}, fzf},
        {"fzf and more",
         "bash zsh fish",
         {{"\x12", "2/2 +S"}, {word, "1/2 +S"}, {"\r", spaced}, {"x", spaced + "x"}},
         fzf},
        {"fzf, the first one",
         "bash zsh fish",
         {{"\x12", "1/1 +S"}, {word, "1/1 +S"}, {"\r", spaced}},
         fzf,
         first},
        {"from the history", "bash zsh", {{"!" + word, "!" + word}}},
        {"from the history, verified", "bash zsh", {{"!" + word, "!" + word}, {"\r", spaced}}, verify},
        {"before the last line, verified",
         "bash zsh",
         {{word + " !!", "!!"}, {"\r", word + " true"}},
         verify},
        {"after one from the history", "bash zsh", {{"!tru", "!tru"}, {"\r"}, {command, spaced}}},
        {"from a menu",
         "zsh",
         {{"./bin/s", "bin/s"}, {word == "ssh" ? "\t" : "\t\t", word}, {"\r", word}, {" " + rest, command}},
         menu},
        {"edited", "zsh", {{"x", "x"}, {"\x18"}, {"\x05", "editing"}, {"q", spaced}}, editor},
        {"edited", "bash", {{"x", "x"}, {"\x18"}, {"\x05", "editing"}, {"q"}}, editor, runsByItself},
        {"after a cancelled ssh", "bash zsh", {{"ssh db", "ssh db"}, {"\x03"}, {command, spaced}}},
        {"up after a cancelled ssh",
         "bash zsh",
         {{"ssh db", "ssh db"}, {"\x03"}, {up, "true"}, {up, command}}},
        {"after lines about ssh",
         "bash zsh fish",
         {{"grep ssh bin/ssh | wc -l", "-l"}, {"\r"}, {up, "-l"}, {"\r"}, {command, spaced}}},
        {"after a text about ssh",
         "bash zsh fish",
         {{"vim.tiny -u NONE -i NONE -N +'set nu' f", " f"},
          {"\r", "1"},
          {"i"},
          {"ssh db\rssh me", "ssh me"},
          {"\x1b"},
          {":q!"},
          {"\r"},
          {command, spaced}}},
        {"after a full row", "bash zsh fish", {{"printf '%80s\\n' x", "x"}, {"\r"}, {command, spaced}}},
        {"after a pager",
         "bash zsh fish",
         {{"cd bin; pager", "pager"}, {"\r", "(END)"}, {"q"}, {command, spaced}}},
        {"after a Return in a pager",
         "bash zsh fish",
         {{"echo ssh db; pager", "pager"}, {"\r", "(END)"}, {"\r"}, {command, spaced}}},
        {"several lines",
         "bash zsh fish",
         {{loop, loop},
          {"\r", isFish ? loop : ">"},
          {command, command},
          {"\r", isFish ? command : ">"},
          {isFish ? "end" : "done", isFish ? "end" : "done"}}},
        {"a text",
         "bash zsh",
         {{command + " <<EOF", "EOF"}, {"\r", ">"}, {"x", "x"}, {"\r", ">"}, {"EOF", "EOF"}},
         {},
         onlyHere},
        {"up to several lines", "bash zsh", {{up, "true"}, {up, "echo 5"}}, severalLines, onlyElsewhere},
        {"in an editor",
         "bash zsh fish",
         {{"vim.tiny -u NONE -i NONE -N +'set nu' f", " f"}, {"\r", "1"}, {":!" + command, command}},
         {},
         onlyElsewhere},
        {"by another name", "bash zsh fish", {{"go", "go"}}, {}, byItsPrompt},
        {"by vi's keys", "zsh", {{"\x1b", "❮"}, {"k", "true"}, {"k", command}}, viKeys},
        {"while the prompt grows", "zsh", {{up, "✗ true"}, {up, "✗ " + command}}, lateBranch, byItsLine},
        {"up, while what was taken back still shows",
         "bash zsh",
         {{"cd bin\rssh ", "ssh"}, {"\x15"}, {up}, {up, "true"}, {up, command}},
         folderPrompt,
         byItsLine},
        {"up behind output without a line break",
         "bash",
         {{"printf '{\"ok\":true}'", "'"}, {"\r"}, {up, "'"}, {up, "true"}, {up, command}},
         {},
         byItsLine},
    };
    const bool hasFzf = std::filesystem::exists(fzfKeys); // small systems install no documentation
    auto fitting = ways | std::views::filter([&](const Way& way) {
                       return way.shells.contains(shell) && (hasFzf || way.setup != fzf);
                   });
    return {fitting.begin(), fitting.end()};
}

struct Case {
    std::string_view shell;
    const Prompt* prompt;
    bool leaves; ///< to another server, where sudo is called then
    Way way;
};

/// Such as "zsh_two_lines_ssh_from_a_menu".
std::string testName(const testing::TestParamInfo<Case>& info) {
    const auto& [shell, prompt, leaves, way] = info.param;
    std::string name = std::string(shell) + "_" + prompt->name + (leaves ? "_ssh_" : "_sudo_") + way.name;
    std::ranges::replace_if(name, [](char c) { return c == ' ' || c == '+'; }, '_');
    std::erase_if(name, [](char c) { return c == ',' || c == '\''; });
    return name;
}

void PrintTo(const Case& example, std::ostream* out) {
    *out << example.way.name;
}

/// Each way in each shell, with one of the prompts. All of them come with TIDEWELL_TEST_ALL_LINES=1, which
/// takes some minutes: GTEST_TOTAL_SHARDS and GTEST_SHARD_INDEX share them out.
std::vector<Case> cases() {
    const bool isWhole = std::getenv("TIDEWELL_TEST_ALL_LINES");
    std::vector<Case> chosen;
    std::size_t number = 0;
    for (const std::string_view shell : shells)
        for (const bool leaves : {false, true})
            for (const Way& way : waysTo(leaves ? "ssh db" : "sudo id", shell)) {
                std::vector<const Prompt*> fitting;
                for (const Prompt& prompt : prompts)
                    if (way.fits(prompt, leaves)) fitting.push_back(&prompt);
                if (fitting.empty()) continue;
                if (!isWhole) fitting = {fitting[number++ % fitting.size()]};
                for (const Prompt* prompt : fitting) chosen.push_back({shell, prompt, leaves, way});
            }
    return chosen;
}

/// Real shells, each on a terminal of its own, as a server has it. Its sudo and ssh are stand-ins.
struct ShellLinesTest : TabTest, testing::WithParamInterface<Case> {
    const std::string folder = surroundings->applicationFolder;
    std::shared_ptr<TerminalSession> session;

    void write(const std::string& name, const std::string& text) const {
        std::filesystem::create_directories(std::filesystem::path(folder + "/" + name).parent_path());
        ASSERT_TRUE(platform::replaceFile(folder + "/" + name, text));
    }
    void writeProgram(const std::string& name, const std::string& text) const {
        write("bin/" + name, "#!/bin/bash\n" + text);
        std::filesystem::permissions(folder + "/bin/" + name, std::filesystem::perms(0755));
    }

    /// Writes what the shell reads first. With each prompt it counts in the tab's title.
    std::string startOf(std::string_view shell, const Prompt& prompt, const std::string& setup,
                        const std::string& command) const {
        const std::string places =
            "cd " + folder + "\nexport PATH=" + folder + "/bin:/usr/bin:/bin WHERE=web\n";
        if (shell == "bash") {
            write("here", places + "HISTFILE=\nhistory -s '" + command + "'\n" + prompt.bash + "\n" + setup +
                              "\nPROMPT_COMMAND+=('printf \"\\e]2;%s\\a\" $((++count))')\n");
            return "exec bash --noprofile --rcfile " + folder + "/here -i";
        }
        if (shell == "zsh") {
            write(".zshrc", places + "HISTSIZE=100\nbindkey -e\nunsetopt PROMPT_SP\nprint -s '" + command +
                                "'\n" + prompt.zsh + "\n" + setup +
                                "\ntell() { printf '\\e]2;%s\\a' $((++count)) }; precmd_functions+=(tell)\n");
            return "export ZDOTDIR=" + folder + "; exec zsh -d -i";
        }
        write("fish/generated_completions/none", ""); // or fish reads all manual pages in the background
        write("fish/fish_history", "- cmd: " + command + "\n  when: 1700000000\n");
        write("fish/config.fish", places + "set -g n 0; set -g count 0; set -g fish_greeting\n" +
                                      "function fish_title; end\nfunction fish_prompt\n" +
                                      "set -g count (math $count + 1); printf '\\e]2;%s\\a' $count\n" +
                                      prompt.fish + "\nend\n" + setup + "\n");
        return "export XDG_CONFIG_HOME=" + folder + " XDG_DATA_HOME=" + folder + "; exec fish -i";
    }

    void SetUp() override {
        if (access("/usr/bin/script", X_OK) != 0) GTEST_SKIP() << "no script";
        const auto& [shell, prompt, leaves, way] = GetParam();
        const std::string ask =
            "read -rsp '[sudo] password for me: ' a </dev/tty; echo; echo \"$WHERE got <$a>\"\n";
        writeProgram("sudo", ask);
        for (const char* name : {"ssh", "go"})
            writeProgram(name, "echo welcome to db\nexport WHERE=db\nexec bash --noprofile --rcfile " +
                                   folder + "/there -i\n");
        writeProgram("editor",
                     "printf '\\e[?1049hediting'; read -rsn1 </dev/tty; printf '%s\\n' \"$TEXT\" >\"$1\"\n"
                     "printf '\\e[?1049l'\n");
        writeProgram("pager", "printf '(END)'; read -rsn1 </dev/tty; printf '\\r\\e[K'\n");
        std::string there = prompt->bash;
        if (const std::size_t name = there.find("web"); name != there.npos) there.replace(name, 3, "db");
        write("there", there + "\n");

        const std::string start = startOf(shell, *prompt, way.setup, leaves ? "ssh db" : "sudo id");
        session = openScript(afterLogin("exec script -qc 'stty sane; export HOME=" + folder +
                                        " TERM=xterm LC_ALL=C.UTF-8; " + start + "' /dev/null"),
                             {.password = "stored"});
        waitForPrompt(1);
        if (way.kind == Way::Kind::first) return;
        press({"true", "true"});
        press({"\r"});
    }

    void TearDown() override {
        if (HasFailure() && session) std::cout << textOf(*session) << '\n';
    }

    int promptCount() const { return std::atoi(session->title().c_str()); }
    /// All of it: a prompt may have two rows, of which only the last one ends in a blank.
    bool showsPrompt() const {
        const SessionScreen screen = session->view().screen();
        return screen.beforeCursor().ends_with(' ') && !platform::trimmed(screen.beforeCursor()).empty();
    }
    /// Bash misses a Ctrl+C now and then, which is to be sent again.
    void waitForPrompt(int count, const std::string& again = {}) const {
        auto next = platform::Clock::now() + std::chrono::seconds(2);
        waitUntil([&] {
            const bool isThere = promptCount() >= count && showsPrompt();
            if (isThere || again.empty() || platform::Clock::now() < next) return isThere;
            session->view().send(again);
            next += std::chrono::seconds(2);
            return false;
        });
    }
    /// Fish proposes more behind the cursor. What it has found in its history stands above the word.
    void waitForLine(std::string_view end, const std::optional<std::string>& before = {}) const {
        const auto endsSo = [&](std::string_view text) {
            return text.substr(0, text.find_last_not_of(' ') + 1).ends_with(end);
        };
        waitUntil([&] {
            const SessionScreen screen = session->view().screen();
            if (screen.line == before) return false;
            if (platform::trimmed(screen.line).empty() || screen.line.starts_with("search: "))
                return endsSo(screen.line) || endsSo(screen.above.back()); // a pasted line break
            return endsSo(screen.line) || endsSo(screen.beforeCursor());
        });
    }

    void press(const Keys& step) const {
        SCOPED_TRACE("after " + testing::PrintToString(step.keys));
        const int count = promptCount();
        const std::string before = session->view().screen().line;
        session->view().send(step.keys);
        if (!step.shown.empty())
            waitForLine(step.shown, step.keys == "\r" ? std::optional(before) : std::nullopt);
        else if (step.keys == "\r")
            waitForPrompt(count + 1);
        else if (step.keys == "\x03")
            waitForPrompt(count + 1, step.keys);
    }
};

} // namespace

TEST_P(ShellLinesTest, giveSudoThePasswordHereAndNowhereElse) {
    for (const Keys& step : GetParam().way.keys) press(step);
    if (GetParam().way.kind != Way::Kind::runsByItself) session->view().send("\r");
    if (!GetParam().leaves) return waitForText(*session, "web got <stored>");

    waitForText(*session, "welcome to db\n");
    waitUntil([&] { return showsPrompt(); });
    press({"sudo id", "sudo id"});
    session->view().send("\r");
    waitForText(*session, "password for me:");
    // Time for the tab to answer. A busy machine may need more, and then the fault is missed.
    const auto end = platform::Clock::now() + std::chrono::milliseconds(100);
    while (platform::Clock::now() < end) QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents, 20);
    session->view().send("mine\r");
    waitForText(*session, "db got <");
    EXPECT_FALSE(textOf(*session).contains("stored")) << textOf(*session);
}

INSTANTIATE_TEST_SUITE_P(ShellLines, ShellLinesTest, testing::ValuesIn(cases()), testName);
