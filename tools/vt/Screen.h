#pragma once

#include "tools/vt/Command.h"

#include <string>
#include <string_view>

namespace vt {

/// Feeds a terminal step by step and shows the screen that comes out.
extern const Command screen;

/// A text with the escapes \e \a \b \t \n \r \\ \xHH and \NNN.
std::string unescaped(std::string_view text);

/// "-" is standard input.
std::string readFile(std::string_view path);

} // namespace vt
