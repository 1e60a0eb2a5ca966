/*
 * Answers two questions that a program can put in a DCS string: the present value of a setting,
 * and the values of terminal capabilities. One handler gathers the bytes of either question
 * between hook() and unhook() and then passes them to the answer function it was made with. A
 * question over its limit arrives there as no text at all. Settings are read from the terminal at
 * the time of the answer, while capabilities come from a table of finished replies, except for the
 * terminal's name.
 */
#include "engine/reports/OscServices.h"
#include "engine/reports/Payload.h"
#include "engine/reports/TerminalCapabilities.h"
#include "engine/terminal/Terminal.h"

#include <algorithm>
#include <array>

namespace cobaltine {

namespace {

/// Collects a question up to a limit and answers it at its end.
class Question final : public DcsHandler {
  public:
    /// Gets none for a question over the limit.
    using Answer = void(Terminal& terminal, const std::optional<std::string>& question);

    Question(Terminal& terminal, std::size_t limit, Answer& answer)
        : terminal_(terminal), limit_(limit), answer_(answer) {}

    // Starts with empty text, which also clears an earlier question that ran over the limit.
    void hook(std::string_view, const CsiParameters&, char) override { text_.emplace(); }
    void put(Bytes data) override {
        // Once the limit was passed the text is gone, and the remaining pieces are dropped until
        // the end.
        if (!text_) return;
        // The sum is checked before anything is appended, so the text never grows beyond the
        // limit. With a limit of 2, a third byte discards the question.
        if (text_->size() + data.size() > limit_) {
            text_.reset();
        } else {
            text_->append(textOf(data));
        }
    }
    void unhook() override { answer_(terminal_, text_); }

  private:
    // Held by reference, so the terminal must outlive the handler.
    Terminal& terminal_;
    std::size_t limit_;
    Answer& answer_;
    std::optional<std::string> text_;
};

// Has to be at least as long as the longest name in the settings below, or that one could never be
// asked for.
constexpr std::size_t longestSettingName = 2;
constexpr std::size_t longestCapabilityList = 1 << 20;
constexpr std::size_t longestTerminalName = 128;

// Turns positions counted from 0 into ones counted from 1: 0 and 23 become "1;24".
std::string range(std::int64_t first, std::int64_t last) {
    return std::to_string(first + 1) + ";" + std::to_string(last + 1);
}

/// A setting is asked for by the end of the sequence that changes it, and answered with the whole of that
/// sequence.
struct Setting {
    std::string_view name;
    // Gives only the parameters; answerSetting() puts the name behind them.
    std::string (*value)(Terminal& terminal);
};

constexpr Setting settings[] = {
    {"m", [](Terminal& terminal) { return terminal.pen.attribute.sgrParameters(); }},
    {"r",
     [](Terminal& terminal) {
         return range(terminal.buffer().scrollTop(), terminal.buffer().scrollBottom());
     }},
    {"s",
     [](Terminal& terminal) {
         return range(terminal.buffer().marginLeft(), terminal.buffer().marginRight());
     }},
    {" q",
     [](Terminal& terminal) { return std::to_string(static_cast<int>(terminal.options().cursorStyle) + 1); }},
    {"\"q", [](Terminal& terminal) { return std::string(terminal.modes.characterProtection ? "1" : "0"); }},
    {"\"p", [](Terminal&) { return std::string("65;1"); }},
    {"*x", [](Terminal& terminal) { return std::to_string(terminal.modes.attributeChangeExtent); }},
    {"t", [](Terminal& terminal) { return std::to_string(terminal.rows()); }},
    {"*|", [](Terminal& terminal) { return std::to_string(terminal.rows()); }},
    {"$~", [](Terminal&) { return std::string("0"); }},
    {"$}", [](Terminal&) { return std::string("0"); }},
};

void answerSetting(Terminal& terminal, const std::optional<std::string>& name) {
    const auto* setting = std::ranges::find(settings, std::string_view(name.value_or("")), &Setting::name);
    // With a scroll region over 24 rows, "r" is answered with "1$r1;24r".
    if (setting != std::end(settings))
        return terminal.sendDcs("1$r" + setting->value(terminal) + std::string(setting->name));

    // No name here means that the question was over the limit. Either way the program still gets
    // the refusal below, so it doesn't wait in vain.
    if (!name) {
        terminal.logInfo("DECRQSS request is more than " + std::to_string(longestSettingName) + " bytes");
    } else {
        terminal.logInfo("Unknown DCS + " + (isAscii(*name) ? *name : ""));
    }
    terminal.sendDcs("0$r");
}

/// In upper case; nothing when the text is no name in hexadecimal digits.
std::string normalizedHexName(std::string_view text) {
    constexpr std::string_view digits = "0123456789ABCDEFabcdef";
    // Two digits make one byte, so an odd number of them can't be a name.
    if (text.size() % 2 != 0 || text.find_first_not_of(digits) != text.npos) return {};
    std::string name(text);
    // The table's keys are in upper case, so "544e" has to become "544E" to be found. Only the
    // letters a to f can reach the change, as other characters were refused above.
    for (char& c : name)
        if (c >= 'a') c = static_cast<char>(c - 'a' + 'A');
    return name;
}

// The name is an option of the terminal and so can't stand in the fixed table. When it is empty or
// too long there is no answer.
void answerTerminalName(Terminal& terminal, const std::string& hexName) {
    const std::string& name = terminal.options().termName;
    if (name.empty() || name.size() > longestTerminalName) return;
    terminal.sendResponse("\033P1+r" + hexName + "=" + hexadecimal(name) + "\033\\");
}

/// One answer for each name that is known, always in the 7-bit form.
void answerCapabilities(Terminal& terminal, const std::optional<std::string>& names) {
    // A list over the limit is no text, so the loop doesn't run and nothing is sent.
    std::optional<std::string_view> rest = names;
    while (rest) {
        // A name that is malformed or unknown is passed over without an answer, and those after it
        // still get theirs.
        const std::string name = normalizedHexName(takeField(rest, ';'));
        const std::string_view reply = capabilityReply(name);
        if (name == "544E") { // "TN"
            answerTerminalName(terminal, name);
        } else if (!reply.empty()) {
            terminal.sendResponse(reply);
        }
    }
}

} // namespace

std::unique_ptr<DcsHandler> makeDECRQSS(Terminal& terminal) {
    return std::make_unique<Question>(terminal, longestSettingName, answerSetting);
}

std::unique_ptr<DcsHandler> makeXTGETTCAP(Terminal& terminal) {
    return std::make_unique<Question>(terminal, longestCapabilityList, answerCapabilities);
}

} // namespace cobaltine
