#include "engine/reports/TerminalProgramStatusStore.h"

#include <algorithm>

namespace cobaltine {

namespace {

constexpr std::size_t maximumCount = 256;

bool isBelow(std::string_view id, std::string_view ancestor) {
    return id.size() > ancestor.size() && id.starts_with(ancestor) && id[ancestor.size()] == '/';
}

} // namespace

void TerminalProgramStatusStore::update(TerminalProgramStatus status) {
    const auto former = std::ranges::find(records_, status.id, &TerminalProgramStatus::id);
    if (former != records_.end()) {
        records_.erase(former);
    } else if (records_.size() == maximumCount) {
        records_.erase(records_.begin());
    }
    records_.push_back(std::move(status));
}

std::vector<TerminalProgramStatus> TerminalProgramStatusStore::orderedRecords() const {
    std::vector<TerminalProgramStatus> records;
    for (const TerminalProgramStatus& status : records_) records.push_back(withEffectiveApp(status));
    return records;
}

std::optional<TerminalProgramStatus> TerminalProgramStatusStore::record(std::string_view id) const {
    const TerminalProgramStatus* status = find(id);
    return status ? std::optional(withEffectiveApp(*status)) : std::nullopt;
}

bool TerminalProgramStatusStore::removeRecords(std::string_view id) {
    return std::erase_if(records_, [&](const TerminalProgramStatus& status) {
               return id.empty() || status.id == id || isBelow(status.id, id);
           }) > 0;
}

bool TerminalProgramStatusStore::removeUnfinishedRecords() {
    return std::erase_if(records_, [](const TerminalProgramStatus& status) {
               return status.state == TerminalProgramStatusState::working ||
                      status.state == TerminalProgramStatusState::blocked;
           }) > 0;
}

const TerminalProgramStatus* TerminalProgramStatusStore::find(std::string_view id) const {
    const auto found = std::ranges::find(records_, id, &TerminalProgramStatus::id);
    return found == records_.end() ? nullptr : &*found;
}

/// The path ends with the empty id, which has no "/" in it.
TerminalProgramStatus TerminalProgramStatusStore::withEffectiveApp(TerminalProgramStatus status) const {
    status.effectiveApp = status.app;
    std::string_view id = status.id;
    while (!status.effectiveApp && !id.empty()) {
        const std::size_t slash = id.rfind('/');
        id = id.substr(0, slash == id.npos ? 0 : slash);
        if (const TerminalProgramStatus* parent = find(id)) status.effectiveApp = parent->app;
    }
    return status;
}

} // namespace cobaltine
