#pragma once

#include <string>
#include <vector>

namespace cobaltine::bench {

/// What some kind of program writes to a screen of 80 x 25, the same bytes on every run.
struct Stream {
    const char* name;
    std::string bytes;
};

std::vector<Stream> makeStreams(std::size_t length);

} // namespace cobaltine::bench
