#pragma once

#include <QObject>
#include <functional>
#include <memory>

class QSocketNotifier;

namespace tidewell {

/// Brings the program back to `main`, with status 0 and without questions, when a signal or the desktop ends
/// it. One at a time, made after the application.
///
/// When the display vanishes, Qt leaves at once and destroys nothing in `main`. Then, and only then, this
/// puts away what must neither outlive the program nor be lost with it.
class OrderlyQuit final : public QObject {
  public:
    explicit OrderlyQuit(std::function<void()> putAway);
    ~OrderlyQuit() override;

  private:
    bool eventFilter(QObject* watched, QEvent* event) override;

    std::unique_ptr<QSocketNotifier> signal_;
};

} // namespace tidewell
