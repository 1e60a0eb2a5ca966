#include "app/sessions/CommandCompleter.h"

#include "platform/Characters.h"
#include "platform/Text.h"

#include <algorithm>
#include <ranges>

namespace tidewell {

namespace {

constexpr std::size_t longestHistory = 300;
constexpr std::size_t shortestLine = 3;
constexpr std::size_t longestLine = 300;

constexpr std::string_view secretWords[] = {
    "password", "passwd ", "token", "secret", "apikey", "api_key", " -p", "--pass", "authorization:",
};

// An argument belongs where a command ends in a space or holds two.
constexpr std::string_view commonCommands[] = {
    "sudo apt update && sudo apt upgrade -y",
    "apt list --upgradable",
    "sudo apt autoremove -y",
    "systemctl status ",
    "sudo systemctl restart ",
    "sudo systemctl reload ",
    "systemctl list-units --failed",
    "sudo systemctl daemon-reload",
    "systemctl list-timers",
    "journalctl -u  -n 100 --no-pager",
    "journalctl -f",
    "journalctl -p err -b --no-pager",
    "sudo journalctl --vacuum-time=7d",
    "docker ps",
    "docker ps -a",
    "docker compose ps",
    "docker compose up -d",
    "docker compose down",
    "docker compose logs -f --tail=100",
    "docker compose pull && docker compose up -d",
    "docker logs -f --tail=100 ",
    "docker exec -it  sh",
    "docker stats --no-stream",
    "docker system df",
    "docker system prune -f",
    "docker images",
    "df -h",
    "du -sh * | sort -h",
    "du -xh / --max-depth=1 2>/dev/null | sort -h",
    "free -h",
    "uptime",
    "htop",
    "top",
    "ss -tlnp",
    "sudo ss -tlnp",
    "ip a",
    "ip route",
    "ping -c 4 ",
    "curl -I ",
    "dig +short ",
    "traceroute ",
    "sudo ufw status verbose",
    "sudo fail2ban-client status sshd",
    "last -n 20",
    "who",
    "w",
    "tail -f /var/log/syslog",
    "tail -n 100 ",
    "less ",
    "grep -rn \"\" .",
    "find . -name \"\"",
    "ls -la",
    "ls -lah",
    "cd /var/log",
    "cd /etc",
    "cd ~",
    "cat /etc/os-release",
    "uname -a",
    "hostnamectl",
    "timedatectl",
    "sudo reboot",
    "sudo shutdown -h now",
    "sudo -i",
    "history | tail -50",
    "crontab -l",
    "crontab -e",
    "git status",
    "git pull",
    "git log --oneline -20",
    "git diff",
    "nginx -t",
    "sudo nginx -t && sudo systemctl reload nginx",
    "tmux attach || tmux",
    "screen -r",
    "mysql -u root",
    "sudo -u postgres psql",
    "redis-cli ping",
    "tar -czf backup.tar.gz ",
    "tar -xzf ",
    "rsync -avh --progress ",
    "scp ",
    "chmod +x ",
    "sudo chown -R ",
    "ps aux | grep ",
    "ps aux --sort=-%mem | head",
    "kill -9 ",
    "lsof -i :",
    "watch -n 2 ",
};

bool mayHoldSecret(std::string_view line) {
    const std::string text = platform::lowercased(line);
    return std::ranges::any_of(secretWords, [&](std::string_view word) { return text.contains(word); });
}

/// The first line that goes on where the typed text ends.
std::optional<std::string> continuation(std::string_view typed, auto&& lines) {
    for (const std::string_view line : lines)
        if (line.size() > typed.size() && line.starts_with(typed)) return std::string(line);
    return std::nullopt;
}

} // namespace

void CommandCompleter::remember(std::string_view line) {
    line = platform::trimmed(line);
    const std::size_t length = platform::characterCount(line);
    if (length < shortestLine || length > longestLine || mayHoldSecret(line)) return;
    std::erase(history_, line);
    history_.emplace_back(line);
    if (history_.size() > longestHistory) history_.pop_front();
}

std::optional<std::string> CommandCompleter::completion(std::string_view typed) const {
    if (platform::characterCount(typed) < 2 || typed.ends_with("  ")) return std::nullopt;
    if (auto line = continuation(typed, history_ | std::views::reverse)) return line;

    constexpr std::string_view sudo = "sudo ";
    if (typed.starts_with(sudo) && platform::characterCount(typed) >= sudo.size() + 2)
        if (const auto line = continuation(typed.substr(sudo.size()), commonCommands))
            return std::string(sudo) + *line;
    return continuation(typed, commonCommands);
}

} // namespace tidewell
