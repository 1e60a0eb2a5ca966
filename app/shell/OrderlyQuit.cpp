#include "app/shell/OrderlyQuit.h"

#include "platform/Check.h"

#include <QCoreApplication>
#include <QEvent>
#include <QSocketNotifier>
#include <csignal>
#include <cstdint>
#include <cstdlib>
#include <sys/eventfd.h>
#include <unistd.h>
#include <utility>

namespace tidewell {

namespace {

constexpr int endings[] = {SIGTERM, SIGINT, SIGHUP};

// Signals and the end of the process know no objects.
int signalled = -1;
std::function<void()> atSuddenEnd;

void noteSignal(int) {
    const std::uint64_t one = 1;
    [[maybe_unused]] const ssize_t written = write(signalled, &one, sizeof one);
}

void endSuddenly() {
    if (const auto putAway = std::exchange(atSuddenEnd, nullptr)) putAway();
}

} // namespace

OrderlyQuit::OrderlyQuit(std::function<void()> putAway) {
    CHECK(!atSuddenEnd);
    atSuddenEnd = std::move(putAway);
    static const int registered = std::atexit(endSuddenly);
    CHECK(registered == 0);

    if (signalled < 0) signalled = eventfd(0, EFD_CLOEXEC | EFD_NONBLOCK);
    CHECK(signalled >= 0);
    signal_ = std::make_unique<QSocketNotifier>(signalled, QSocketNotifier::Read);
    connect(signal_.get(), &QSocketNotifier::activated, [] {
        std::uint64_t count = 0;
        [[maybe_unused]] const ssize_t taken = read(signalled, &count, sizeof count);
        QCoreApplication::exit(0); // `quit` would ask the windows first
    });
    struct sigaction action{};
    action.sa_handler = noteSignal;
    for (const int one : endings) {
        // The second one ends a program that hangs. But when a terminal closes, some shells send two.
        action.sa_flags = SA_RESTART | (one == SIGHUP ? 0 : static_cast<int>(SA_RESETHAND));
        sigaction(one, &action, nullptr);
    }
    std::signal(SIGPIPE, SIG_IGN); // whoever reads what we print may go first, as the desktop's journal does
    QCoreApplication::instance()->installEventFilter(this);
}

OrderlyQuit::~OrderlyQuit() {
    atSuddenEnd = nullptr;
}

/// The end of the desktop's session comes as an event from the window system.
bool OrderlyQuit::eventFilter(QObject* watched, QEvent* event) {
    if (event->type() != QEvent::Quit || !event->spontaneous()) return QObject::eventFilter(watched, event);
    QCoreApplication::exit(0);
    return true;
}

} // namespace tidewell
