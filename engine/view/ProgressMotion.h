#pragma once

#include "engine/reports/ProgressReport.h"
#include "platform/Time.h"

#include <algorithm>
#include <cmath>

namespace cobaltine {

/// Where a progress bar is painted, as a function of time: it glides to what was reported, or slides back and
/// forth while nobody knows how long it takes.
class ProgressMotion {
  public:
    static constexpr platform::Duration glide = std::chrono::milliseconds(200);
    static constexpr platform::Duration slide = std::chrono::milliseconds(1200);
    static constexpr double slidingWidth = 0.25;

    /// Parts of the view's width.
    struct Span {
        double start = 0;
        double end = 0;
    };

    /// A report that repeats itself disturbs nothing.
    void show(const ProgressReport& report, platform::Duration now) {
        const bool isPaused = report.state == ProgressReportState::pause;
        const bool slides = !report.progress && !isPaused;
        const double end = std::min(report.progress.value_or(100) / 100.0, 1.0);
        if (slides == slides_ && (slides || end == end_)) return;
        const Span current = span(now);
        from_ = current.end - current.start;
        end_ = end;
        slides_ = slides;
        start_ = now;
    }

    bool slides() const { return slides_; }
    bool isMoving(platform::Duration now) const { return slides_ || (from_ != end_ && now < start_ + glide); }
    Span span(platform::Duration now) const {
        if (!slides_)
            return {.start = 0, .end = from_ + (end_ - from_) * eased((now - start_) / seconds(glide))};
        const double way = std::fmod((now - start_) / seconds(slide), 2);
        const double start = eased(way < 1 ? way : 2 - way) * (1 - slidingWidth);
        return {.start = start, .end = start + slidingWidth};
    }

  private:
    static std::chrono::duration<double> seconds(platform::Duration duration) { return duration; }
    /// Slowly at both ends.
    static double eased(double part) {
        part = std::clamp(part, 0.0, 1.0);
        return part * part * (3 - 2 * part);
    }

    platform::Duration start_{};
    double from_ = 0;
    double end_ = 0;
    bool slides_ = false;
};

} // namespace cobaltine
