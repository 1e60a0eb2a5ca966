/*
 * Reads JSON objects from standard input, one a line, and prints what a terminal without a window
 * sends to its program for each. By default a line is a key event, which keyEvent builds and
 * Keyboard::handle passes to the keyboard router; the router calls back into Keyboard, where the
 * bytes gather in sent_. With --host a line is a call that hostCall hands to the host input
 * functions, and a delegate set for that call hears the bytes. The terminal and router live as
 * long as the command runs, so modes set by --feed, and state left by one line, can affect the
 * lines after it.
 */
#include "tools/vt/Keys.h"

#include "engine/process/HostInput.h"
#include "engine/process/HostInputModes.h"
#include "engine/process/TerminalKeyboardRouter.h"
#include "engine/terminal/Terminal.h"
#include "platform/Text.h"
#include "tools/vt/Options.h"
#include "tools/vt/Screen.h"
#include "tools/vt/ScreenObject.h"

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

// Picks one of three host input functions by the "call" field. A field that is missing or of the
// wrong type falls back to an empty string, false or a default number, so only an unknown call
// name is refused here.
QJsonValue hostCall(Terminal& terminal, const QJsonObject& call) {
    const auto text = [&](const char* name) { return call[QLatin1String(name)].toString().toStdString(); };
    const auto number = [&](const char* name, int without = 0) {
        // The cast wraps negative numbers: -1 becomes 4294967295.
        return static_cast<std::uint32_t>(call[QLatin1String(name)].toInt(without));
    };
    const auto isSet = [&](const char* name) { return call[QLatin1String(name)].toBool(); };
    const std::string name = text("call");
    if (name == "text") return sendHostText(terminal, text("text"));
    if (name == "paste") return sendHostTextPaste(terminal, text("text"), isSet("unsafe"));
    if (name != "key") throw BadArguments("a call is key, text or paste, not '" + name + "'");
    // The cast turns the result into a plain number that a QJsonValue can hold. A call without
    // "type" counts as type 1, while the other numbers default to 0.
    return static_cast<int>(sendHostKey(terminal, {.names = {.key = text("key"), .code = text("code")},
                                                   .modifiers = number("modifiers"),
                                                   .type = number("type", 1),
                                                   .text = text("text"),
                                                   .shiftedKey = number("shiftedKey"),
                                                   .baseLayoutKey = number("baseLayoutKey"),
                                                   .composing = isSet("composing"),
                                                   .backspaceSendsControlH = isSet("controlH")}));
}

/// A terminal with its keyboard and the settings of a new view, but without a window.
class Keyboard : TerminalKeyboardHost {
  public:
    // Touches normalKeyboard only. run calls this while it reads the options, before anything is
    // fed.
    void setFlags(KittyKeyboardFlags flags) { terminal_->normalKeyboard.flags = flags; }
    // No Program is listening here, so whatever the terminal replies to fed text does not show up
    // in the output.
    void feed(std::string_view text) {
        terminal_->terminalLock.withLock([&] { terminal_->feed(text); });
    }

    /// A call of a host that has a keyboard of its own: its result, and what the program gets.
    QJsonArray call(const QJsonObject& call) {
        // Lives on the stack for this one call. The delegate is set, used and reset under one hold
        // of the lock, so that after the call the terminal keeps no pointer to an object that is
        // gone.
        Program program;
        const QJsonValue result = terminal_->terminalLock.withLock([&] {
            terminal_->setDelegate(&program);
            const QJsonValue value = hostCall(*terminal_, call);
            terminal_->setDelegate(nullptr);
            return value;
        });
        // The answer is an array of two: first the result, then the bytes as text.
        return {result, byteText(program.heard)};
    }

    /// What the program gets for the event.
    std::string handle(const KeyEvent& event) {
        // sent_ is emptied first, so the answer holds just what the router sends during this
        // event. An event that sends nothing gives an empty string.
        sent_.clear();
        switch (event.type) {
        case KeyEvent::Type::down: router_.keyDown(event); break;
        case KeyEvent::Type::up: router_.keyUp(event); break;
        case KeyEvent::Type::flagsChanged: router_.flagsChanged(event); break;
        }
        return sent_;
    }

  private:
    // Appends instead of assigning, because one call may send its bytes in several pieces.
    struct Program final : TerminalDelegate {
        std::string heard;
        void send(Terminal&, Bytes data) override { heard.append(data.begin(), data.end()); }
    };

    // Reads the modes anew under the lock whenever the router asks. The inner call is qualified
    // because the plain name would find this member instead of the free function.
    TerminalKeyboardModes keyboardModes() const override {
        return terminal_->terminalLock.withLock(
            [&] { return cobaltine::keyboardModes(hostInputModes(*terminal_)); });
    }
    // These settings are fixed, so the output does not depend on anyone's preferences.
    bool optionAsMetaKey() const override { return true; }
    bool backspaceSendsControlH() const override { return false; }
    bool swapsHorizontalArrowKeys() const override { return false; }
    bool hasFullScreenProgram() const override {
        return terminal_->terminalLock.withLock([&] { return terminal_->hasFullScreenProgram(); });
    }

    // The three ways of sending end in the same string, in the order of the calls; the output does
    // not tell which one was used.
    void keyboardRouterSend(const TerminalKeyEvent&, std::string_view bytes) override { sent_ += bytes; }
    void keyboardRouterSend(std::string_view bytes) override { sent_ += bytes; }
    void keyboardRouterSendText(std::string_view text) override { sent_ += text; }
    // There is no view to scroll, so a key that only scrolls a page leaves sent_ empty.
    void keyboardRouterScrollPage(PageDirection) override {}

