#pragma once

#include "platform/Time.h"

#include <functional>

namespace cobaltine {

/// All that a frame driver knows of the window that shows its view. On the main thread.
class FrameWindow {
  public:
    virtual ~FrameWindow() = default;

    /// Shown, exposed and not minimised.
    virtual bool isVisible() const = 0;
    /// How long the screen shows one frame.
    virtual platform::Duration refreshPeriod() const = 0;
    /// Replaces the function that is called when either changes; an empty one ends that.
    virtual void setChangeHandler(std::function<void()> handler) = 0;
};

} // namespace cobaltine
