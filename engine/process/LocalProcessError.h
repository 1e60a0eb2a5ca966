#pragma once

#include <cstdint>
#include <string>

namespace cobaltine {

/// Why a child could not be started or written to.
struct LocalProcessError {
    enum class Kind : std::uint8_t {
        forkFailed,
        writeChannelFailed, ///< the child had started, and was ended again
        writeFailed,        ///< after `bytesWritten` bytes
        descriptorDuplicationFailed,
        alreadyRunning,
        notRunning,
    };

    Kind kind;
    int code = 0; ///< an errno, where there is one
    std::size_t bytesWritten = 0;

    bool operator==(const LocalProcessError&) const = default;
};

/// As a person sees it: "forkFailed(2)", "writeFailed(code: 5, bytesWritten: 0)", "notRunning".
std::string description(const LocalProcessError& error);

} // namespace cobaltine
