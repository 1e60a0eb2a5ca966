#pragma once

#include "app/sessions/SentInput.h"
#include "app/sessions/SessionScreen.h"
#include "app/sessions/SshTerminalUse.h"
#include "app/sessions/SudoCalls.h"
#include "app/vault/VaultData.h"
#include "platform/Time.h"

#include <optional>
#include <string>
#include <string_view>

namespace tidewell {

/// Decides when the host's stored password is typed for the user.
///
/// Anybody can print something that looks like a question for a password. So the login password goes only to
/// the tab's own ssh while that reads an answer, and the sudo password only to a sudo that the user called on
/// the host itself.
class PasswordPrompts {
  public:
    /// With what an earlier login to the same host has found.
    explicit PasswordPrompts(const HostEntry& host, std::optional<ShellPrompt> home = {})
        : password_(host.password), auth_(host.auth), user_(host.username), calls_({}, std::move(home)) {}

    /// The first prompt of the host's own shell.
    const std::optional<ShellPrompt>& home() const { return calls_.home(); }
    /// The vault has another one by now.
    void change(const std::string& password);
    /// ssh was started, perhaps with a command of its own.
    void start(platform::Instant now, const std::optional<std::string>& command);
    /// The user is about to send something. What sudo finds typed ahead it takes for the password.
    void typed(const SessionScreen& screen, const SentInput& input);

    /// What the user has sent is still to be shown, and then to be read whole.
    bool awaitsEcho(const SessionScreen& screen) const { return calls_.awaitsEcho(screen); }
    /// To be asked after output: what ssh is to get at once, if anything.
    std::optional<std::string> answer(const SessionScreen& screen, const SshTerminalUse& ssh,
                                      platform::Instant now);

    /// When an answer that was held back is to be asked for again, though no output may come by then.
    std::optional<platform::Instant> waitsUntil() const { return waitsUntil_; }

  private:
    std::optional<std::string> answerLogin(const SessionScreen& screen, platform::Instant now);
    std::optional<std::string> answerSudo(const SessionScreen& screen, platform::Instant now,
                                          platform::Instant hiddenAt);
    void lookForRefusal(const SessionScreen& screen);

    std::string password_;
    AuthMethod auth_;
    std::string user_; ///< whose password it is; empty when only ssh knows
    platform::Instant startedAt_{};
    bool sentLogin_ = false;
    SudoCalls calls_;
    std::optional<platform::Instant> waitsUntil_;
    bool sentSudo_ = false;   ///< to the latest question, unless the user answered it
    bool gaveUpSudo_ = false; ///< sudo has refused the password
};

} // namespace tidewell
