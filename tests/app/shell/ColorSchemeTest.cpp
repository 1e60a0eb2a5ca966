/*
 * Checks how the program learns the desktop's colour scheme over D-Bus. Portal stands in for the
 * desktop on a private bus: it answers the first question with dark and later signals changes,
 * which the test follows through isDark and two subscriptions. The second test has no bus at all
 * and still expects an answer.
 */
#include "app/shell/ColorScheme.h"

#include "tests/app/shell/Bus.h"
#include "tests/app/vault/TestMachine.h"

#include <QDBusMessage>
#include <QDBusVariant>
#include <QDBusVirtualObject>

using namespace tidewell;

namespace {

/// The desktop's answers.
class Portal final : public QDBusVirtualObject {
  public:
    explicit Portal(QDBusConnection bus) : bus_(std::move(bus)) {
        EXPECT_TRUE(bus_.registerVirtualObject("/org/freedesktop/portal/desktop", this));
        EXPECT_TRUE(bus_.registerService("org.freedesktop.portal.Desktop"));
    }

    void choose(unsigned scheme) {
        // Stored before the signal goes out, so that a question asked in response gets the new
        // value.
        scheme_ = scheme;
        auto signal = QDBusMessage::createSignal("/org/freedesktop/portal/desktop",
                                                 "org.freedesktop.portal.Settings", "SettingChanged");
        signal << "org.freedesktop.appearance" << "color-scheme"
               << QVariant::fromValue(QDBusVariant(QVariant(scheme)));
        bus_.send(signal);
    }

  private:
    QString introspect(const QString&) const override { return {}; }
    bool handleMessage(const QDBusMessage& message, const QDBusConnection& connection) override {
        if (message.arguments() != QVariantList{"org.freedesktop.appearance", "color-scheme"}) return false;
        const QDBusVariant inner{QVariant(scheme_)};
        // The portal's old Read call wraps its value in two variants, and the reply keeps that
        // form.
        const QDBusVariant outer{QVariant::fromValue(inner)};
        return connection.send(message.createReply(QVariant::fromValue(outer)));
    }

    QDBusConnection bus_;
    unsigned scheme_ = 1;
};

} // namespace

TEST(ColorScheme, followsTheDesktop) {
    if (!Bus::isPossible()) GTEST_SKIP() << "no dbus-daemon here";
    const Bus bus;
    Portal portal(bus.connection("portal"));
    ColorScheme scheme(bus.connection("program"));
    int answers = 0;
    const auto answer = scheme.answered.subscribe([&] { ++answers; });
    // The portal lives in this same thread and can reply only once the event loop runs, so nothing
    // may be known yet.
    EXPECT_EQ(scheme.isDark(), std::nullopt) << "it has waited";
    waitUntil([&] { return answers == 1; });
    EXPECT_EQ(scheme.isDark(), true);
    int changes = 0;
    const auto change = scheme.changed.subscribe([&] { ++changes; });
    portal.choose(2);
    waitUntil([&] { return scheme.isDark() == false; });
    portal.choose(0);
    // This asks whether the optional is empty: 0 means no preference. A known light scheme, which
    // holds false, would not pass.
    waitUntil([&] { return !scheme.isDark(); });
    // Dark to light and light to unknown make two; the first answer came before the subscription.
    EXPECT_EQ(changes, 2);
}

TEST(ColorScheme, knowsNothingWithoutADesktop) {
    // No connection of this name was opened, so it is a disconnected one. The answer still has to
    // come after the subscription below, not during construction.
    ColorScheme scheme(QDBusConnection("nowhere"));
    bool isAnswered = false;
    const auto answer = scheme.answered.subscribe([&] { isAnswered = true; });
    waitUntil([&] { return isAnswered; });
    EXPECT_TRUE(isAnswered);
    EXPECT_EQ(scheme.isDark(), std::nullopt);
}
