#pragma once

#include "engine/frames/TerminalSnapshot.h"
#include "engine/view/CaretBlink.h"
#include "engine/view/ViewPicture.h"

#include <QTimer>

namespace cobaltine {

/// The caret of a view: a layer of its picture, whose opacity a timer changes while it blinks.
class ViewCaret {
  public:
    explicit ViewCaret(ViewPicture& picture);

    bool tracksFocus = true; ///< without the keyboard it is an outline that doesn't blink
    bool resetsOnInput = true;

    /// Paints it where the snapshot has its cursor; inside `withSnapshot`. Returns what has to be shown.
    platform::PixelRect paint(const TerminalSnapshot& snapshot);
    void setFocus(bool hasFocus);
    void inputCame();
    /// The view isn't seen: nothing moves.
    void rest() { timer_.stop(); }
    /// Somebody else draws it, until it is painted again.
    void leave() {
        isShown_ = false;
        rest();
    }

  private:
    bool isAwake() const { return hasFocus_ || !tracksFocus; }
    void setTimer();
    void fade();

    ViewPicture& picture_;
    QTimer timer_;
    CaretBlink blink_;
    CursorStyle style_ = CursorStyle::blinkBlock;
    bool hasFocus_ = false;
    bool isShown_ = false;
    double opacity_ = 1; ///< as painted last
};

} // namespace cobaltine
