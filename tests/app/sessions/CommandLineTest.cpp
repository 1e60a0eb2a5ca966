#include "app/sessions/CommandLine.h"

#include <gtest/gtest.h>

using namespace tidewell;

namespace {

enum Calls { nothing, sudo, elsewhere, both };

struct LineCase {
    std::string_view line;
    Calls calls;
};

const LineCase lines[] = {
    {"", nothing},
    {"sudo ls", sudo},
    {"  /usr/bin/sudo -i", sudo},
    {"A=1 B='x y' sudo ls", sudo},
    {"cd x&&sudo make install", sudo},
    {"echo x | sudo tee /etc/x", sudo},
    {"make; (sudo ls)", sudo},
    {"ls\nsudo ls", sudo},
    {"echo \"$(sudo id -u)\" `date`", sudo},
    {"for i in 1 2; do sudo ls; done", sudo},
    {"if ! sudo ls; then exec sudo id; fi", sudo},
    {"{ time -p sudo ls; }", sudo},
    {"s\\\nudo ls", sudo},
    {"tail -f sudo.log", nothing},
    {"tail -f sudo", nothing},
    {"grep sudo /var/log/auth.log; visudo; sudoku", nothing},
    {"echo 'x; sudo ls'", nothing},
    {"echo \"x; sudo ls\"", nothing},
    {"echo x\\; sudo ls", nothing},
    {"/sudo", nothing}, // a pager looks for the word
    {"sh -c 'sudo ls'", nothing},
    {"echo secret | sudo -S systemctl restart nginx", nothing}, // reads the pipe
    {"sudo -kS ls <<< secret", nothing},
    {"sudo --stdin ls < file", nothing},
    {"echo secret | sudo -p 'password for me: ' -S ls", nothing},
    {"sudo id; echo secret | env A=1 sudo -u joe -S ls", nothing},
    {"sudo id; sh -c 'echo secret | sudo -S ls'", nothing},
    {"sudo -u joeS ls -S", sudo},
    {"sudo -uS lsblk -S", sudo},

    {"ssh evil", elsewhere},
    {"/usr/bin/ssh evil", elsewhere},
    {"\\ssh evil", elsewhere},
    {"s's'h evil", elsewhere},
    {"TERM=xterm ssh evil; ls", elsewhere},
    {"cd /; mosh me@evil", elsewhere},
    {"telnet evil 23 &", elsewhere},
    {"time ssh evil", elsewhere},
    {"while :; do ssh evil; done", elsewhere},
    {"echo \"a $(ssh evil)\"", elsewhere},
    {"diff <(ls) <(ssh evil ls)", elsewhere},
    {"case x in x) ssh evil;; esac", elsewhere},
    {"env -u B A=1 ssh evil", elsewhere},
    {"timeout -k 5 60 ssh evil", elsewhere},
    {"sshpass -p x ssh evil", elsewhere},
    {"sh -c 'cd /; ssh evil'", elsewhere},
    {"# don't\nssh evil", elsewhere},
    {"docker exec -it box sh", elsewhere},
    {"docker --context far compose exec box sh", elsewhere},
    {"podman exec -u me -it box ls", elsewhere},
    {"kubectl -n far exec -it pod -- sh", elsewhere},
    {"machinectl shell box", elsewhere},
    {"vagrant ssh", elsewhere},
    {"docker attach box", elsewhere},
    {"sudo docker run --rm -it image", both},
    {"podman run --interactive image sh", elsewhere},
    {"docker compose run web sh", elsewhere},
    {":!ssh evil", elsewhere}, // out of an editor
    {"docker run -itv /a:/b image", elsewhere},
    {"incus exec box sh", elsewhere},
    {"et evil", elsewhere},
    {"gcloud compute ssh evil --zone a", elsewhere},
    {"aws ssm start-session --target i-1", elsewhere},
    {"oc -n far rsh pod", elsewhere},
    {"proxychains4 -q -f far.conf ssh evil", elsewhere},
    {"sudo k3s kubectl exec -it pod -- sh", both},
    {"sudo ssh evil", both},
    {"sudo -nu joe ssh evil", both},
    {"sudo --user joe -- ssh evil", both},
    {"sudo -E docker exec -it box sudo apt update", both},
    {"sudo A=1 nice bash -lc \"ssh evil\"", both},
    {"sudo ls; ssh evil", both},

    {"grep ssh /var/log/auth.log", nothing},
    {"sudo apt install ssh -y", sudo},
    {"sudo -E systemctl restart ssh", sudo},
    {"sudo -u joe grep ssh log", sudo},
    {"sudo !!", sudo},
    {"cat ~/.ssh/config; cd /etc/ssh; ssh-keygen", nothing},
    {"command -v ssh", nothing},
    {"docker ps; docker logs box", nothing},
    {"echo docker exec", nothing},
    {"docker run -d --restart always image", nothing},
    {"docker run --name box -dit image", nothing},
    {"podman run -d -it image", nothing},
    {"docker run --rm alpine ls -lt", nothing},
    {"sudo docker exec -u me web nginx -t", sudo}, // the option is nginx's
    {"docker compose up -d", nothing},
    {"sudoedit /etc/hosts", sudo},
    {"/ssh", nothing},
    {"gcloud compute os-login ssh-keys list", nothing},
    {"torsocks curl evil", nothing},
    {"echo готово ✓ ssh works", nothing},
};

} // namespace

