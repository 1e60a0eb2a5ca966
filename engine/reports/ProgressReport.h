#pragma once

#include <cstdint>
#include <optional>

namespace cobaltine {

/// The progress of a long task, as a program tells it; the values are those of its request.
enum class ProgressReportState { remove = 0, set = 1, error = 2, indeterminate = 3, pause = 4 };

struct ProgressReport {
    ProgressReportState state = ProgressReportState::remove;
    std::optional<std::uint8_t> progress; ///< in percent

    bool operator==(const ProgressReport&) const = default;
};

} // namespace cobaltine
