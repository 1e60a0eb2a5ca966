#include "platform/Check.h"

#include <cstdio>
#include <cstdlib>

namespace platform {

void checkFailed(const char* condition, const char* file, int line) {
    std::fprintf(stderr, "%s:%d: CHECK(%s) failed\n", file, line, condition);
    std::abort();
}

} // namespace platform
