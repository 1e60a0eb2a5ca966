#pragma once

#include "platform/Regex.h"

#include <memory>
#include <string>
#include <vector>

namespace cobaltine {

/// Finds what looks like an address or the path of a file, in the order of the text.
std::vector<platform::TextRange> findImplicitLinks(const std::shared_ptr<const std::u16string>& text);

} // namespace cobaltine
