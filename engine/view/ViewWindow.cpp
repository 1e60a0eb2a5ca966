#include "engine/view/ViewWindow.h"

#include <QEvent>
#include <QScreen>

namespace cobaltine {

ViewWindow::ViewWindow(QWidget& view) : view_(view) {
    view.installEventFilter(this);
}

bool ViewWindow::isVisible() const {
    return view_.isVisible() && window_ && window_->isExposed() && !view_.window()->isMinimized();
}

platform::Duration ViewWindow::refreshPeriod() const {
    const double rate = view_.screen()->refreshRate();
    if (!(rate > 0)) return {};
    return std::chrono::duration_cast<platform::Duration>(std::chrono::duration<double>(1 / rate));
}

bool ViewWindow::eventFilter(QObject*, QEvent* event) {
    switch (event->type()) {
    case QEvent::Show:
    case QEvent::ParentChange: follow(); [[fallthrough]];
    case QEvent::Hide:
    case QEvent::Expose:
    case QEvent::WindowStateChange:
        if (const auto changed = changed_) changed();
        break;
    default: break;
    }
    return false;
}

/// The view may have come into another window.
void ViewWindow::follow() {
    if (topLevel_ != view_.window()) {
        if (topLevel_ && topLevel_ != &view_) topLevel_->removeEventFilter(this);
        topLevel_ = view_.window();
        topLevel_->installEventFilter(this);
    }
    QWindow* window = topLevel_->windowHandle();
    if (window_ == window) return;
    if (window_) window_->removeEventFilter(this);
    window_ = window;
    if (window_) window_->installEventFilter(this);
}

} // namespace cobaltine
