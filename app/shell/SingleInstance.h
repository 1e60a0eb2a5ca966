#pragma once

#include "app/vault/Surroundings.h"

#include <expected>
#include <functional>
#include <memory>
#include <string>

class QLocalServer;

namespace tidewell {

/// What the desktop gives to a program that a person starts, so that its window may come to the front.
struct LaunchToken {
    std::string activation; ///< XDG_ACTIVATION_TOKEN
    std::string startupId;  ///< DESKTOP_STARTUP_ID, of X11

    /// To be asked before Qt's application is made, which takes the id out of the environment.
    static LaunchToken ofThisProgram();
};

/// The only program that works with a vault. When the person starts it again, it hears of that.
class SingleInstance {
  public:
    /// While another program holds the vault, that one's window comes to the front, and the error is the
    /// status to exit with. That takes up to two seconds, in which the other program may also end and leave
    /// its place.
    static std::expected<SingleInstance, int> take(const Surroundings& surroundings,
                                                   const LaunchToken& token);

    /// From now on further starts are answered, by the event loop of the main thread.
    void onFurtherStart(std::function<void(const LaunchToken&)> bringToFront);

    SingleInstance(SingleInstance&&) noexcept;
    ~SingleInstance();

  private:
    SingleInstance(platform::FileLock lock, platform::Descriptor folder);

    platform::FileLock lock_;
    platform::Descriptor folder_;
    std::unique_ptr<QLocalServer> server_;
};

} // namespace tidewell
