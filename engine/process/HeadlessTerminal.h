#pragma once

#include "engine/process/LocalProcess.h"
#include "engine/reports/TerminalContentSnapshot.h"
#include "engine/terminal/Terminal.h"

#include <concepts>
#include <functional>
#include <mutex>
#include <string>
#include <string_view>
#include <vector>

namespace cobaltine {

/// A terminal without a view, and the program that runs on it: what one says, the other hears.
///
/// To hear more of what the program asks of its terminal, derive from it and override what `TerminalDelegate`
/// has. The functions here take the terminal's lock themselves.
class HeadlessTerminal : public TerminalDelegate, public LocalProcessDelegate {
  public:
    struct Setup {
        TerminalOptions options = {};
        /// For the two callbacks; without one the terminal has its own.
        std::shared_ptr<platform::Queue> queue = {};
        LocalProcess::Delivery delivery = LocalProcess::Delivery::queued;
        /// By default the terminal shows why a program did not start.
        std::function<void(const LocalProcessError&)> onLaunchFailure = {};
        /// A program has ended; there is no exit code when a signal ended it.
        std::function<void(std::optional<int> exitCode)> onEnd = {};
    };

    /// The arguments are those of the constructor.
    template <std::derived_from<HeadlessTerminal> Type = HeadlessTerminal, typename... Arguments>
    static std::shared_ptr<Type> make(Arguments&&... arguments) {
        // The terminal must not call an object whose destruction has begun.
        const std::shared_ptr<Type> made(new Type(std::forward<Arguments>(arguments)...), [](Type* gone) {
            gone->disconnect();
            delete gone;
        });
        made->connect(made);
        return made;
    }

    Terminal& terminal() { return *terminal_; }
    /// Starts and ends programs.
    LocalProcess& process() { return *process_; }

    /// Types for the user. With direct delivery the caller must not hold the terminal's lock.
    void send(Bytes data);
    void send(std::string_view text);
    /// Tells when the program has it, or why not.
    void send(Bytes data, LocalProcess::Completion completion);

    TerminalInputStateSnapshot terminalInputStateSnapshot() { return inputStateSnapshot(*terminal_); }
    TerminalContentSnapshot terminalContentSnapshot(const TerminalContentRegion& region, BufferKind buffer) {
        return contentSnapshot(*terminal_, region, buffer);
    }

    /// The caller may hold the terminal's lock.
    void changeScrollback(std::optional<std::int64_t> lines);
    void setTerminalVisibility(TerminalVisibility visibility);
    void updatePixelGeometry(CellSize cell);

    // What the program left with its terminal. Whoever uses these holds the terminal's lock.

    std::optional<std::string> dir; ///< where the program says it works
    struct Bitmap {
        std::vector<std::uint8_t> bytes; ///< RGBA
        std::int64_t width = 0;
        std::int64_t height = 0;
    };
    std::vector<Bitmap> images; ///< the newest ones, in the order in which they came

    void send(Terminal& source, Bytes data) override;
    void sizeChanged(Terminal& source) override;
    void hostCurrentDirectoryUpdated(Terminal& source) override;
    void createImageFromBitmap(Terminal& source, std::vector<std::uint8_t>& bytes, std::int64_t width,
                               std::int64_t height) override;

    void processTerminated(LocalProcess& source, std::optional<int> exitCode) override;
    void processFailedToStart(LocalProcess& source, const LocalProcessError& error) override;
    void dataReceived(Bytes data) override;
    winsize getWindowSize() override;

  protected:
    explicit HeadlessTerminal(Setup setup);

  private:
    void connect(const std::shared_ptr<HeadlessTerminal>& self);
    void disconnect();
    void noteInput(Bytes data);

    std::weak_ptr<HeadlessTerminal> self_;
    const Setup setup_;
    const std::shared_ptr<platform::Queue> queue_;
    const std::shared_ptr<Terminal> terminal_;
    std::shared_ptr<LocalProcess> process_;
    std::recursive_mutex callbackLock_; ///< the last output may still come in when the program's end is told
};

} // namespace cobaltine
