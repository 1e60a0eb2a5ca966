#include "engine/process/LocalProcessError.h"

#include "platform/Text.h"

namespace cobaltine {

std::string description(const LocalProcessError& error) {
    switch (error.kind) {
    case LocalProcessError::Kind::forkFailed: return platform::formatted("forkFailed(%d)", error.code);
    case LocalProcessError::Kind::writeChannelFailed:
        return platform::formatted("writeChannelFailed(%d)", error.code);
    case LocalProcessError::Kind::writeFailed:
        return platform::formatted("writeFailed(code: %d, bytesWritten: %zu)", error.code,
                                   error.bytesWritten);
    case LocalProcessError::Kind::descriptorDuplicationFailed:
        return platform::formatted("descriptorDuplicationFailed(%d)", error.code);
    case LocalProcessError::Kind::alreadyRunning: return "alreadyRunning";
    case LocalProcessError::Kind::notRunning: return "notRunning";
    }
    return {};
}

} // namespace cobaltine
