#pragma once

namespace cobaltine {

/// Whether the user may be seeing the terminal; the values are those of the visibility report.
enum class TerminalVisibility { potentiallyVisible = 1, notVisible = 2 };

} // namespace cobaltine
