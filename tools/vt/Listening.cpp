/*
 * Turns progress reports and program status records into the JSON events that Listening puts into
 * its conversation. Enum values pick their names from tables by position, so each table must keep
 * its enum's order. A progress or kind that is absent is written as null, so the key is there in
 * any case.
 */
#include "tools/vt/Listening.h"

namespace vt {

using namespace cobaltine;

QJsonObject progressEvent(const ProgressReport& report) {
    constexpr const char* states[] = {"remove", "set", "error", "indeterminate", "pause"};
    return {{"event", "progress"},
            {"state", states[static_cast<std::size_t>(report.state)]},
            {"progress", report.progress ? QJsonValue(*report.progress) : QJsonValue()}};
}

QJsonObject statusEvent(std::span<const TerminalProgramStatus> records) {
    constexpr const char* states[] = {"idle", "working", "done", "blocked", "error"};
    constexpr const char* kinds[] = {"permission", "question", "auth"};
    // With no records the event still goes out, with an empty list, which shows that the last
    // status has gone.
    QJsonArray list;
    for (const TerminalProgramStatus& record : records)
        list.append(QJsonObject{
            {"id", utf8Text(record.id)},
            {"state", states[static_cast<std::size_t>(record.state)]},
            {"kind", record.kind ? QJsonValue(kinds[static_cast<std::size_t>(*record.kind)]) : QJsonValue()},
            {"progress", record.progress ? QJsonValue(*record.progress) : QJsonValue()},
            {"app", optionalText(record.effectiveApp)},
            {"title", optionalText(record.title)},
            {"message", optionalText(record.message)}});
    return {{"event", "programStatus"}, {"records", list}};
}

} // namespace vt