    std::shared_ptr<Terminal> terminal_ = std::make_shared<Terminal>(nullptr);
    TerminalKeyboardRouter router_{*this};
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

// A name with a side sets two flags: "leftShift" gives shift and leftShift, so code that tests
// just for shift sees it too.
constexpr ModifierName modifierNames[] = {
    {"shift", KeyModifier::shift},
    {"control", KeyModifier::control},
    {"option", KeyModifier::option},
    {"command", KeyModifier::command},
    {"capsLock", KeyModifier::capsLock},
    {"numericPad", KeyModifier::numericPad},
    {"function", KeyModifier::function},
    {"numLock", KeyModifier::numLock},
    {"leftShift", {KeyModifier::shift, KeyModifier::leftShift}},
    {"rightShift", {KeyModifier::shift, KeyModifier::rightShift}},
    {"leftControl", {KeyModifier::control, KeyModifier::leftControl}},
    {"rightControl", {KeyModifier::control, KeyModifier::rightControl}},
    {"leftOption", {KeyModifier::option, KeyModifier::leftOption}},
    {"rightOption", {KeyModifier::option, KeyModifier::rightOption}},
    {"leftCommand", {KeyModifier::command, KeyModifier::leftCommand}},
    {"rightCommand", {KeyModifier::command, KeyModifier::rightCommand}},
};

// Searches either table from the front, and works for any array whose elements have a name. A JSON
// value that is not a string reads as an empty name, which matches no entry and so throws. The
// reference points into a table that lasts as long as the program.
template <typename Name, std::size_t count>
const Name& find(const Name (&names)[count], const QJsonValue& wanted) {
    const std::string name = wanted.toString().toStdString();
    for (const Name& each : names) {
        if (each.name == name) return each;
    }
    throw BadArguments("no type or modifier of keys is called '" + name + "'");
}

// Broken JSON, an array and an empty line are all refused, since none of them yields an object.
QJsonObject parsed(const std::string& json) {
    const auto document = QJsonDocument::fromJson(QByteArray::fromStdString(json));
    if (!document.isObject()) throw BadArguments("no JSON object: " + json);
    return document.object();
}

KeyEvent keyEvent(const QJsonObject& object) {
    const auto text = [&](const char* name) { return object[QLatin1String(name)].toString().toStdString(); };

    // An event without a type is a key going down. A missing code becomes 0, missing texts are
    // empty, and a missing "repeat" is false.
    KeyEvent event{.type = find(typeNames, object[QLatin1String("type")].toString("down")).type,
                   .code = static_cast<platform::KeyCode>(object[QLatin1String("code")].toInt()),
                   .characters = text("characters"),
                   .charactersIgnoringModifiers = text("ignoringModifiers"),
                   .plainCharacters = text("plain"),
                   .shiftedCharacters = text("shifted"),
                   .modifiers = {},
                   .isRepeat = object[QLatin1String("repeat")].toBool()};
    // Adds up the flags of all names, so ["leftShift", "control"] gives shift, leftShift and
    // control. Without the field the array is empty and no flag is set.
    for (const QJsonValue& name : object[QLatin1String("modifiers")].toArray())
        event.modifiers.insert(find(modifierNames, name).modifiers);
    return event;
}

/// A JSON string with one character for each byte.
std::string jsonString(const std::string& bytes) {
    // Latin-1 maps each byte to the character of the same number, so bytes that are not valid
    // UTF-8 survive too. The array is there because a QJsonDocument holds an array or an object,
    // not a bare string.
    const QJsonArray array{QString::fromLatin1(bytes.data(), static_cast<qsizetype>(bytes.size()))};
    const std::string json = QJsonDocument(array).toJson(QJsonDocument::Compact).toStdString();
    return json.substr(1, json.size() - 2);
}

KittyKeyboardFlags flags(const std::string& text) {
    std::uint8_t number = 0;
    const char* end = text.data() + text.size();
    // The pointer must reach the end, which refuses "5x". Empty text needs a test of its own,
    // because there the pointer is at the end from the start.
    if (std::from_chars(text.data(), end, number).ptr != end || text.empty() || number > 31)
        throw BadArguments("kitty flags are a number from 0 to 31, not '" + text + "'");
    return KittyKeyboardFlags::fromRaw(number);
}

int run(Arguments arguments) {
    Keyboard keyboard;
    std::string fed; // after the flags, wherever it stands: it may change them
    bool takesCalls = false;
    OptionReader reader(arguments);
    while (const auto name = reader.next()) {
        if (*name == "--flags") {
            keyboard.setFlags(flags(std::string(reader.value())));
        } else if (*name == "--feed") {
            // Several --feed options are joined in their order, without anything between them.
            fed += unescaped(reader.value());
        } else if (*name == "--host") {
            takesCalls = true;
        } else {
            reader.refuse();
        }
    }
    if (!reader.rest().empty()) throw BadArguments("events come on standard input");
    // Feeding waits until all options are read and the arguments are checked, and comes before the
    // first event, so the events meet the modes that the text has set.
    keyboard.feed(fed);
    const auto answer = [&](const QJsonObject& line) {
        if (!takesCalls) return jsonString(keyboard.handle(keyEvent(line)));
        return QJsonDocument(keyboard.call(line)).toJson(QJsonDocument::Compact).toStdString();
    };
    // std::endl flushes each answer, so a caller on a pipe can read it before writing the next
    // line. A line that cannot be parsed throws and ends the loop; the answers before it are
    // already out.
    for (std::string line; std::getline(std::cin, line);) std::cout << answer(parsed(line)) << std::endl;
    return 0;
}

} // namespace

const Command keys{"keys", "[--host] [--flags N] [--feed TEXT]  < one key event, or one call, as JSON a line",
                   run};

} // namespace vt
