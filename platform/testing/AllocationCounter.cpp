#include "platform/testing/AllocationCounter.h"

#include <atomic>
#include <cerrno>
#include <cstddef>

#if __has_feature(address_sanitizer) || __has_feature(thread_sanitizer)
#include <sanitizer/allocator_interface.h>
#define SANITIZED 1
#else
#define SANITIZED 0
#endif

namespace platform {

namespace {

constinit std::atomic<std::uint64_t> ofProcess{0};
constinit thread_local std::uint64_t ofThread = 0;

void count() {
    ++ofThread;
    ofProcess.fetch_add(1, std::memory_order_relaxed);
}

} // namespace

std::uint64_t AllocationCounter::thisThread() {
    return ofThread;
}
std::uint64_t AllocationCounter::wholeProcess() {
    return ofProcess.load(std::memory_order_relaxed);
}

#if SANITIZED

// The sanitizers have an allocator of their own, and a place to listen to it.
[[maybe_unused]] const int listening = __sanitizer_install_malloc_and_free_hooks(
    [](const volatile void*, std::size_t) { count(); }, [](const volatile void*) {});

#endif

} // namespace platform

#if !SANITIZED

// glibc's own names behind the functions that every allocation goes through, operator new included.
extern "C" {

void* __libc_malloc(std::size_t size);
void* __libc_calloc(std::size_t count, std::size_t size);
void* __libc_realloc(void* memory, std::size_t size);
void* __libc_memalign(std::size_t alignment, std::size_t size);

void* malloc(std::size_t size) {
    platform::count();
    return __libc_malloc(size);
}

void* calloc(std::size_t count, std::size_t size) {
    platform::count();
    return __libc_calloc(count, size);
}

void* realloc(void* memory, std::size_t size) {
    platform::count();
    return __libc_realloc(memory, size);
}

void* aligned_alloc(std::size_t alignment, std::size_t size) {
    platform::count();
    return __libc_memalign(alignment, size);
}

int posix_memalign(void** memory, std::size_t alignment, std::size_t size) {
    platform::count();
    *memory = __libc_memalign(alignment, size);
    return *memory ? 0 : ENOMEM;
}
}

#endif
