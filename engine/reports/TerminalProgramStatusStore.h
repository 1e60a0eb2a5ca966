#pragma once

#include "engine/reports/TerminalProgramStatus.h"

#include <optional>
#include <string_view>
#include <unordered_map>
#include <vector>

namespace cobaltine {

/// The last word of every program and task, up to a number; who said nothing for longest goes first.
class TerminalProgramStatusStore {
  public:
    void update(TerminalProgramStatus status);

    /// The latest last.
    std::vector<TerminalProgramStatus> orderedRecords() const;
    std::optional<TerminalProgramStatus> record(std::string_view id) const;

    // These return whether there was any such record.

    /// The record and those below it on its path; an empty id stands for all.
    bool removeRecords(std::string_view id);
    /// What was working or waited for somebody.
    bool removeUnfinishedRecords();

  private:
    using Apps = std::unordered_map<std::string_view, std::string_view>; // by id

    Apps namedApps() const;
    static std::optional<std::string> effectiveApp(std::string_view id, const Apps& apps);

    std::vector<TerminalProgramStatus> records_; ///< the latest last
};

} // namespace cobaltine
