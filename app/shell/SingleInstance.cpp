#include "app/shell/SingleInstance.h"

#include "platform/Log.h"
#include "platform/Time.h"

#include <QDBusConnection>
#include <QDBusMessage>
#include <QLocalServer>
#include <QLocalSocket>
#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <fcntl.h>
#include <poll.h>
#include <sys/socket.h>
#include <sys/un.h>
#include <thread>

namespace tidewell {

namespace {

using namespace std::chrono_literals;

constexpr platform::Duration patience = 2s;
constexpr qint64 longestMessage = 4096;
constexpr char silence[] = "Tidewell уже работает, но не отвечает. Завершите его и запустите снова.";

platform::Descriptor opened(const std::filesystem::path& folder) {
    return platform::Descriptor(open(folder.c_str(), O_PATH | O_DIRECTORY | O_CLOEXEC));
}

/// The socket beside the vault. A socket's path may have 107 letters, which the folder's own could exceed.
std::string socketPath(const platform::Descriptor& folder) {
    return "/proc/self/fd/" + std::to_string(folder.get()) + "/window";
}

/// Asks the other program for its window. True when it answers before the time is over.
bool bringsWindow(const std::string& path, const LaunchToken& token, platform::Instant deadline) {
    const platform::Descriptor socket(::socket(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0));
    sockaddr_un address{};
    address.sun_family = AF_UNIX;
    path.copy(address.sun_path, sizeof address.sun_path - 1);
    if (connect(socket.get(), reinterpret_cast<const sockaddr*>(&address), sizeof address) != 0) return false;
    const std::string message = token.activation + "\n" + token.startupId + "\n";
    if (send(socket.get(), message.data(), message.size(), MSG_NOSIGNAL) < 0) return false;

    const auto left = std::chrono::ceil<std::chrono::milliseconds>(deadline - platform::Clock::now());
    pollfd polled{socket.get(), POLLIN, 0};
    char answer = 0;
    return poll(&polled, 1, static_cast<int>(std::max(left, 0ms).count())) == 1 &&
           read(socket.get(), &answer, 1) == 1;
}

/// On the terminal, and on the desktop for a start from its menu.
void tell(const std::string& text) {
    std::fprintf(stderr, "%s\n", text.c_str());
    auto message =
        QDBusMessage::createMethodCall("org.freedesktop.Notifications", "/org/freedesktop/Notifications",
                                       "org.freedesktop.Notifications", "Notify");
    message << "Tidewell" << 0U << "tidewell" << "Tidewell" << QString::fromStdString(text) << QStringList()
            << QVariantMap() << -1;
    QDBusConnection::sessionBus().call(message, QDBus::Block, 1000);
}

std::string variable(const char* name) {
    const char* value = std::getenv(name);
    return value ? value : "";
}

} // namespace

LaunchToken LaunchToken::ofThisProgram() {
    return {variable("XDG_ACTIVATION_TOKEN"), variable("DESKTOP_STARTUP_ID")};
}

std::expected<SingleInstance, int> SingleInstance::take(const Surroundings& surroundings,
                                                        const LaunchToken& token) {
    const platform::Instant deadline = platform::Clock::now() + patience;
    do {
        auto lock = surroundings.claim();
        platform::Descriptor folder = opened(surroundings.applicationFolder);
        if (lock) return SingleInstance(std::move(*lock), std::move(folder));
        if (lock.error() != std::errc::operation_would_block) {
            tell("Tidewell не может писать в папку " + surroundings.applicationFolder.string() + ": " +
                 lock.error().message());
            return std::unexpected(1);
        }
        if (bringsWindow(socketPath(folder), token, deadline)) {
            std::puts("Tidewell уже открыт."); // on Wayland a start from a terminal may not raise the window
            return std::unexpected(0);
        }
        std::this_thread::sleep_for(20ms); // it may have only just begun
    } while (platform::Clock::now() < deadline);
    tell(silence);
    return std::unexpected(1);
}

SingleInstance::SingleInstance(platform::FileLock lock, platform::Descriptor folder)
    : lock_(std::move(lock)), folder_(std::move(folder)) {}

SingleInstance::SingleInstance(SingleInstance&&) noexcept = default;

SingleInstance::~SingleInstance() = default;

void SingleInstance::onFurtherStart(std::function<void(const LaunchToken&)> bringToFront) {
    const QString path = QString::fromStdString(socketPath(folder_));
    QLocalServer::removeServer(path); // left by a program that was killed
    server_ = std::make_unique<QLocalServer>();
    QObject::connect(server_.get(), &QLocalServer::newConnection, [server = server_.get(), bringToFront] {
        QLocalSocket* const start = server->nextPendingConnection();
        QObject::connect(start, &QLocalSocket::disconnected, start, &QObject::deleteLater);
        const auto read = [start, bringToFront] {
            if (start->bytesAvailable() > longestMessage) return start->abort();
            const QList<QByteArray> lines = start->peek(longestMessage).split('\n');
            if (lines.size() < 3) return;
            start->readAll();
            bringToFront({lines[0].toStdString(), lines[1].toStdString()});
            start->write("!");
            start->disconnectFromServer();
        };
        QObject::connect(start, &QLocalSocket::readyRead, start, read);
        read();
    });
    if (!server_->listen(path))
        platform::log(platform::LogLevel::warning, "shell",
                      "no further start will be heard: " + server_->errorString().toStdString());
}

} // namespace tidewell
