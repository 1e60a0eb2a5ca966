/*
 * Turns OSC texts into progress reports and notifications. Fields come off the front of the
 * payload one by one, and a missing field differs from an empty one. A progress report is only
 * returned to the caller, while notifications go straight to the terminal's delegate, if it has
 * one.
 */
#include "engine/reports/OscServices.h"
#include "engine/reports/Payload.h"
#include "engine/terminal/Terminal.h"

#include <algorithm>

namespace cobaltine {

std::optional<ProgressReport> parseProgressReport(Bytes payload) {
    std::optional<std::string_view> rest = textOf(payload);
    if (!isAscii(*rest) || takeField(rest, ';') != "4" || !rest) return std::nullopt;
    const std::string_view code = takeField(rest, ';');
    if (code.size() != 1 || code[0] < '0' || code[0] > '4') return std::nullopt;
    ProgressReport report{.state = static_cast<ProgressReportState>(code[0] - '0'), .progress = {}};

    const std::string_view percent = rest ? takeField(rest, ';') : "";
    if (!percent.empty()) {
        const auto value = wholeNumber(percent);
        if (!value) return std::nullopt;
        // Clamped before the narrowing, so 150 becomes 100 and -5 becomes 0 instead of wrapping.
        report.progress = static_cast<std::uint8_t>(std::clamp<std::int64_t>(*value, 0, 100));
    }
    if (report.state == ProgressReportState::remove) report.progress.reset();
    // A bare "4;1" means 0 percent. For error, indeterminate and pause a missing percentage stays
    // missing.
    if (report.state == ProgressReportState::set && !report.progress) report.progress = 0;
    return report;
}

/// Text that begins with a number of its own is a request for something else.
void oscNotificationITerm2(Terminal& terminal, Bytes payload) {
    const std::string_view text = utf8TextOf(payload).value_or("");
    if (text.empty()) return;
    const std::string_view digits = text.substr(0, text.find_first_not_of("0123456789"));
    const std::string_view behind = text.substr(digits.size());
    // "12;x" and "12" are logged as commands, but "12 files copied" is a notification.
    if (!digits.empty() && (behind.empty() || behind.starts_with(';'))) {
        terminal.logInfo("Cobaltine: Unknown OSC 9 command: " + std::string(digits));
    } else if (terminal.delegate()) {
        terminal.delegate()->notify(terminal, "", text);
    }
}

void oscNotification(Terminal& terminal, Bytes payload) {
    std::optional<std::string_view> rest = utf8TextOf(payload);
    if (!rest || takeField(rest, ';') != "notify" || !rest) return;
    const std::string_view title = takeField(rest, ';');
    // Only the title is split off: "notify;Build;done; ok" has the body "done; ok". Without a
    // second semicolon nothing is shown.
    if (rest && terminal.delegate()) terminal.delegate()->notify(terminal, title, *rest);
}

} // namespace cobaltine
