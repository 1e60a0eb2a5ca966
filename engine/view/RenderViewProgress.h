#pragma once

#include "engine/view/ProgressMotion.h"
#include "engine/view/ViewPicture.h"

#include <QTimer>

#include <chrono>
#include <optional>

namespace cobaltine {

/// The progress bar that a host puts into its view for a while.
class RenderViewProgress {
  public:
    explicit RenderViewProgress(QWidget& view, ViewPicture& picture);

    const std::optional<ProgressReport>& report() const { return report_; }
    /// A new report starts the time anew. One that removes the bar, or is shown for no time, clears it.
    void show(const ProgressReport& report, std::chrono::duration<double> duration);
    void clear();
    /// Paints the bar as it is now: time has passed, or the view has another size.
    void update();

  private:
    QWidget& view_;
    ViewPicture& picture_;
    std::optional<ProgressReport> report_;
    ProgressMotion motion_;
    QTimer end_;
    QTimer step_;
};

} // namespace cobaltine
