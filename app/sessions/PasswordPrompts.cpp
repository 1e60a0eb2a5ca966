#include "app/sessions/PasswordPrompts.h"

#include "platform/Characters.h"
#include "platform/Text.h"

#include <ranges>

namespace tidewell {

namespace {

constexpr auto longestLogin = std::chrono::seconds(120);

bool isWordPart(char character) {
    return (character >= 'a' && character <= 'z') || (character >= 'A' && character <= 'Z') ||
           (character >= '0' && character <= '9') || character == '_' || character == '-' ||
           static_cast<unsigned char>(character) >= 0x80;
}

bool isLoginQuestion(std::string_view question) {
    return (question.ends_with("password:") || question.ends_with("пароль:")) &&
           !question.contains("passphrase");
}

bool isSudoQuestion(std::string_view text) {
    const std::string question = platform::lowercased(platform::trimmed(text));
    return question.starts_with("[sudo]") && question.ends_with(':') &&
           (question.contains("password") || question.contains("пароль"));
}

/// Whether a refusal stands above sudo's latest question, which may be answered by now. Looks no further up
/// than to the line that called sudo, or to its question before.
bool showsRefusal(const SessionScreen& screen) {
    bool isAboveQuestion = isSudoQuestion(screen.question());
    for (const std::string& row : screen.above | std::views::reverse) {
        if (!isAboveQuestion) {
            isAboveQuestion = isSudoQuestion(row);
            continue;
        }
        const std::string text = platform::lowercased(row);
        if (text.contains("try again") || text.contains("попробуйте ещё")) return true;
        if (callsSudo(text)) return false;
    }
    return false;
}

} // namespace

void PasswordPrompts::start(platform::Instant now, bool commandCallsSudo) {
    startedAt_ = now;
    sentLogin_ = sentSudo_ = gaveUpSudo_ = false;
    expectsSudo_ = commandCallsSudo;
}

void PasswordPrompts::typed(const SessionScreen& screen, bool endsInSudoLine) {
    lookForRefusal(screen); // the user may be faster than the next look at the screen
    expectsSudo_ = endsInSudoLine;
}

std::optional<std::string> PasswordPrompts::answer(const SessionScreen& screen, const SshTerminalUse& ssh,
                                                   platform::Instant now) {
    if (password_.empty()) return std::nullopt;
    if (ssh.isRaw) return answerSudo(screen);
    if (ssh.isAsking && !ssh.echoes) return answerLogin(screen, now);
    return std::nullopt;
}

/// A wrong password is not tried again: the user sees the question, and types.
std::optional<std::string> PasswordPrompts::answerLogin(const SessionScreen& screen, platform::Instant now) {
    if (auth_ != AuthMethod::password || sentLogin_ || now - startedAt_ >= longestLogin) return std::nullopt;
    if (!isLoginQuestion(platform::lowercased(screen.question()))) return std::nullopt;
    sentLogin_ = true;
    return password_ + "\r";
}

std::optional<std::string> PasswordPrompts::answerSudo(const SessionScreen& screen) {
    lookForRefusal(screen);
    if (gaveUpSudo_ || !expectsSudo_ || !isSudoQuestion(screen.question())) return std::nullopt;
    expectsSudo_ = false;
    sentSudo_ = true;
    // After a Return, ssh takes "~" for the beginning of a command to itself. Ctrl+U keeps it from that.
    return (password_.starts_with('~') ? "\x15" : "") + password_ + "\r";
}

/// It comes in one piece with the next question, which nobody may have called for.
void PasswordPrompts::lookForRefusal(const SessionScreen& screen) {
    if (sentSudo_ && !gaveUpSudo_) gaveUpSudo_ = showsRefusal(screen);
}

bool callsSudo(std::string_view line) {
    constexpr std::string_view word = "sudo";
    for (std::size_t at = line.find(word); at != line.npos; at = line.find(word, at + 1)) {
        const std::size_t end = at + word.size();
        const bool begins = at == 0 || !isWordPart(line[at - 1]);
        const bool ends = end == line.size() || !isWordPart(line[end]);
        if (begins && ends) return true;
    }
    return false;
}

} // namespace tidewell
