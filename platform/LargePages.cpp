/*
 * Advises the kernel to use huge pages for the whole 2 MiB blocks inside a range.
 */
#include "platform/LargePages.h"

#include <memory>
#include <sys/mman.h>

namespace platform {

void preferLargePages(void* memory, std::size_t size) {
    constexpr std::size_t largePage = 2 << 20;
    // std::align moves the start up to a boundary and shrinks the size to match: 5 MiB that begin
    // 1 MiB past one leave 4 MiB.
    if (std::align(largePage, largePage, memory, size))
        madvise(memory, size - size % largePage, MADV_HUGEPAGE);
}

} // namespace platform
