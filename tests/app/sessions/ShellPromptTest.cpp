#include "app/sessions/ShellPrompt.h"

#include <gtest/gtest.h>

using namespace tidewell;
using enum ShellPrompt::Server;

namespace {

/// The last row is the prompt's own, one before it stands above.
ShellPrompt prompt(std::string_view text) {
    const std::size_t end = text.rfind('\n') + 1;
    return ShellPrompt(text.substr(end), text.substr(0, end == 0 ? 0 : end - 1));
}

struct PromptCase {
    std::string_view first, later;
    ShellPrompt::Server server = same;
};

const PromptCase prompts[] = {
    // Debian, Ubuntu, openSUSE, macOS
    {"me@web:~$ ", "me@web:/srv/me@db$ "},
    {"me@web:~$ ", "root@web:/# "},
    {"me@web:~$ ", "me@db:~$ ", another},
    {"me@web:~$ ", "bash-5.2$ ", another},
    {"me@web:~$ ", "➜  ~ ", another},
    {"web1:~$ ", "web2:~$ ", another},
    {"me@web ~ % ", "me@web log % "},
    // Red Hat
    {"[me@web ~]$ ", "[me@web log]$ "},
    {"[me@web log]$ ", "[me@web ~]$ "},
    {"[ec2-user@ip-10-0-0-12 ~]$ ", "[ec2-user@ip-10-0-0-13 log]$ ", another},
    // fish, with branches, exit codes and vi's keys
    {"me@web ~> ", "me@web ~/p/x (fix/it) [1]> "},
    {"me@web ~> ", "me@db ~> ", another},
    {"[I] me@web ~> ", "[N] me@web ~> "},
    {"[I] web ~> ", "[N] web ~/x> "},
    {"[I] web ~> ", "[I] db ~> ", another},
    // oh-my-zsh
    {"➜  ~ ", "➜  proj git:(feature/login) ✗ "},
    {"➜  ~ git:(main) ", "➜  proj "},
    {"➜  ~ ", "db:~$ ", another},
    {"➜  ~ ", "me@db ~ ❯ ", another},
    {"➜  ~ ", "┌──(me㉿db)-[/etc]\n└─$ ", another},
    {"╭─me@web ~ \n╰─$ ", "╭─me@web /etc ‹main*› \n╰─$ "},
    {"╭─me@web ~ \n╰─$ ", "╭─me@db ~ \n╰─$ ", another},
    // starship and pure
    {"me in 🌐 web in ~\n❯ ", "me in 🌐 web in proj on  main [!] took 5s\n❮ "},
    {"me in 🌐 web in ~\n❯ ", "me in 🌐 db in proj on  main\n❯ ", another},
    {"me@web in ~\n❯ ", "me@db in ~\n❯ ", another},
    {"me@web in ~\n❯ ", "~ $ ", another},
    {"~ me@web\n❯ ", "~/code main* me@web 5s\n❯ "},
    {"~ me@web\n❯ ", "~ me@db\n❯ ", another},
    // Kali
    {"┌──(me㉿web)-[~]\n└─$ ", "┌──(venv)─(root㉿web)-[/etc]\n└─# "},
    {"┌──(me㉿web)-[~]\n└─$ ", "┌──(me㉿db)-[~]\n└─$ ", another},
    // the server elsewhere in the row
    {"~ me@web $ ", "/etc me@web $ "},
    {"~ me@web $ ", "~ me@db $ ", another},
    {"~ ❯                  me@web", "~/code main ❯        me@web"},
    {"~ ❯                  me@web", "~ ❯                   me@db", another},
    {"~ ❯                  me@web", "~/code ❯ ", untold}, // a long line leaves no room for it
    {"~ ❯                  me@web", "➜  ~ ", another},
    {"(me@web) ~ $ ", "(me@db) ~ $ ", another},
    {"(web) ~ $ ", "(venv) (web) /etc $ "},
    {"(web) ~ $ ", "(db) ~ $ ", another},
    {"[~] web $ ", "[~/proj] web main $ "},
    {"[~] web $ ", "[~] db $ ", another},
    {"web% ", "db% ", another},
    // environments, clocks, counters, exit codes
    {"~ $ ", "(venv) ~ $ "},
    {"(base) me@web:~$ ", "(venv) me@web:~$ "},
    {"(base) ➜  ~ ", "(venv) ➜  proj git:(main) "},
    {"(base) web:~$ ", "(venv) db:~$ ", another},
    {"[10:15] web ~ ❯ ", "127 [10:16] web /etc (main) ❯ "},
    {"[11:59 AM] web ~ $ ", "[12:00 PM] web ~ $ "},
    {"1 λ ", "2 λ "},
    // a folder of the same name as a server
    {"~ $ ", "@types $ "},
    {"~ ❯ ", "~/@types main ❯ "},
    // no word in it: what stands above is a greeting or output, unless it looks like a prompt
    {"me@web:~$ ", "$ ", another},
    {"me@web:~$ ", "me in 🌐 db in ~\n❯ ", another},
    {"me@web in ~\n❯ ", "a file\n❯ ", another},
    {"~         me@web\n❯ ", "➜  ~ ", another},
    {"❯ ", "❮ "},
    {"❯ ", "ssh-ed25519 AAAA/x+/z me@laptop\n❯ "},
    {"~~~ welcome to web ~~~\n$ ", "-rw-r--r-- 1 root root 5 Dec 28 /etc/x\n$ "},
    {"❯ ", "me@db in ~\n❯ ", another},
};

} // namespace

TEST(ShellPrompt, tellsTheServerByTheLoginsFirstOne) {
    for (const PromptCase& example : prompts) {
        SCOPED_TRACE(std::string(example.first) + "| " + std::string(example.later));
        EXPECT_EQ(prompt(example.first).serverOf(prompt(example.later)), example.server);
        EXPECT_EQ(prompt(example.first).serverOf(prompt(example.first)), same);
        EXPECT_TRUE(prompt(example.first).isOfShell());
    }
}

TEST(ShellPrompt, isNoQuestion) {
    for (const char* question :
         {"", "Choose a server: ", "Do you agree? [y/N] ", "Continue? ", "New screen..."})
        EXPECT_FALSE(ShellPrompt(question).isOfShell()) << question;
}
