/*
 * Keeps the terminal's records of what programs say they are doing. A payload is split at colons
 * into key=value fields, each checked against its rule, and the accepted ones become a status that
 * updates terminal.programStatus. A malformed field can reject the whole report before any record
 * is touched, while unknown ones are passed over. After a change the delegate gets the ordered
 * records.
 */
#include "engine/reports/OscServices.h"
#include "engine/reports/Payload.h"
#include "engine/terminal/Terminal.h"
#include "platform/Base64.h"
#include "platform/Text.h"

#include <algorithm>
#include <map>

namespace cobaltine {

namespace {

using State = TerminalProgramStatusState;
using Kind = TerminalProgramStatusKind;

constexpr std::size_t maximumPayloadBytes = 4087;
constexpr std::size_t maximumKeyBytes = 16;
constexpr std::string_view blanks = "\t\n\v\f\r ";

constexpr std::pair<std::string_view, State> states[] = {
    {"idle", State::idle},       {"working", State::working}, {"done", State::done},
    {"blocked", State::blocked}, {"error", State::error},
};
constexpr std::pair<std::string_view, Kind> kinds[] = {
    {"permission", Kind::permission},
    {"question", Kind::question},
    {"auth", Kind::auth},
};

template <typename Value, std::size_t count>
std::optional<Value> named(std::string_view name, const std::pair<std::string_view, Value> (&values)[count]) {
    const auto* found = std::ranges::find(values, name, &std::pair<std::string_view, Value>::first);
    return found == std::end(values) ? std::nullopt : std::optional(found->second);
}

bool isMadeOf(std::string_view text, std::string_view punctuation) {
    return std::ranges::all_of(text, [&](char c) {
        return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || (c >= '0' && c <= '9') ||
               punctuation.contains(c);
    });
}

bool isName(std::string_view text) {
    return !text.empty() && text.size() <= 32 && isMadeOf(text, "+-._");
}

bool isId(std::string_view text) {
    constexpr int maximumLevels = 8;
    std::optional<std::string_view> rest = text;
    // Each level must be a name, so "build/test" passes, while "build//test", an empty id and a
    // ninth level fail.
    for (int level = 0; rest; ++level)
        if (level == maximumLevels || !isName(takeField(rest, '/'))) return false;
    return true;
}

/// None for what is no text of one line, or too long.
std::optional<std::string> decodedText(std::string_view encoded, std::size_t maximumBytes) {
    const auto bytes = platform::base64Decoded(encoded, platform::Base64Padding::optional);
    if (!bytes || bytes->size() > maximumBytes) return std::nullopt;
    const auto text = utf8TextOf(*bytes);
    if (!text) return std::nullopt;
    // Checks whole characters rather than bytes, because bytes from 0x80 to 0x9F also occur inside
    // ordinary UTF-8 letters: "À" is C3 80. Line breaks, DEL and the C1 controls are refused.
    for (std::string_view rest = *text; !rest.empty();) {
        const char32_t scalar = platform::takeScalar(rest);
        if (scalar < 0x20 || (scalar >= 0x7F && scalar <= 0x9F)) return std::nullopt;
    }
    return std::string(*text);
}

struct FieldRule {
    std::string_view key;
    // Measured after trimming and before decoding. A rule that gives maximumPayloadBytes sets no
    // limit of its own, since the payload was measured first.
    std::size_t maximumBytes;
    std::size_t maximumDecodedBytes; ///< 0 for a field that is no Base64 text
};

// The two limits of a Base64 field belong together: 2048 bytes need 683 groups of four characters,
// which is 2732, and 192 bytes need 256. Change both at once.
constexpr FieldRule fieldRules[] = {
    {"msg", 2732, 2048},
    {"title", 256, 192},
    {"app", 32, 0},
    {"id", 128, 0},
    {"state", maximumPayloadBytes, 0},
    {"kind", maximumPayloadBytes, 0},
    {"progress", maximumPayloadBytes, 0},
};

using Fields = std::map<std::string_view, std::string>;

/// Takes one field in; false when it makes the whole report invalid. What is merely unknown is left out.
bool readField(std::string_view field, Fields& fields) {
    std::optional<std::string_view> rest = field;
    // Only the first '=' separates, so the padding of a Base64 value stays in the value.
    const std::string_view key = platform::trimmed(takeField(rest, '='), blanks);
    if (!rest) return true;
    // An overlong key spoils the report, although an unknown key of up to 16 bytes is merely
    // skipped.
    if (key.size() > maximumKeyBytes) return false;
    const auto* rule = std::ranges::find(fieldRules, key, &FieldRule::key);
    if (rule == std::end(fieldRules)) return true;

    const std::string_view value = platform::trimmed(*rest, blanks);
    if (value.size() > rule->maximumBytes) return false;
    // Comes before the test of the characters, because a bad id must reject the report. If it were
    // just dropped, the status would be filed under the empty id.
    if (key == "id" && !isId(value)) return false;
    if (!isMadeOf(value, "_.,+/=-")) return true;
    if (rule->maximumDecodedBytes == 0) {
        // A repeated key overwrites the earlier value. The map's keys are views of the rules'
        // literals, not of the payload.
        fields[rule->key] = value;
        return true;
    }
    std::optional<std::string> text = decodedText(value, rule->maximumDecodedBytes);
    if (text) fields[rule->key] = std::move(*text);
    return text.has_value();
}

std::optional<Fields> readFields(Bytes payload) {
    Fields fields;
    std::optional<std::string_view> rest = textOf(payload);
    while (rest)
        if (!readField(takeField(rest, ':'), fields)) return std::nullopt;
    return fields;
}

std::optional<std::string> value(const Fields& fields, std::string_view key) {
    const auto found = fields.find(key);
    return found == fields.end() ? std::nullopt : std::optional(found->second);
}

TerminalProgramStatus makeStatus(const Fields& fields, State state) {
    TerminalProgramStatus status;
    status.id = value(fields, "id").value_or("");
    status.state = state;
    // An unknown or missing kind leaves this empty but keeps the report.
    if (state == State::blocked) status.kind = named(value(fields, "kind").value_or(""), kinds);
    if (state == State::blocked || state == State::working) {
        const auto progress = naturalNumber(value(fields, "progress").value_or(""));
        // Values over 100 are dropped, not clamped: 101 gives a status without progress.
        if (progress && *progress <= 100) status.progress = static_cast<int>(*progress);
    }
    status.app = value(fields, "app");
    if (status.app && !isName(*status.app)) status.app.reset();
    status.title = value(fields, "title");
    status.message = value(fields, "msg");
    return status;
}

void notify(Terminal& terminal) {
    if (terminal.delegate())
        terminal.delegate()->programStatusChanged(terminal, terminal.programStatus.orderedRecords());
}

} // namespace

void oscProgramStatus(Terminal& terminal, Bytes payload, std::uint8_t terminator) {
    if (payload.size() > maximumPayloadBytes) return;
    if (textOf(payload) == "?")
        return terminal.sendResponse("\033]7501;?" + std::string(endLike(terminator)));

    const auto fields = readFields(payload);
    if (!fields) return;
    const std::string stateName = value(*fields, "state").value_or("");
    // "clear" is no entry of states, so it must be caught before the lookup, which would ignore
    // it.
    if (stateName == "clear") return clearProgramStatus(terminal, value(*fields, "id").value_or(""));
    const auto state = named(stateName, states);
    if (!state) return;
    terminal.programStatus.update(makeStatus(*fields, *state));
    notify(terminal);
}

void clearProgramStatus(Terminal& terminal, std::string_view id) {
    // The delegate hears nothing when no record was removed.
    if (terminal.programStatus.removeRecords(id)) notify(terminal);
}

void programStatusProcessExited(Terminal& terminal) {
    if (terminal.programStatus.removeUnfinishedRecords()) notify(terminal);
}

} // namespace cobaltine
