/*
 * Plays the screen reader for the real program and checks what it tells over the accessibility
 * bus. Registry answers the questions the program asks at its start, Listener turns its later
 * events into lines such as "push button: web-01", and the test types keys and waits for those
 * lines. The bus and the listener have to stand before the program starts, as it looks for them
 * then. Each awaited line empties the list, so a message that comes twice has to be told twice.
 */
#include "app/vault/InterfaceTest.h"
#include "platform/testing/TestHands.h"
#include "tests/app/shell/Bus.h"
#include "tests/app/shell/SignalReceiver.h"
#include "tests/app/vault/TestMachine.h"

#include <QDBusArgument>
#include <QDBusMessage>
#include <QDBusMetaType>
#include <QDBusVirtualObject>
#include <QTcpServer>
#include <cstdlib>
#include <gmock/gmock.h>

using namespace tidewell;
using platform::HelperProgram;
using platform::TestDisplay;

/// What a screen reader asks to hear.
struct Interest {
    QString listener;
    QString event;
};
// Lets a QVariant hold the type, which the reply to GetRegisteredEvents needs.
Q_DECLARE_METATYPE(Interest)

QDBusArgument& operator<<(QDBusArgument& to, const Interest& interest) {
    // On the bus this is a structure of two strings; reading has to take the fields in the same
    // order.
    to.beginStructure();
    to << interest.listener << interest.event;
    to.endStructure();
    return to;
}

const QDBusArgument& operator>>(const QDBusArgument& from, Interest& interest) {
    from.beginStructure();
    from >> interest.listener >> interest.event;
    from.endStructure();
    return from;
}

namespace {

constexpr const char* accessible = "org.a11y.atspi.Accessible";

/// Stands where a screen reader asks what it wants to hear.
class Registry final : public QDBusVirtualObject {
  public:
    Registry(const QDBusConnection& bus, const std::string& address)
        : bus_(bus), address_(QString::fromStdString(address)) {
        // Both the structure and its list have to be known to Qt D-Bus before a reply can carry
        // them.
        qDBusRegisterMetaType<Interest>();
        qDBusRegisterMetaType<QList<Interest>>();
        // SubPath brings the calls to every path below /org/a11y here as well, so one object can
        // play both services.
        EXPECT_TRUE(bus_.registerVirtualObject("/org/a11y", this, QDBusConnection::SubPath));
        EXPECT_TRUE(bus_.registerService("org.a11y.atspi.Registry"));
        EXPECT_TRUE(bus_.registerService("org.a11y.Bus"));
    }

    bool hasProgram = false;

  private:
    QString introspect(const QString&) const override { return {}; }
    bool handleMessage(const QDBusMessage& message, const QDBusConnection& connection) override {
        const QString call = message.member();
        hasProgram |= call == "Embed"; // the last that it asks before it tells something
        QVariant answer;
        // The accessibility bus is this same bus, so the program's events arrive where the
        // listener is connected.
        if (call == "GetAddress") answer = address_;
        // One entry for the whole "object:" class covers both StateChanged and TextChanged.
        if (call == "GetRegisteredEvents") answer = QVariant::fromValue(QList<Interest>{{{}, "object:"}});
        if (call == "NotifyListenersSync") answer = false; // the key is the program's
        // A call without an answer here, Embed among them, returns false, and Qt then replies with
        // an error.
        return answer.isValid() && connection.send(message.createReply(answer));
    }

    QDBusConnection bus_;
    const QString address_;
};

/// Notes what is shown, what gets the keyboard, and what is typed.
class Listener final : public SignalReceiver {
  public:
    // bus_ is declared before registry_, so it is ready when the registry gets its copy.
    explicit Listener(const Bus& bus) : bus_(bus.connection("listener")), registry_(bus_, bus.address()) {
        for (const char* event : {"StateChanged", "TextChanged"})
            EXPECT_TRUE(
                bus_.connect({}, {}, "org.a11y.atspi.Event.Object", event, this, SLOT(hear(QDBusMessage))));
    }

    /// Does something until it is told once more.
    void expect(const std::string& what, const std::function<void()>& meanwhile = [] {}) {
        waitUntil([&] {
            // Looks before it acts, so nothing more is done once the line has been told.
            const bool isTold = std::ranges::find(told_, what) != told_.end();
            if (!isTold) meanwhile();
            return isTold;
        });
        EXPECT_THAT(told_, testing::Contains(what));
        // Forgets everything told so far, so that the next call cannot be satisfied by an old
        // line.
        told_.clear();
    }
    /// A program is there to tell something.
    bool hasCompany() const { return registry_.hasProgram; }
    /// All that was told of what is typed.
    QString letters;

