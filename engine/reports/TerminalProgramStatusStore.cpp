/*
 * Keeps one record for each id in a vector that runs from the longest silent to the latest, and
 * answers with copies. The effective app is not kept up to date in the stored records but worked
 * out at each query from the apps named at that time. A changed app of a parent thus shows in its
 * children without any update of theirs.
 */
#include "engine/reports/TerminalProgramStatusStore.h"

#include <algorithm>

namespace cobaltine {

namespace {

constexpr std::size_t maximumCount = 256;

// The slash keeps "build2" from counting as below "build", while "build/test" does. The comparison
// of sizes comes first because it makes the index valid.
bool isBelow(std::string_view id, std::string_view ancestor) {
    return id.size() > ancestor.size() && id.starts_with(ancestor) && id[ancestor.size()] == '/';
}

} // namespace

void TerminalProgramStatusStore::update(TerminalProgramStatus status) {
    const auto former = std::ranges::find(records_, status.id, &TerminalProgramStatus::id);
    // Erasing a known id and adding it again moves it to the back, which keeps the front the
    // longest silent. Only a new id pushes out the front one, so an update in a full store loses
    // no other record.
    if (former != records_.end()) {
        records_.erase(former);
    } else if (records_.size() == maximumCount) {
        records_.erase(records_.begin());
    }
    records_.push_back(std::move(status));
}

std::vector<TerminalProgramStatus> TerminalProgramStatusStore::orderedRecords() const {
    std::vector<TerminalProgramStatus> records = records_;
    const Apps apps = namedApps();
    for (TerminalProgramStatus& status : records) status.effectiveApp = effectiveApp(status.id, apps);
    return records;
}

std::optional<TerminalProgramStatus> TerminalProgramStatusStore::record(std::string_view id) const {
    const auto found = std::ranges::find(records_, id, &TerminalProgramStatus::id);
    if (found == records_.end()) return std::nullopt;
    TerminalProgramStatus status = *found;
    status.effectiveApp = effectiveApp(id, namedApps());
    return status;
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

// Keys and values are views into the strings of `records_`, so the map must not be used after the
// records change.
TerminalProgramStatusStore::Apps TerminalProgramStatusStore::namedApps() const {
    Apps apps;
    for (const TerminalProgramStatus& status : records_)
        if (status.app) apps.emplace(status.id, *status.app);
    return apps;
}

/// The path ends with the empty id, which has no "/" in it.
std::optional<std::string> TerminalProgramStatusStore::effectiveApp(std::string_view id, const Apps& apps) {
    // For "a/b/c" this looks up "a/b/c", "a/b", "a" and then the empty id, and the first one found
    // wins. Each round shortens the id, so the loop ends.
    while (true) {
        if (const auto found = apps.find(id); found != apps.end()) return std::string(found->second);
        if (id.empty()) return std::nullopt;
        const std::size_t slash = id.rfind('/');
        id = id.substr(0, slash == id.npos ? 0 : slash);
    }
}

} // namespace cobaltine
