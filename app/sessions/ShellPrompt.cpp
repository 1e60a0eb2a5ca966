#include "app/sessions/ShellPrompt.h"

#include "platform/Text.h"

#include <algorithm>
#include <cctype>

namespace tidewell {

namespace {

bool isWordPart(char c) {
    return std::isalnum(static_cast<unsigned char>(c)) || c == '.' || c == '_' || c == '-';
}

std::string_view firstWord(std::string_view text) {
    return {text.begin(), std::ranges::find_if_not(text, isWordPart)};
}

/// Where a folder begins, like "~" or "/etc"; not in "(feature/login)" or in a key.
std::size_t findFolder(std::string_view text) {
    std::size_t at = text.find_first_of("~/");
    while (at != text.npos && at > 0 && (isWordPart(text[at - 1]) || text[at - 1] == '+'))
        at = text.find_first_of("~/", at + 1);
    return at;
}

/// The server in "me@web", which some write with a sign of their own.
std::string_view serverIn(std::string_view text) {
    for (std::string_view word : platform::pieces(text, ' ')) {
        word = word.substr(0, findFolder(word)); // "/srv/me@web"
        for (const std::string_view sign : {"@", "㉿"})
            if (const std::size_t at = word.rfind(sign); at != word.npos && at > 0)
                return firstWord(word.substr(at + sign.size()));
    }
    return {};
}

/// Without environments and branches, as in "(venv) web /etc git:(main) ". In "(web) ~ " it is the name.
std::string withoutBrackets(std::string_view text) {
    std::string rest;
    for (std::size_t open = text.find('('); open != text.npos; open = text.find('(')) {
        const std::size_t end = std::min(text.find(')', open), text.size() - 1) + 1;
        const std::string_view next = platform::trimmed(text.substr(end, 2));
        const bool isName = next.starts_with('~') || next.starts_with('/');
        rest += text.substr(0, isName ? end : text.rfind(' ', open) + 1);
        text.remove_prefix(end);
    }
    return rest.append(text);
}

/// A single letter tells the mode of vi's keys, and "AM" the time.
std::vector<std::string> wordsIn(std::string_view text) {
    const auto isLetter = [](unsigned char c) { return std::isalpha(c) != 0; };
    std::vector<std::string> words;
    while (!text.empty()) {
        const std::string_view word = firstWord(text);
        const bool isTime = word == "AM" || word == "PM";
        if (word.size() > 1 && !isTime && std::ranges::any_of(word, isLetter)) words.emplace_back(word);
        text.remove_prefix(std::min(word.size() + 1, text.size()));
    }
    return words;
}

struct Names {
    std::vector<std::string> words{};
    bool areSure = false;  ///< they name the server, and no folder, branch or environment
    bool areFirst = false; ///< they stand before the folder
};

Names namesIn(std::string_view row) {
    if (const std::string_view server = serverIn(row); !server.empty())
        return {.words = {std::string(server)},
                .areSure = true,
                .areFirst = findFolder(row.substr(row.find(server))) != row.npos};
    const std::string whole = withoutBrackets(row);
    const std::string_view text = whole;
    const std::size_t folder = std::min(findFolder(text), text.size());
    const bool areFirst = folder < text.size() && !text.starts_with('(');
    if (auto words = wordsIn(text.substr(0, folder)); !words.empty())
        return {.words = std::move(words), .areSure = areFirst, .areFirst = areFirst};
    return {.words = wordsIn(text.substr(std::min(text.find_first_of(" ])", folder), text.size())))};
}

/// Its folder is "~" alone.
bool isInHome(std::string_view row) {
    row.remove_prefix(std::min(findFolder(row), row.size()));
    return row.starts_with('~') && (row.size() == 1 || std::string_view(" ])").contains(row[1]));
}

/// A row of output may speak of a folder, too, but hardly of a user's on a server, or of "~" alone.
bool isUpperRow(std::string_view row) {
    return isInHome(row) || (findFolder(row) != row.npos && !serverIn(row).empty());
}

} // namespace

ShellPrompt::ShellPrompt(std::string_view row, std::string_view above) {
    Names names = namesIn(row);
    if (names.words.empty() && findFolder(row) == row.npos) {
        names = namesIn(above);
        place_ = isUpperRow(above) ? Place::upperRow : Place::output;
    }
    isInHome_ = isInHome(place_ == Place::row ? row : above);
    words_ = std::move(names.words);
    areSure_ = names.areSure;
    areFirst_ = names.areFirst;

    row = platform::trimmed(row);
    // "[y/N]", and "New screen..."
    const bool isQuestion = row.empty() || std::string_view(":?].").contains(row.back());
    const bool hasServer = !serverIn(row).empty();
    isOfShell_ = !isQuestion || row.contains('~') || hasServer;
    namesServer_ = hasServer && areFirst_;
}

ShellPrompt::Server ShellPrompt::serverOf(const ShellPrompt& later) const {
    using enum Server;
    const bool isNameless = words_.empty() || place_ == Place::output;
    if (later.place_ == Place::output && place_ != Place::upperRow) // a mere sign like "$"
        return isNameless ? same : another;
    if (isNameless) return later.areSure_ ? another : same;

    const auto isThere = [&](const std::string& word) {
        return std::ranges::find(later.words_, word) != later.words_.end();
    };
    if (std::ranges::all_of(words_, isThere)) return same;
    // A long folder may leave no room for what stands behind it.
    const bool mayBeHidden = later.place_ == place_ && later.words_.empty() && !later.isInHome_ && !areFirst_;
    return mayBeHidden ? untold : another;
}

} // namespace tidewell
