#pragma once

#include "engine/frames/FrameDriver.h"
#include "engine/frames/FrameViewState.h"
#include "engine/model/Locked.h"
#include "engine/view/TerminalView.h"
#include "engine/view/ViewCaret.h"
#include "engine/view/ViewPicture.h"
#include "engine/view/ViewWindow.h"

#include <atomic>

namespace cobaltine {

/// Brings a terminal's changes into its window.
class ViewFrames {
  public:
    explicit ViewFrames(TerminalView::Parts& parts);

    /// What frames are drawn with. After a change: `request`. Sizes and focus are filled in for each frame.
    FrameViewState look;
    ViewPicture picture;
    ViewCaret caret;

    void request();
    void requestScroller();
    /// Paints the rows as they are at the view's new size, before the terminal has followed.
    void newSize();
    void paintEvent(const QPaintEvent& event);
    /// A view that isn't seen keeps no pixels.
    void hidden();
    void shutDown();
    FrameViewState capture() const;
    /// The GPU has a new picture.
    void showDrawn();
    /// What a frame brings that another thread drew.
    void applyDrawn(MainFrameEffects effects);

    bool caretRowReadsRightToLeft();
    /// Called after each painting, of all views.
    static LockedVoidCallback& presented();
    FrameDriver& driver() { return driver_; }
    /// Not while its window is minimized, for example.
    bool isSeen() const { return window_->isVisible(); }

    /// Set by the terminal, on any thread.
    const std::shared_ptr<std::atomic<bool>> scrolled = std::make_shared<std::atomic<bool>>(false);

  private:
    void tick();
    std::optional<PreparedFrame> prepare();
    QRegion paint(const std::optional<platform::Rect>& region);
    /// False when one of them has closed the view, which may be gone then.
    bool apply(const MainFrameEffects& effects);
    void applyLater(MainFrameEffects effects);

    TerminalView::Parts& parts_;
    FrameDriver driver_;
    const std::shared_ptr<ViewWindow> window_;
};

} // namespace cobaltine
