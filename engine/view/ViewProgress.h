#pragma once

#include "engine/view/ProgressMotion.h"
#include "engine/view/TerminalView.h"

#include <QTimer>
#include <chrono>
#include <optional>

namespace cobaltine {

/// Shows how far a program is with a long task, until it is done or says nothing more.
class ViewProgress {
  public:
    using Timeout = std::optional<std::chrono::duration<double>>;
    static constexpr std::chrono::duration<double> defaultTimeout{15};

    explicit ViewProgress(TerminalView::Parts& parts);

    bool isAccepted = true;
    const std::optional<ProgressReport>& current() const { return current_; }
    const Timeout& timeout() const { return timeout_; }
    void setTimeout(const Timeout& timeout);
    const std::optional<platform::Color>& tint() const { return tint_; }
    void setTint(const std::optional<platform::Color>& tint);

    /// What the program says.
    void report(const ProgressReport& report);
    /// Takes the bar away and tells the owner, if there is one.
    void end();

    /// Moves the bar as far as the time says, and ends a report that has waited too long.
    void timePassed();

  private:
    void paint(platform::Duration now);

    TerminalView::Parts& parts_;
    std::optional<ProgressReport> current_;
    ProgressMotion motion_;
    platform::Duration reportedAt_{};
    Timeout timeout_ = defaultTimeout;
    std::optional<platform::Color> tint_; ///< none: the desktop's accent
    QTimer timer_;
};

} // namespace cobaltine
