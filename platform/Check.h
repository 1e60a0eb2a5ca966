#pragma once

namespace platform {

/// Prints the broken condition with its place and stops the program.
[[noreturn]] void checkFailed(const char* condition, const char* file, int line);

} // namespace platform

/// A contract between pieces of this program. Stops the program in every build when it is broken; input from
/// outside must never reach it unchecked.
#define CHECK(condition)                                                                                     \
    (static_cast<bool>(condition) ? static_cast<void>(0)                                                     \
                                  : ::platform::checkFailed(#condition, __FILE__, __LINE__))
