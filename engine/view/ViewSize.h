#pragma once

#include "engine/view/TerminalView.h"
#include "engine/view/ViewGeometry.h"
#include "platform/Time.h"

#include <QSize>

namespace cobaltine {

/// Makes a terminal as large as its view.
class ViewSize {
  public:
    explicit ViewSize(TerminalView::Parts& parts) : parts_(parts) {}

    const ViewGeometry& geometry() const { return geometry_; }
    double lineSpacing() const { return lineSpacing_; }
    void setLineSpacing(double spacing);

    void resized(QSize size);
    /// No event tells of a new scale, so it is compared wherever it may have changed.
    void checkScale();
    /// Measures the cells again: the font has changed, or the scale. The terminal of a hidden view waits
    /// until that is seen, for long ones take their time.
    void update();
    /// For the pixels of a terminal that isn't shown yet.
    void measure();

    /// True when the terminal has another grid now.
    bool process(QSize size);

  private:
    void queue(QSize size);
    platform::Size effective(QSize size) const;

    TerminalView::Parts& parts_;
    ViewGeometry geometry_;
    double lineSpacing_ = 1;
    platform::Instant lastResize_{};
};

} // namespace cobaltine
