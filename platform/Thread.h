#pragma once

#include <cstdint>
#include <functional>
#include <string>

namespace platform {

/// Names a thread for the life of the program; no later thread gets the same value.
enum class ThreadId : std::uint64_t {};

ThreadId currentThreadId();

/// The full name, as given. Linux itself shows at most 15 bytes of it; see `kernelThreadName`.
const std::string& currentThreadName();
void nameCurrentThread(std::string name);

bool isMainThread();

/// Starts a thread that nobody waits for. While the system has no room for one more, such as for a fork bomb
/// in one of the terminals, the caller waits.
void startThread(std::move_only_function<void()> body);

/// The thread, and those that it starts from now on, leave the processor to others that want it.
void yieldToOtherThreads();

/// What fits into the 15 bytes that Linux keeps: the end of a long name tells more than its middle.
std::string kernelThreadName(const std::string& name);

} // namespace platform
