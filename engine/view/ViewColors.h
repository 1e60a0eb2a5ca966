#pragma once

#include "engine/frames/FrameAppearance.h"
#include "engine/view/TerminalView.h"
#include "platform/Color.h"

#include <optional>

namespace cobaltine {

/// The colours that a view's owner gives the terminal, and what its program makes of them.
///
/// A program replaces them until it takes that back, or until the owner chooses anew.
class ViewColors {
  public:
    explicit ViewColors(TerminalView::Parts& parts) : parts_(parts) {}

    platform::Color foreground() const;
    void setForeground(const platform::Color& color);
    /// As opaque as the owner wants it; programs can't change that.
    platform::Color background() const;
    void setBackground(const platform::Color& color);
    void setOpacity(double opacity);

    platform::Color caret() const;
    void setCaret(const platform::Color& color);
    const std::optional<platform::Color>& caretText() const { return caretText_; }
    void setCaretText(const std::optional<platform::Color>& color);

    /// Puts them into what a frame is drawn with.
    void fill(FrameAppearance& appearance) const;

  private:
    TerminalView::Parts& parts_;
    double opacity_ = 1;
    std::optional<platform::Color> caret_;     ///< none: the text's
    std::optional<platform::Color> caretText_; ///< none: that of the ground
};

} // namespace cobaltine
