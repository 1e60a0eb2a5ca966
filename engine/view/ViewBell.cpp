#include "engine/view/ViewBell.h"

#include "engine/view/TerminalViewParts.h"

namespace cobaltine {

ViewBell::ViewBell(TerminalView::Parts& parts) : parts_(parts), timer_(&parts.view) {
    timer_.setInterval(16);
    QObject::connect(&timer_, &QTimer::timeout, [this] { timePassed(); });
}

void ViewBell::ring() {
    const std::chrono::nanoseconds now = parts_.desktop.uptime();
    if (!policy.shouldDeliver(static_cast<std::uint64_t>(now.count()))) return;
    const BellStyle style = policy.style();
    if (parts_.owner) parts_.owner->bell(parts_.view, style);
    if (flashes(style)) flash();
}

void ViewBell::flash() {
    if (!parts_.frames.isSeen() || !flashes_.begin(parts_.desktop.uptime())) return;
    timer_.start();
    timePassed();
}

void ViewBell::timePassed() {
    const platform::Duration now = parts_.desktop.uptime();
    std::optional<TerminalPicture::LayerContent> light;
    if (parts_.frames.isSeen() && !flashes_.areOver(now)) {
        light = {.place = {.width = static_cast<double>(parts_.view.width()),
                           .height = static_cast<double>(parts_.view.height())},
                 .fill = parts_.colors.foreground(),
                 .opacity = flashes_.opacity(now)};
    } else {
        timer_.stop();
    }
    ViewPicture& picture = parts_.frames.picture;
    picture.show(picture.picture.setLayer(TerminalPicture::Layer::bell, std::move(light)),
                 ViewPicture::When::soon);
}

} // namespace cobaltine
