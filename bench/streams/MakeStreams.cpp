/*
 * Fills the directory named by its only argument with one file for each stream, of 4 MiB or
 * slightly more.
 */
#include "bench/streams/Streams.h"

#include <cstdio>
#include <filesystem>
#include <fstream>

/// Writes each stream to a file of its own, for `vt bench`.
int main(int argc, char** argv) {
    if (argc != 2) {
        std::fprintf(stderr, "usage: make-streams DIRECTORY\n");
        return 2;
    }
    const std::filesystem::path directory = argv[1];
    std::filesystem::create_directories(directory);
    for (const auto& stream : cobaltine::bench::makeStreams(4 << 20)) {
        std::ofstream file(directory / stream.name, std::ios::binary);
        // The flush is part of the test, since a full disk may show only when buffered bytes are
        // written out.
        if (!file.write(stream.bytes.data(), static_cast<std::streamsize>(stream.bytes.size())).flush()) {
            std::fprintf(stderr, "make-streams: cannot write %s\n", (directory / stream.name).c_str());
            return 1;
        }
    }
}
