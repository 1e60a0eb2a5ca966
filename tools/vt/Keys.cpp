#include "tools/vt/Keys.h"

#include "engine/process/HostInputModes.h"
#include "engine/process/TerminalKeyboardRouter.h"
#include "engine/terminal/Terminal.h"
#include "platform/Text.h"
#include "tools/vt/Screen.h"

#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>
#include <charconv>
#include <iostream>

namespace vt {

namespace {

using namespace cobaltine;
using platform::KeyEvent;
using platform::KeyModifier;
using platform::KeyModifiers;

/// A terminal with its keyboard and the settings of a new view, but without a window.
class Keyboard : TerminalKeyboardHost {
  public:
    void setFlags(KittyKeyboardFlags flags) { terminal_->normalKeyboard.flags = flags; }
    void feed(std::string_view text) {
        terminal_->terminalLock.withLock([&] { terminal_->feed(text); });
    }

    /// What the program gets for the event.
    std::string handle(const KeyEvent& event) {
        sent_.clear();
        switch (event.type) {
        case KeyEvent::Type::down: router_.keyDown(event); break;
        case KeyEvent::Type::up: router_.keyUp(event); break;
        case KeyEvent::Type::flagsChanged: router_.flagsChanged(event); break;
        }
        return sent_;
    }

  private:
    TerminalKeyboardModes keyboardModes() const override {
        return terminal_->terminalLock.withLock(
            [&] { return cobaltine::keyboardModes(hostInputModes(*terminal_)); });
    }
    bool optionAsMetaKey() const override { return optionAsMetaKey_; }
    void setOptionAsMetaKey(bool on) override { optionAsMetaKey_ = on; }
    bool backspaceSendsControlH() const override { return false; }
    bool swapsHorizontalArrowKeys() const override { return false; }

    void keyboardRouterKeyDown(const KeyEvent&) override {}
    void keyboardRouterSend(const TerminalKeyEvent&, std::string_view bytes) override { sent_ += bytes; }
    void keyboardRouterSend(std::string_view bytes) override { sent_ += bytes; }
    void keyboardRouterSendText(std::string_view text) override { sent_ += text; }
    void keyboardRouterScrollPage(PageDirection) override {}

    bool hasKeyboardFocus() const override { return true; }
    bool performMenuKeyEquivalent(const KeyEvent&) override { return false; }
    void interpretKeyEvents(const KeyEvent& event) override { router_.interpretKeyEvent(event); }

    std::shared_ptr<Terminal> terminal_ = std::make_shared<Terminal>(nullptr);
    TerminalKeyboardRouter router_{*this};
    bool optionAsMetaKey_ = true;
    std::string sent_;
};

struct TypeName {
    std::string_view name;
    KeyEvent::Type type;
};

constexpr TypeName typeNames[] = {
    {"down", KeyEvent::Type::down},
    {"up", KeyEvent::Type::up},
    {"flags", KeyEvent::Type::flagsChanged},
};

struct ModifierName {
    std::string_view name;
    KeyModifiers modifiers;
};

constexpr ModifierName modifierNames[] = {
    {"shift", KeyModifier::shift},
    {"control", KeyModifier::control},
    {"option", KeyModifier::option},
    {"command", KeyModifier::command},
    {"capsLock", KeyModifier::capsLock},
    {"numericPad", KeyModifier::numericPad},
    {"function", KeyModifier::function},
    {"leftShift", {KeyModifier::shift, KeyModifier::leftShift}},
    {"rightShift", {KeyModifier::shift, KeyModifier::rightShift}},
    {"leftControl", {KeyModifier::control, KeyModifier::leftControl}},
    {"rightControl", {KeyModifier::control, KeyModifier::rightControl}},
    {"leftOption", {KeyModifier::option, KeyModifier::leftOption}},
    {"rightOption", {KeyModifier::option, KeyModifier::rightOption}},
    {"leftCommand", {KeyModifier::command, KeyModifier::leftCommand}},
    {"rightCommand", {KeyModifier::command, KeyModifier::rightCommand}},
};

template <typename Name, std::size_t count>
const Name& find(const Name (&names)[count], const QJsonValue& wanted) {
    const std::string name = wanted.toString().toStdString();
    for (const Name& each : names) {
        if (each.name == name) return each;
    }
    throw BadArguments("no type or modifier of keys is called '" + name + "'");
}

KeyEvent keyEvent(const std::string& json) {
    const auto document = QJsonDocument::fromJson(QByteArray::fromStdString(json));
    if (!document.isObject()) throw BadArguments("no JSON object: " + json);
    const QJsonObject object = document.object();
    const auto text = [&](const char* name) { return object[QLatin1String(name)].toString().toStdString(); };

    KeyEvent event{.type = find(typeNames, object[QLatin1String("type")].toString("down")).type,
                   .code = static_cast<platform::KeyCode>(object[QLatin1String("code")].toInt()),
                   .characters = text("characters"),
                   .charactersIgnoringModifiers = text("ignoringModifiers"),
                   .plainCharacters = text("plain"),
                   .shiftedCharacters = text("shifted"),
                   .modifiers = {},
                   .isRepeat = object[QLatin1String("repeat")].toBool()};
    for (const QJsonValue& name : object[QLatin1String("modifiers")].toArray())
        event.modifiers.insert(find(modifierNames, name).modifiers);
    return event;
}

/// A JSON string with one character for each byte.
std::string jsonString(const std::string& bytes) {
    const QJsonArray array{QString::fromLatin1(bytes.data(), static_cast<qsizetype>(bytes.size()))};
    const std::string json = QJsonDocument(array).toJson(QJsonDocument::Compact).toStdString();
    return json.substr(1, json.size() - 2);
}

KittyKeyboardFlags flags(const std::string& text) {
    std::uint8_t number = 0;
    const char* end = text.data() + text.size();
    if (std::from_chars(text.data(), end, number).ptr != end || text.empty() || number > 31)
        throw BadArguments("kitty flags are a number from 0 to 31, not '" + text + "'");
    return KittyKeyboardFlags::fromRaw(number);
}

int run(Arguments arguments) {
    Keyboard keyboard;
    std::string fed; // after the flags, wherever it stands: it may change them
    for (std::size_t i = 0; i < arguments.size(); i += 2) {
        if (i + 1 == arguments.size()) throw BadArguments(std::string(arguments[i]) + " needs a value");
        const std::string value(arguments[i + 1]);
        if (arguments[i] == "--flags") {
            keyboard.setFlags(flags(value));
        } else if (arguments[i] == "--feed") {
            fed += unescaped(value);
        } else {
            throw BadArguments("unknown option " + std::string(arguments[i]));
        }
    }
    keyboard.feed(fed);
    for (std::string line; std::getline(std::cin, line);)
        std::cout << jsonString(keyboard.handle(keyEvent(line))) << std::endl;
    return 0;
}

} // namespace

const Command keys{"keys", "[--flags N] [--feed TEXT]  < one key event as JSON a line", run};

} // namespace vt
