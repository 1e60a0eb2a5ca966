#include "app/sessions/PasswordPrompts.h"

#include "platform/Characters.h"
#include "platform/Text.h"

#include <algorithm>
#include <ranges>
#include <utility>

namespace tidewell {

namespace {

constexpr auto longestLogin = std::chrono::seconds(120);
/// The newer sudo asks first, and hides what is typed a moment later, which takes longer on a busy server.
constexpr auto hidingTime = std::chrono::milliseconds(250);

bool isLetterOrDigit(char character) {
    return (character >= 'a' && character <= 'z') || (character >= 'A' && character <= 'Z') ||
           (character >= '0' && character <= '9');
}

bool isWordPart(char character) {
    return isLetterOrDigit(character) || character == '_' || character == '-' ||
           static_cast<unsigned char>(character) >= 0x80;
}

/// Where the word stands in the text by itself; npos when it doesn't.
std::size_t findWord(std::string_view word, std::string_view text) {
    for (std::size_t at = text.find(word); at != text.npos; at = text.find(word, at + 1)) {
        const std::size_t end = at + word.size();
        const bool begins = at == 0 || !isWordPart(text[at - 1]);
        const bool ends = end == text.size() || !isWordPart(text[end]);
        if (begins && ends) return at;
    }
    return text.npos;
}

bool mentionsSudo(std::string_view text) {
    return findWord("sudo", text) != text.npos;
}

/// Servers also ask for one-time passwords, and for a new one in place of one that has expired.
constexpr std::string_view otherSecrets[] = {
    "passphrase",  "one-time", "one time", "otp",       "token",      "code",  "passcode",
    "sms",         "new",      "retype",   "re-enter",  "repeat",     "again", "confirm",
    "одноразовый", "новый",    "код",      "повторите", "подтвердите"};

bool isLoginQuestion(std::string_view text) {
    const std::string lowered = platform::lowercased(text);
    std::string_view question = lowered;
    if (question.starts_with('(')) // ssh tells who is asked: "(me@host) Password:"
        if (const std::size_t end = question.find(") "); end != question.npos)
            question.remove_prefix(end + 2);

    const bool isForUser = question.starts_with("password for ") || question.starts_with("пароль для ");
    if (isForUser) return question.ends_with(':');
    if (!question.ends_with("password:") && !question.ends_with("пароль:")) return false;
    const bool isAskedBySsh = question.substr(question.find(' ') + 1) == "password:"; // "me@new's password:"
    return (isAskedBySsh && question.ends_with("'s password:")) ||
           std::ranges::none_of(otherSecrets, [&](std::string_view word) {
               return findWord(word, question) != question.npos;
           });
}

/// The newer sudo, written in Rust, asks "[sudo: authenticate] Password:", and so for a one-time password.
bool isOfNewSudo(std::string_view question) {
    return question.starts_with("[sudo: ");
}

bool isSudoQuestion(std::string_view text) {
    const std::string question = platform::lowercased(platform::trimmed(text));
    return (question.starts_with("[sudo]") || isOfNewSudo(question)) && question.ends_with(':') &&
           (question.contains("password") || question.contains("пароль"));
}

/// Whether the user's own password is meant, or the question names nobody.
bool isMeant(std::string_view user, std::string_view question) {
    // A domain may stand on either side of the name.
    user = user.substr(user.rfind('\\') + 1);
    user = user.substr(0, user.find('@'));
    const std::string text = platform::lowercased(question);
    return user.empty() || text.ends_with("password:") || text.ends_with("пароль:") ||
           findWord(platform::lowercased(user), text) != text.npos;
}

/// Sudo asks before it runs anything, so what it runs can't ask in its name. Only what stands before it in
/// the line may have printed something.
bool mayBeSudo(std::string_view line, const SessionScreen& screen) {
    const bool hasBreak = line.ends_with('\n') || line.ends_with('\r'); // it was pasted with it
    line = platform::trimmed(line);
    if (!line.starts_with("sudo ")) return true;
    const auto rows = screen.aboveRow();
    const auto isBlank = [](std::string_view row) { return platform::trimmed(row).empty(); };
    // In "sudo dmesg | less", the pager takes the whole screen at once, and waits with it for sudo.
    if (screen.isAlternate && line.contains('|') && std::ranges::all_of(rows, isBlank)) return true;
    std::string_view above = platform::trimmed(rows.back());
    if (above.empty() && hasBreak) above = platform::trimmed(rows.end()[-2]);
    above = RecalledLine::withoutSign(above); // the end of a command of several lines
    const std::string_view call =
        line.substr(0, line.find_first_of(" \r\n", std::string_view("sudo ").size()));
    if (!above.empty()) // the line, its end, or what sudo has to say first
        return above.contains(call) || line.contains(above) || above.starts_with("sudo");
    const std::string lecture = platform::lowercased(rows.end()[-2]);
    return lecture.contains("#3)") || lecture.contains("password") || lecture.contains("пароль");
}

/// Whether a refusal stands above sudo's latest question, which may be answered by now. Looks no further up
/// than to the line that called sudo, or to its question before.
bool showsRefusal(const SessionScreen& screen) {
    bool isAboveQuestion = isSudoQuestion(screen.question());
    for (const std::string_view row : screen.aboveRow() | std::views::reverse) {
        if (!isAboveQuestion) {
            isAboveQuestion = isSudoQuestion(row);
            continue;
        }
        const std::string text = platform::lowercased(row);
        if (text.contains("try again") || text.contains("попробуйте ещё")) return true;
        if (mentionsSudo(text)) return false;
    }
    return false;
}

} // namespace

void PasswordPrompts::start(platform::Instant now, const std::optional<std::string>& command) {
    startedAt_ = now;
    sentLogin_ = sentSudo_ = gaveUpSudo_ = false;
    calls_ = SudoCalls(command && mentionsSudo(*command) ? std::optional("") : std::nullopt, calls_.home());
}

void PasswordPrompts::change(const std::string& password) {
    password_ = password;
    sentSudo_ = gaveUpSudo_ = false; // only the old one was refused
}

void PasswordPrompts::typed(const SessionScreen& screen, const SentInput& input) {
    lookForRefusal(screen); // the user may be faster than the next look at the screen
    if (isSudoQuestion(screen.question())) sentSudo_ = false; // from now on, the slips are the user's own
    calls_.sent(screen, input);
}

std::optional<std::string> PasswordPrompts::answer(const SessionScreen& screen, const SshTerminalUse& ssh,
                                                   platform::Instant now) {
    const auto waitedUntil = std::exchange(waitsUntil_, std::nullopt);
    if (password_.empty()) return std::nullopt;
    if (ssh.isRaw) return answerSudo(screen, now, waitedUntil.value_or(now + hidingTime));
    if (ssh.isAsking && !ssh.echoes) return answerLogin(screen, now);
    return std::nullopt;
}

/// A wrong password is not tried again: the user sees the question, and types.
std::optional<std::string> PasswordPrompts::answerLogin(const SessionScreen& screen, platform::Instant now) {
    const SessionScreen asked = screen.upTo(screen.cursor); // the end of what was typed before may follow
    const std::string_view question = asked.question();
    if (auth_ != AuthMethod::password || !isLoginQuestion(question)) return std::nullopt;
    // The same question once more: the server has refused the answer, and sudo would, too.
    const auto isSame = [&](std::string_view row) { return platform::trimmed(row).starts_with(question); };
    gaveUpSudo_ |= sentLogin_ && std::ranges::any_of(screen.aboveRow(), isSame);
    if (sentLogin_ || now - startedAt_ >= longestLogin) return std::nullopt;
    sentLogin_ = true;
    return "\x15" + password_ + "\r"; // without what the user has typed by then, unseen
}

std::optional<std::string> PasswordPrompts::answerSudo(const SessionScreen& screen, platform::Instant now,
                                                       platform::Instant hiddenAt) {
    lookForRefusal(screen);
    calls_.look(screen);
    const std::string_view question = screen.question();
    const auto line = calls_.line();
    if (gaveUpSudo_ || !line || !isSudoQuestion(question)) return std::nullopt;
    if (!isMeant(user_, question) || !mayBeSudo(*line, screen)) return std::nullopt;
    if (isOfNewSudo(question)) {
        if (!isLoginQuestion(platform::trimmed(question.substr(question.rfind(']') + 1))))
            return std::nullopt;
        if (now < hiddenAt) {
            waitsUntil_ = hiddenAt;
            return std::nullopt;
        }
    }
    calls_.answered();
    sentSudo_ = true;
    // After a Return, ssh takes "~" for the beginning of a command to itself. Ctrl+U keeps it from that.
    return (password_.starts_with('~') ? "\x15" : "") + password_ + "\r";
}

/// A refusal comes in one piece with the next question, which nobody may have called for.
void PasswordPrompts::lookForRefusal(const SessionScreen& screen) {
    if (sentSudo_ && !gaveUpSudo_) gaveUpSudo_ = showsRefusal(screen);
}

} // namespace tidewell
