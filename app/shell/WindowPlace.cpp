#include "app/shell/WindowPlace.h"

#include <QEvent>
#include <QGuiApplication>
#include <QScreen>
#include <QWindow>
#include <algorithm>

namespace tidewell {

namespace {

const platform::Setting<std::string> place{"windowPlace", ""};
const platform::Setting<std::string> screensThen{"windowScreens", ""}; ///< which it was left on
const platform::Setting<bool> isMaximized{"windowMaximized", false};

std::string screensNow(const QWidget& window) {
    const QSize size = window.screen()->virtualSize();
    return std::to_string(size.width()) + "x" + std::to_string(size.height());
}

bool isOnWayland() {
    return QGuiApplication::platformName().startsWith("wayland");
}

/// Tiles of a desktop may be smaller than a window likes. On Wayland Qt keeps to the minimum even there, and
/// the tile cuts off what stands at the right and at the bottom: the prompt, too.
QSize smallestWindow() {
    return isOnWayland() ? QSize(320, 200) : QSize(640, 400);
}

constexpr QMargins frame(8, 32, 8, 8); ///< room for it

QSize roomOn(const QScreen& screen) {
    return screen.availableSize() - QSize(0, frame.top());
}

} // namespace

WindowPlace::WindowPlace(QWidget& window, platform::Settings& settings)
    : window_(window), settings_(settings) {
    fitIntoScreen();
    window.resize(QSize(1280, 800).boundedTo(roomOn(*window.screen())));
    const bool isRestored =
        window.restoreGeometry(QByteArray::fromBase64(QByteArray::fromStdString(settings[place])));
    if (isRestored && settings[screensThen] != screensNow(window)) bringOntoScreen();
    if (!isRestored && settings[isMaximized]) { // Qt takes nothing over from a screen of quite another width
        QRect normal({}, window.size());
        normal.moveCenter((QGuiApplication::primaryScreen()->availableGeometry() - frame).center());
        window.setGeometry(normal); // or it would come back into the corner, under a panel
        window.setWindowState(Qt::WindowMaximized);
    }
    window.installEventFilter(this);
}

WindowPlace::~WindowPlace() {
    if (window_.isVisible()) keep();
}

/// It may have been left on a larger one.
void WindowPlace::bringOntoScreen() {
    const Qt::WindowStates state = window_.windowState();
    QRect now = window_.normalGeometry();
    if ((window_.screen()->availableVirtualGeometry() + frame).contains(now)) return;
    const QScreen* const there = QGuiApplication::screenAt(now.center());
    const QRect room = (there ? there : window_.screen())->availableGeometry() - frame;
    now.setSize(now.size().boundedTo(room.size()));
    now.moveTo(std::clamp(now.x(), room.left(), room.right() + 1 - now.width()),
               std::clamp(now.y(), room.top(), room.bottom() + 1 - now.height()));
    window_.setWindowState(Qt::WindowNoState);
    window_.setGeometry(now); // move() would take the frame's corner, and add its height at each start
    window_.setWindowState(state);
}

void WindowPlace::fitIntoScreen() {
    QScreen* const screen = window_.screen();
    window_.setMinimumSize(smallestWindow().boundedTo(roomOn(*screen)));
    // No program on Wayland knows where its window is, and Qt takes the screen's corner for it. It doesn't
    // see that the screen moves when another is plugged in beside it, and menus would open as if it hadn't.
    if (QWindow* const window = window_.windowHandle(); window && isOnWayland())
        window->setPosition(screen->geometry().topLeft());
    connect(screen, &QScreen::availableGeometryChanged, this, &WindowPlace::fitIntoScreen,
            Qt::UniqueConnection);
}

bool WindowPlace::eventFilter(QObject* watched, QEvent* event) {
    if (event->type() == QEvent::Show)
        connect(window_.windowHandle(), &QWindow::screenChanged, this, &WindowPlace::fitIntoScreen,
                Qt::UniqueConnection);
    if (event->type() == QEvent::Close) keep();
    return QObject::eventFilter(watched, event);
}

void WindowPlace::keep() {
    settings_.set(place, window_.saveGeometry().toBase64().toStdString());
    settings_.set(screensThen, screensNow(window_));
    settings_.set(isMaximized, window_.isMaximized());
}

} // namespace tidewell
