#pragma once

#include <string>
#include <string_view>

namespace cobaltine {

/// Two digits a byte, in upper case.
std::string hexadecimal(std::string_view bytes);

/// What a terminal answers when a program asks for a capability by its name in upper-case hexadecimal digits.
/// Nothing for an unknown one.
std::string_view capabilityReply(const std::string& hexName);

} // namespace cobaltine
