#include "app/shell/ColorScheme.h"

#include <QDBusMessage>
#include <QDBusPendingCallWatcher>
#include <QDBusVariant>

namespace tidewell {

namespace {

constexpr char service[] = "org.freedesktop.portal.Desktop";
constexpr char object[] = "/org/freedesktop/portal/desktop";
constexpr char settings[] = "org.freedesktop.portal.Settings";
const QStringList name{"org.freedesktop.appearance", "color-scheme"};

/// The answer stands in a variant, which most portals put into another one.
std::optional<bool> darkness(QVariant answer) {
    while (answer.metaType() == QMetaType::fromType<QDBusVariant>())
        answer = answer.value<QDBusVariant>().variant();
    switch (answer.toUInt()) {
    case 1: return true;
    case 2: return false;
    default: return std::nullopt; // no preference
    }
}

} // namespace

ColorScheme::ColorScheme(QDBusConnection bus) : bus_(std::move(bus)) {
    askAgain_.setSingleShot(true);
    QObject::connect(&askAgain_, &QTimer::timeout, [this] { ask(); });
    bus_.connect(service, object, settings, "SettingChanged", name, QString(), &askAgain_, SLOT(start()));
    ask();
}

void ColorScheme::ask() {
    if (!bus_.isConnected()) // then Qt gives no answer at all
        return QTimer::singleShot(0, &askAgain_, [this] { answered.notify(); });
    auto question = QDBusMessage::createMethodCall(service, object, settings, "Read");
    question << name[0] << name[1];
    auto* const answer = new QDBusPendingCallWatcher(bus_.asyncCall(question), &askAgain_);
    QObject::connect(answer, &QDBusPendingCallWatcher::finished, &askAgain_, [this, answer] {
        answer->deleteLater();
        const QDBusMessage reply = answer->reply();
        const bool isAnswer = reply.type() == QDBusMessage::ReplyMessage && !reply.arguments().isEmpty();
        if (isAnswer) take(darkness(reply.arguments().first()));
        answered.notify();
    });
}

void ColorScheme::take(std::optional<bool> isDark) {
    if (isDark == isDark_) return;
    isDark_ = isDark;
    changed.notify();
}

} // namespace tidewell
