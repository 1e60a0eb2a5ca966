#pragma once

#include "engine/glyphs/ComposedText.h"
#include "engine/view/TerminalView.h"

#include <QInputMethodEvent>
#include <QRect>
#include <QRegion>

namespace cobaltine {

/// Lets the user compose text at the caret, as it will stand there.
///
/// An input method sees every key first. What it refuses arrives as a key, and goes on like any other, also
/// while text is being composed.
class ViewInputMethod {
  public:
    explicit ViewInputMethod(TerminalView::Parts& parts) : parts_(parts) {}

    void event(const QInputMethodEvent& event);
    bool isComposing() const { return !composed_.isEmpty(); }
    /// Something else takes the place of what is being composed.
    void cancel();

    /// Places the composed text anew, for each frame; inside `withSnapshot`. Returns what has to be shown.
    QRegion paint(const TerminalSnapshot& snapshot);
    /// Follows each frame: the input method moves its choices.
    void framePainted();
    /// Where they belong, in the widget.
    QRect place() const { return place_; }

  private:
    void commit(const QString& text);
    void compose(ComposedText text);

    TerminalView::Parts& parts_;
    ComposedText composed_;
    QRect place_;
    QRect toldPlace_;
};

} // namespace cobaltine