  private:
    void hear(const QDBusMessage& event) override {
        const QVariantList& details = event.arguments();
        if (event.member() == "TextChanged") {
            // The fourth argument is the text concerned, wrapped in a variant. Inserted and
            // deleted text both end up in letters.
            letters += details.value(3).value<QDBusVariant>().variant().toString();
            return;
        }
        const QString state = details.value(0).toString();
        // The arguments are the state's name and 1 for on or 0 for off. An object that is hidden
        // or loses the keyboard is passed over.
        if (details.value(1).toInt() != 1 || (state != "showing" && state != "focused")) return;
        const QString role = ask(event, accessible, "GetRoleName", {}).toString();
        // The event itself carries neither role nor name, so its sender is asked for both.
        // Properties.Get wraps its value in a variant, which GetRoleName does not.
        const QVariant name = ask(event, "org.freedesktop.DBus.Properties", "Get", {accessible, "Name"});
        told_.push_back((role + ": " + name.value<QDBusVariant>().variant().toString()).toStdString());
    }
    QVariant ask(const QDBusMessage& about, const char* interface, const char* what,
                 const QVariantList& arguments) const {
        auto question = QDBusMessage::createMethodCall(about.service(), about.path(), interface, what);
        question.setArguments(arguments);
        // The call blocks without running an event loop, so no other event is handled between the
        // two questions.
        return bus_.call(question).arguments().value(0);
    }

    QDBusConnection bus_;
    const Registry registry_;
    std::vector<std::string> told_;
};

/// A vault with one server, which takes connections and says nothing.
void makeVault(const std::filesystem::path& folder, int port) {
    setenv("TIDEWELL_UI_TEST_DIR", folder.c_str(), 1);
    setenv("TIDEWELL_UI_TEST_PASSWORD", "silver", 1);
    const auto test = InterfaceTest::ifAsked();
    unsetenv("TIDEWELL_UI_TEST_DIR");
    TestMachine machine;
    platform::Settings settings(test->surroundings().settingsFile);
    VaultStore store(test->surroundings(), settings, machine.helpers());
    ASSERT_TRUE(QCoro::waitFor(test->prepare(store)));
    unsetenv("TIDEWELL_UI_TEST_PASSWORD");
    store.saveHost({.label = "web-01", .hostname = "127.0.0.1", .port = port},
                   VaultStore::Announcement::none);
}

} // namespace

TEST(ByEar, tellsWhatIsRefusedAndHeldBackEachTimeAndNothingOfAPassword) {
    if (const auto missing = TestDisplay::missingPiece()) GTEST_SKIP() << *missing;
    if (!Bus::isPossible()) GTEST_SKIP() << "no dbus-daemon here";
    const TestDisplay display;
    const Bus bus;
    Listener listener(bus);
    QTcpServer server;
    // Without a port given, the system picks a free one, which then goes into the vault.
    ASSERT_TRUE(server.listen(QHostAddress::LocalHost));
    makeVault(display.home() / "vault", server.serverPort());
    std::vector<std::string> environment = display.environment();
    environment.push_back("DBUS_SESSION_BUS_ADDRESS=" + bus.address());
    // Makes Qt offer its accessibility tree without asking whether a screen reader is running.
    environment.push_back("QT_LINUX_ACCESSIBILITY_ALWAYS_ON=1");
    environment.push_back("TIDEWELL_UI_TEST_DIR=" + (display.home() / "vault").string());
    const HelperProgram program({.path = QCoreApplication::applicationDirPath().toStdString() + "/tidewell",
                                 .arguments = {},
                                 .environment = std::move(environment)});

    waitUntil([&] { return listener.hasCompany(); });
    platform::TestHands hands(display);
    listener.expect("text: Мастер-пароль", [&] { // its window may be on its way
        // Taking the focus away and giving it back makes the field tell of itself again, in case
        // the first time was missed.
        hands.takeFocusAway();
        hands.giveFocus(hands.window());
    });
    display.type("tide");
    // The second Return refuses the same text again, and that has to be told again too.
    for (int i = 0; i < 2; ++i) {
        display.press("Return");
        listener.expect("notification: Неверный мастер-пароль");
    }
    display.type("silver");
    display.press("Return");
    listener.expect("push button: web-01");
    // Letters has gathered text since the start. Only bullets may be in it: "••••" becomes empty,
    // while a single readable letter of either password would remain.
    EXPECT_EQ(listener.letters.remove(QChar(u'•')), "");

    // Nobody can have heard of the card yet, and it takes no Return until then.
    listener.expect("panel: web-01, подключается", [&] { display.press("Return"); });
    display.type("reboot");
    listener.expect("notification: Сервер перезагрузится или выключится");
    for (int i = 0; i < 2; ++i) { // the warning stands there already
        display.press("Return");
        listener.expect("notification: Сервер перезагрузится или выключится");
        // A second Return straight after the first would confirm the held command; the space
        // between them makes it a new line to hold back.
        display.type(" ");
    }

    display.press("ctrl+shift+f");
    listener.expect("text: Найти");
    // First "x" and then "xx" is searched for, and each failure has to be told.
    for (int i = 0; i < 2; ++i) {
        display.type("x");
        listener.expect("notification: Ничего не найдено");
    }
}
