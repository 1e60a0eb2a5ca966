#pragma once

#include <QAccessible>

class QWidget;

namespace platform {

/// What a screen reader takes the widget for, where Qt knows no better than a piece of a window. It must be
/// said before the widget has a name.
void setRole(QWidget& widget, QAccessible::Role role);

/// Shows a notification. It is read each time, though it may stand there already.
void announce(QWidget& notification);

/// Reads out what is shown by other means: a notification without a size.
class Voice final {
  public:
    explicit Voice(QWidget& place);

    /// Nothing but silence when the text is empty.
    void say(const QString& text);

  private:
    QWidget* notification_;
};

} // namespace platform
