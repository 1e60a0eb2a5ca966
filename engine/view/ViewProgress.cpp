#include "engine/view/ViewProgress.h"

#include "engine/view/PaletteColor.h"
#include "engine/view/ProgressBar.h"
#include "engine/view/TerminalViewParts.h"

#include <algorithm>

namespace cobaltine {

namespace {

constexpr platform::Duration step = std::chrono::milliseconds(16);
constexpr std::chrono::duration<double> longestWait = std::chrono::hours(1);

} // namespace

ViewProgress::ViewProgress(TerminalView::Parts& parts) : parts_(parts), timer_(&parts.view) {
    timer_.setSingleShot(true);
    QObject::connect(&timer_, &QTimer::timeout, [this] { timePassed(); });
}

void ViewProgress::setTimeout(const Timeout& timeout) {
    timeout_ = timeout;
    reportedAt_ = parts_.desktop.uptime();
    timePassed();
}

void ViewProgress::setTint(const std::optional<platform::Color>& tint) {
    tint_ = tint;
    timePassed();
}

void ViewProgress::report(const ProgressReport& report) {
    if (!isAccepted || !parts_.isActive()) return;
    if (report.state == ProgressReportState::remove) return end();
    current_ = report;
    reportedAt_ = parts_.desktop.uptime();
    motion_.show(report, reportedAt_);
    timePassed();
    if (parts_.owner) parts_.owner->progressReport(parts_.view, report);
}

void ViewProgress::end() {
    if (!std::exchange(current_, std::nullopt)) return;
    motion_ = {};
    timePassed();
    if (parts_.owner) parts_.owner->progressReport(parts_.view, {});
}

void ViewProgress::timePassed() {
    const platform::Duration now = parts_.desktop.uptime();
    const std::chrono::duration<double> waited = now - reportedAt_;
    if (current_ && timeout_ && !(waited < *timeout_)) return end();
    paint(now);
    if (current_ && parts_.frames.isSeen() && motion_.isMoving(now)) {
        timer_.start(std::chrono::duration_cast<std::chrono::milliseconds>(step));
    } else if (current_ && timeout_) {
        timer_.start(std::chrono::ceil<std::chrono::milliseconds>(std::min(*timeout_ - waited, longestWait)));
    } else {
        timer_.stop();
    }
}

/// Along the upper edge, as far as the text goes.
void ViewProgress::paint(platform::Duration now) {
    ViewPicture& picture = parts_.frames.picture;
    const auto setLayer = [&](std::optional<TerminalPicture::LayerContent> content) {
        picture.show(picture.picture.setLayer(TerminalPicture::Layer::progressBar, std::move(content)),
                     ViewPicture::When::soon);
    };
    if (!current_) return setLayer(std::nullopt);
    const platform::Color tint = tint_.value_or(paletteColor(parts_.view, QPalette::Highlight));
    const int width = std::max(parts_.view.width() - parts_.scroller.reservedWidth(), 0);
    const ProgressBar bar{.motion = motion_,
                          .now = now,
                          .color = ProgressBar::colorOf(current_->state, tint),
                          .width = static_cast<double>(width),
                          .viewHeight = static_cast<double>(parts_.view.height()),
                          .scale = parts_.size.geometry().scale};
    setLayer(bar.layer());
}

} // namespace cobaltine
