#pragma once

#include <cstdint>
#include <string>

namespace platform {

/// Names a thread for the life of the program; no later thread gets the same value.
enum class ThreadId : std::uint64_t {};

ThreadId currentThreadId();

/// The full name, as given. Linux itself shows at most 15 bytes of it; see `kernelThreadName`.
const std::string& currentThreadName();
void nameCurrentThread(std::string name);

bool isMainThread();

/// What fits into the 15 bytes that Linux keeps: the end of a long name tells more than its middle.
std::string kernelThreadName(const std::string& name);

} // namespace platform
