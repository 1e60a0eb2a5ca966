#pragma once

#include "platform/Settings.h"

#include <QWidget>

namespace tidewell {

/// Where the main window stands and how large it is. It comes back as it was left, if a screen still has room
/// for it, and always fits onto its screen.
class WindowPlace final : public QObject {
  public:
    /// Places a window that isn't shown yet.
    WindowPlace(QWidget& window, platform::Settings& settings);
    /// The end of the program closes no window.
    ~WindowPlace() override;

  private:
    bool eventFilter(QObject* watched, QEvent* event) override;
    void bringOntoScreen();
    void fitIntoScreen();
    void keep();

    QWidget& window_;
    platform::Settings& settings_;
};

} // namespace tidewell
