#pragma once

#include <QObject>

namespace platform {

/// Tells a key that is still held from one that is pressed anew, while it lives. On X11 Qt takes each repeat
/// for another press.
class KeyRepeat final : public QObject {
  public:
    KeyRepeat();

    /// Whether the last press was a repeat, and its key is still held.
    static bool isOn();

  private:
    bool eventFilter(QObject* receiver, QEvent* event) override;
};

} // namespace platform
