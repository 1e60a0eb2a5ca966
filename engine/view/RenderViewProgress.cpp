#include "engine/view/RenderViewProgress.h"

#include "engine/view/PaletteColor.h"
#include "engine/view/ProgressBar.h"

#include <algorithm>

namespace cobaltine {

namespace {

constexpr int stepMilliseconds = 16;
constexpr std::chrono::duration<double> longest = std::chrono::hours(24 * 20); // a timer counts no further

platform::Duration timeNow() {
    return platform::Clock::now().time_since_epoch();
}

} // namespace

RenderViewProgress::RenderViewProgress(QWidget& view, ViewPicture& picture) : view_(view), picture_(picture) {
    end_.setSingleShot(true);
    step_.setSingleShot(true);
    QObject::connect(&end_, &QTimer::timeout, [this] { clear(); });
    QObject::connect(&step_, &QTimer::timeout, [this] { update(); });
}

void RenderViewProgress::show(const ProgressReport& report, std::chrono::duration<double> duration) {
    if (report.state == ProgressReportState::remove || !(duration.count() > 0)) return clear();
    report_ = report;
    motion_.show(report, timeNow());
    end_.start(std::chrono::ceil<std::chrono::milliseconds>(std::min(duration, longest)));
    update();
}

void RenderViewProgress::clear() {
    end_.stop();
    report_.reset();
    motion_ = {};
    update();
}

void RenderViewProgress::update() {
    std::optional<TerminalPicture::LayerContent> content;
    const platform::Duration now = timeNow();
    if (report_)
        content = ProgressBar{.motion = motion_,
                              .now = now,
                              .color = ProgressBar::colorOf(report_->state,
                                                            paletteColor(view_, QPalette::Highlight)),
                              .width = static_cast<double>(view_.width()),
                              .viewHeight = static_cast<double>(view_.height()),
                              .scale = view_.devicePixelRatioF()}
                      .layer();
    picture_.show(picture_.picture.setLayer(TerminalPicture::Layer::progressBar, std::move(content)),
                  ViewPicture::When::soon);
    if (report_ && view_.isVisible() && motion_.isMoving(now))
        step_.start(stepMilliseconds);
    else
        step_.stop();
}

} // namespace cobaltine