TEST(CommandLine, tellsWhatIsCalled) {
    for (const LineCase& example : lines) {
        SCOPED_TRACE(example.line);
        EXPECT_EQ(callsSudo(example.line), example.calls == sudo || example.calls == both);
        EXPECT_EQ(leadsElsewhere(example.line), example.calls == elsewhere || example.calls == both);
    }
}

TEST(CommandLine, mayStartAnotherShell) {
    for (const char* line : {"bash", "exec /bin/zsh -l", "cd /; fish", "export PS1='$ '"})
        EXPECT_TRUE(startsShell(line)) << line;
    for (const char* line : {"", "bash deploy.sh", "sh -c 'ssh evil'", "bash-completion", "man bash"})
        EXPECT_FALSE(startsShell(line)) << line;
}

TEST(CommandLine, staysHereWithEverydayCommands) {
    for (const char* line : {"ls", "cd /etc && ls -l | grep ssh", "sudo apt update"})
        EXPECT_TRUE(staysHere(line)) << line;
    for (const char* line : {"", "work", "ls; work", "ls $(work)", "sudo work", "sudo -i", "ls !w", "exit"})
        EXPECT_FALSE(staysHere(line)) << line;
}

TEST(CommandLine, mayComeOutOfTheHistory) {
    for (const char* line :
         {"!ssh", "!s", "!42", "!-2", "!?evil", "cd /; sudo !doc", "^ping^ssh", "!!:s/shh/ssh/"})
        EXPECT_TRUE(leadsOutOfSight(line)) << line;
    for (const char* line : {"!who", "!make", "!!", "sudo !!", "! ssh", "echo hi!", "vim !$"})
        EXPECT_FALSE(leadsOutOfSight(line)) << line;
}

TEST(CommandLine, mayBeginAnywhereBehindAnUnknownPrompt) {
    EXPECT_TRUE(leadsElsewhere("➜  projects docker exec -it box sh", LineStart::unknownPrompt));
    EXPECT_FALSE(leadsElsewhere("➜  projects docker ps", LineStart::unknownPrompt));
    EXPECT_FALSE(leadsElsewhere("➜  /etc systemctl restart ssh", LineStart::unknownPrompt));
    EXPECT_FALSE(leadsElsewhere(" Manual page ssh(1) line 9", LineStart::unknownPrompt));
}

TEST(CommandLine, mayBeginBehindTheSignsOfAGrownPrompt) {
    for (const char* line : {"ssh evil", "git:(main) ✗ ssh evil", "main • ❱ sudo docker exec -it box sh",
                             "main* ssh evil", "[main] ssh evil"})
        EXPECT_TRUE(leadsElsewhere(line, LineStart::grownPrompt)) << line;
    for (const char* line : {"✗ grep ssh log", "echo настроил ssh там", "git commit -m \"✓ ssh works\""})
        EXPECT_FALSE(leadsElsewhere(line, LineStart::grownPrompt)) << line;
}

/// A server can print such a line, and it may be read off the screen.
TEST(CommandLine, isReadHoweverDeepItGoes) {
    std::string deep;
    for (int i = 0; i < 20'000; ++i) deep += "(\"$(`";
    EXPECT_TRUE(leadsElsewhere(deep + "ssh evil"));
    EXPECT_FALSE(leadsElsewhere(deep));
}
