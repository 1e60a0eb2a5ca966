#include "app/tools/CheckReport.h"

#include <cstdio>

namespace tidewell {

void CheckReport::check(std::string_view label, bool passed) {
    std::printf("%s%.*s\n", passed ? "ok   " : "FAIL ", static_cast<int>(label.size()), label.data());
    std::fflush(stdout);
    if (!passed) ++failed_;
}

bool CheckReport::finish() const {
    const std::string outcome = failed_ == 0 ? "all passed" : std::to_string(failed_) + " FAILED";
    std::printf("\n%s: %s\n", name_.c_str(), outcome.c_str());
    return failed_ == 0;
}

} // namespace tidewell
