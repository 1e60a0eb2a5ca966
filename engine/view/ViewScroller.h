#pragma once

#include "engine/frames/PreparedFrame.h"
#include "engine/view/ScrollKnob.h"
#include "engine/view/TerminalView.h"

#include <QMouseEvent>
#include <QScrollBar>
#include <QTimer>
#include <memory>

namespace cobaltine {

/// Shows how far a view has scrolled back, and lets the user take hold of it.
///
/// As a widget it is the strip over the text that takes the mouse while the knob is shown; the knob itself is
/// a layer of the view's picture.
class ViewScroller final : public QWidget {
  public:
    explicit ViewScroller(TerminalView::Parts& parts);

    ScrollerStyle style() const { return bar_ ? ScrollerStyle::legacy : ScrollerStyle::overlay; }
    void setStyle(ScrollerStyle style);
    /// What the text leaves at the right, in points.
    int reservedWidth() const;

    void apply(const ScrollerState& state);
    /// The user sees other lines than before.
    void viewMoved();
    void viewResized();
    /// Takes the knob away: the view isn't seen.
    void rest();

    /// Lets the knob fade as far as the time says.
    void timePassed();

  private:
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;

    void updateBar() const;
    void showKnob();

    TerminalView::Parts& parts_;
    std::unique_ptr<QScrollBar> bar_; ///< of the legacy look
    ScrollTrack track_;
    KnobVisibility visibility_;
    QTimer timer_;
    double grip_ = 0; ///< where the knob is held, from its upper end
};

} // namespace cobaltine
