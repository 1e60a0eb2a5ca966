#pragma once

#include "app/sessions/SessionScreen.h"
#include "app/sessions/SshTerminalUse.h"
#include "app/vault/VaultData.h"
#include "platform/Time.h"

#include <optional>
#include <string>

namespace tidewell {

/// Decides when the host's stored password is typed for the user.
///
/// Anybody can print something that looks like a question for a password. So the login password goes only to
/// the tab's own ssh while that reads an answer, and the sudo password only to a sudo that the user called.
class PasswordPrompts {
  public:
    PasswordPrompts(std::string password, AuthMethod auth) : password_(std::move(password)), auth_(auth) {}

    /// ssh was started, perhaps with a command of its own.
    void start(platform::Instant now, bool commandCallsSudo);
    /// The user is about to send something. What sudo finds typed ahead it takes for the password.
    void typed(const SessionScreen& screen, bool endsInSudoLine);

    /// To be asked after output: what ssh is to get at once, if anything.
    std::optional<std::string> answer(const SessionScreen& screen, const SshTerminalUse& ssh,
                                      platform::Instant now);

  private:
    std::optional<std::string> answerLogin(const SessionScreen& screen, platform::Instant now);
    std::optional<std::string> answerSudo(const SessionScreen& screen);
    void lookForRefusal(const SessionScreen& screen);

    std::string password_;
    AuthMethod auth_;
    platform::Instant startedAt_{};
    bool sentLogin_ = false;
    bool expectsSudo_ = false; ///< the last thing sent was a line that calls sudo, not answered yet
    bool sentSudo_ = false;
    bool gaveUpSudo_ = false; ///< sudo has refused the password
};

/// Whether a command line has the word sudo in it.
bool callsSudo(std::string_view line);

} // namespace tidewell
