#pragma once

#include <string_view>

namespace cobaltine {
class TerminalView;
}

namespace vt {

/// Sets a property of the view, given as "NAME=VALUE": a colour is "#rrggbb" or "#rrggbbaa", a switch "true"
/// or "false", a choice the name of its case.
void setViewProperty(cobaltine::TerminalView& view, std::string_view assignment);

} // namespace vt
