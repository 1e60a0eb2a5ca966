#include "app/tools/SshConfigFile.h"

#include "platform/File.h"
#include "platform/Text.h"

#include <QDir>
#include <algorithm>
#include <glob.h>
#include <set>

namespace tidewell {

namespace {

namespace fs = std::filesystem;

constexpr std::string_view blanks = " \t\r\f";

/// The words of a line: the keyword, which may end with "=", then what it sets. Quotes of both kinds keep
/// blanks in a word, a backslash takes their meaning away, and "#" begins a comment.
std::vector<std::string> words(std::string_view line) {
    std::vector<std::string> words;
    bool isInside = false;
    char quote = 0;
    const auto add = [&](std::string_view text) {
        if (!isInside) words.emplace_back();
        isInside = true;
        words.back() += text;
    };
    for (std::size_t i = 0; i < line.size(); ++i) {
        const char character = line[i];
        const char next = i + 1 < line.size() ? line[i + 1] : '\0';
        if (character == '\\' && (std::string_view("\"'\\").contains(next) || (next == ' ' && !quote))) {
            add(line.substr(++i, 1));
        } else if (quote ? character == quote : character == '"' || character == '\'') {
            quote = quote ? '\0' : character;
            add("");
        } else if (!quote && (blanks.contains(character) || (character == '=' && words.size() == 1))) {
            isInside = false;
        } else if (character == '#' && !isInside) {
            break;
        } else {
            add(line.substr(i, 1));
        }
    }
    return words;
}

std::string lowercase(std::string text) {
    std::ranges::transform(text, text.begin(), [](char c) { return c >= 'A' && c <= 'Z' ? c + 32 : c; });
    return text;
}

std::vector<fs::path> matching(const fs::path& pattern) {
    glob_t found{};
    std::vector<fs::path> paths;
    if (glob(pattern.c_str(), 0, nullptr, &found) == 0)
        paths.assign(found.gl_pathv, found.gl_pathv + found.gl_pathc);
    globfree(&found);
    return paths;
}

/// Reads one file after another, each once.
class NameCollector {
  public:
    explicit NameCollector(const SshConfigFile& config) : config_(config) { read(config.path); }

    std::vector<std::string> names;

  private:
    void read(const fs::path& file) {
        if (!filesRead_.insert(file).second) return;
        const auto text = platform::readFile(file);
        if (!text) return;
        for (const std::string_view line : platform::pieces(*text, '\n')) {
            const std::vector<std::string> setting = words(line);
            if (setting.empty()) continue;
            const std::string keyword = lowercase(setting[0]);
            for (std::size_t i = 1; i < setting.size(); ++i) {
                if (keyword == "host") add(setting[i]);
                if (keyword == "include") include(setting[i]);
            }
        }
    }

    void add(const std::string& name) {
        const bool isPattern = name.find_first_of("*?!") != std::string::npos;
        if (!isPattern && !name.empty() && namesSeen_.insert(name).second) names.push_back(name);
    }

    void include(const std::string& pattern) {
        for (const fs::path& file : matching(config_.path.parent_path() / config_.expanded(pattern)))
            read(file);
    }

    const SshConfigFile& config_;
    std::set<fs::path> filesRead_;
    std::set<std::string> namesSeen_;
};

} // namespace

SshConfigFile SshConfigFile::ofThePerson() {
    const fs::path home = QDir::homePath().toStdString();
    return {.path = home / ".ssh/config", .home = home};
}

std::vector<std::string> SshConfigFile::names() const {
    return NameCollector(*this).names;
}

fs::path SshConfigFile::expanded(std::string_view text) const {
    return text.starts_with("~/") ? home / text.substr(2) : fs::path(text);
}

} // namespace tidewell
