#pragma once

#include "platform/Notifier.h"

#include <QDBusConnection>
#include <QTimer>
#include <optional>

namespace tidewell {

/// Whether the desktop wants dark windows. Nobody waits for its answer, which may come later or never.
class ColorScheme {
  public:
    explicit ColorScheme(QDBusConnection bus = QDBusConnection::sessionBus());

    /// None while the desktop has said nothing.
    std::optional<bool> isDark() const { return isDark_; }
    platform::Notifier<> changed;
    /// After each answer, be it an error. Where there is no desktop to ask, that is the first one.
    platform::Notifier<> answered;

  private:
    void ask();
    void take(std::optional<bool> isDark);

    QDBusConnection bus_;
    QTimer askAgain_;
    std::optional<bool> isDark_;
};

} // namespace tidewell
