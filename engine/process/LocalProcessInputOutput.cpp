// What passes between a child and its owner, and the small questions to the child's terminal.

#include "engine/process/LocalProcess.h"
#include "engine/process/PseudoTerminalHelpers.h"
#include "platform/Log.h"
#include "platform/Text.h"

#include <cerrno>
#include <cstring>
#include <fcntl.h>
#include <sys/stat.h>

namespace cobaltine {

using platform::Descriptor;

namespace {

/// Creates or replaces a file that only its owner may read; returns an errno.
int writeOwnerOnly(const std::string& path, Bytes bytes) {
    const Descriptor file(open(path.c_str(), O_WRONLY | O_CREAT | O_TRUNC | O_CLOEXEC, S_IRUSR | S_IWUSR));
    if (!file || fchmod(file.get(), S_IRUSR | S_IWUSR) != 0) return errno;
    while (!bytes.empty()) {
        const ssize_t count = write(file.get(), bytes.data(), bytes.size());
        if (count >= 0) {
            bytes = bytes.subspan(static_cast<std::size_t>(count));
        } else if (errno != EINTR) {
            return errno;
        }
    }
    return 0;
}

} // namespace

void LocalProcess::send(Bytes data, Completion completion) {
    const auto input = currentInput();
    if (!input) {
        completion(std::unexpected(LocalProcessError{LocalProcessError::Kind::notRunning}));
    } else if (data.empty()) {
        completion(0);
    } else {
        write(input, data, std::move(completion));
    }
}

void LocalProcess::send(Bytes data) {
    const auto input = currentInput();
    if (!input || data.empty()) return;
    write(input, data, [input](const std::expected<std::size_t, LocalProcessError>& result) {
        const bool isGivenUp = !result && result.error().code == ECANCELED; // nobody is left to read it
        if (result || isGivenUp || input->hasFailed.exchange(true)) return;
        platform::printLine(
            platform::formatted("Error writing data to the child, errno=%d", result.error().code));
    });
}

std::shared_ptr<LocalProcess::Input> LocalProcess::currentInput() {
    return session_.withLock(
        [](const Session& session) { return session.hasChild() ? session.input : nullptr; });
}

void LocalProcess::write(const std::shared_ptr<Input>& input, Bytes data, Completion completion) {
    input->channel.write(
        data, [completion = std::move(completion)](platform::WriteChannel::Result result) mutable {
            if (result.error == 0) {
                completion(result.written);
            } else {
                completion(std::unexpected(
                    LocalProcessError{LocalProcessError::Kind::writeFailed, result.error, result.written}));
            }
        });
}

void LocalProcess::ioPipelineDidRead(const TerminalIOPipeline& pipeline, Bytes batch) {
    std::string dumpPath;
    const bool isCurrent = session_.withLock([&](Session& session) {
        if (session.pipeline.get() != &pipeline) return false;
        if (session.loggingDirectory)
            dumpPath = *session.loggingDirectory + "/log-" + std::to_string(session.logFileCounter++);
        return true;
    });
    if (!isCurrent) return;
    if (!dumpPath.empty())
        if (const int error = writeOwnerOnly(dumpPath, batch))
            platform::printLine("Got error while logging data dump to " + dumpPath + ": " +
                                std::strerror(error));

    const auto deliver = [&] {
        if (const auto owner = delegate_.lock()) owner->dataReceived(batch);
    };
    if (delivery_ == Delivery::direct) {
        deliver();
    } else {
        dispatchQueue_->sync(deliver);
    }
}

void LocalProcess::ioPipelineDidFinish(const TerminalIOPipeline& pipeline) {
    session_.withLock([&](Session& session) {
        if (session.pipeline.get() == &pipeline) session.childfd = -1;
    });
}

void LocalProcess::setHostLogging(std::optional<std::string> directory) {
    session_.withLock([&](Session& session) {
        session.loggingDirectory = std::move(directory);
        session.logFileCounter = 0;
    });
}

// The system calls below are made with the lock held, so that the descriptor cannot be closed meanwhile.

bool LocalProcess::updateWindowSize(const winsize& size) {
    return session_.withLock([&](const Session& session) {
        return session.hasTerminal() && PseudoTerminalHelpers::setWinSize(session.childfd, size) == 0;
    });
}

std::optional<std::set<std::uint8_t>> LocalProcess::terminalControlBytesForPaste() {
    return session_.withLock([](const Session& session) -> std::optional<std::set<std::uint8_t>> {
        if (!session.hasTerminal()) return std::nullopt;
        return PseudoTerminalHelpers::terminalControlBytesForPaste(session.childfd);
    });
}

std::expected<Descriptor, LocalProcessError> LocalProcess::duplicatePrimaryDescriptor() {
    return session_.withLock([](const Session& session) -> std::expected<Descriptor, LocalProcessError> {
        if (!session.hasTerminal()) return Descriptor();
        Descriptor duplicate(fcntl(session.childfd, F_DUPFD_CLOEXEC, 0));
        if (duplicate) return duplicate;
        return std::unexpected(
            LocalProcessError{LocalProcessError::Kind::descriptorDuplicationFailed, errno});
    });
}

} // namespace cobaltine
