#include "platform/testing/AllocationCounter.h"

#include <cstdlib>
#include <gtest/gtest.h>
#include <thread>

using platform::AllocationCounter;

TEST(AllocationCounter, countsNewAndMallocOfEachThread) {
    std::uint64_t ofOther = 0;
    std::thread other([&] {
        const std::uint64_t start = AllocationCounter::thisThread();
        void* volatile fromNew = ::operator new(100);
        void* volatile fromMalloc = std::malloc(100);
        ofOther = AllocationCounter::thisThread() - start;
        ::operator delete(fromNew);
        std::free(fromMalloc);
    });
    const std::uint64_t before = AllocationCounter::thisThread();
    other.join();
    const std::uint64_t after = AllocationCounter::thisThread();
    EXPECT_EQ(ofOther, 2);
    EXPECT_EQ(after, before);
}
