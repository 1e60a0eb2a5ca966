#include "engine/graphics/LocalImageFiles.h"

#include "platform/Descriptor.h"
#include "platform/Text.h"

#include <algorithm>
#include <cerrno>
#include <cstdlib>
#include <fcntl.h>
#include <memory>
#include <sys/mman.h>
#include <sys/stat.h>
#include <unistd.h>

namespace cobaltine {

namespace {

using platform::Descriptor;

std::optional<std::string> realPath(const std::string& path) {
    const std::unique_ptr<char, decltype(&std::free)> resolved(realpath(path.c_str(), nullptr), std::free);
    return resolved ? std::optional<std::string>(resolved.get()) : std::nullopt;
}

/// Reads rather than maps: whoever made the file may shorten it meanwhile.
std::optional<std::vector<std::uint8_t>> readRange(int file, std::int64_t from, std::int64_t to) {
    std::vector<std::uint8_t> bytes(static_cast<std::size_t>(to - from));
    std::size_t length = 0;
    while (length < bytes.size()) {
        const ssize_t count = pread(file, bytes.data() + length, bytes.size() - length,
                                    static_cast<off_t>(from + static_cast<std::int64_t>(length)));
        if (count < 0 && errno == EINTR) continue;
        if (count < 0) return std::nullopt;
        if (count == 0) break;
        length += static_cast<std::size_t>(count);
    }
    bytes.resize(length);
    return bytes;
}

std::optional<std::vector<std::uint8_t>> readPart(int file, std::int64_t size, const FilePart& part) {
    if (size > part.maximumBytes || size < part.offset || size - part.offset < part.size) return std::nullopt;
    return readRange(file, part.offset, part.size > 0 ? part.offset + part.size : size);
}

std::optional<std::vector<std::uint8_t>> readObject(int object, const FilePart& part,
                                                    std::optional<std::int64_t> expectedBytes) {
    struct stat status{};
    if (fstat(object, &status) != 0) return std::nullopt;
    const std::int64_t size = status.st_size;
    if (size < 1 || size > part.maximumBytes || size < expectedBytes.value_or(0)) return std::nullopt;
    const std::int64_t end = part.size > 0   ? std::min(part.offset + part.size, size)
                             : expectedBytes ? part.offset + *expectedBytes
                                             : size;
    if (part.offset >= end || end > size) return std::nullopt;
    return readRange(object, part.offset, end);
}

} // namespace

std::optional<std::string> resolvedImagePath(const std::string& path) {
    if (path.contains('\0') || !platform::isValidUtf8(path)) return std::nullopt;
    std::optional<std::string> resolved = realPath(path);
    if (!resolved || resolved->starts_with("/proc/") || resolved->starts_with("/sys/")) return std::nullopt;
    if (resolved->starts_with("/dev/") && !resolved->starts_with("/dev/shm/")) return std::nullopt;
    return resolved;
}

bool isTemporaryImage(const std::string& path, const std::string& trustedDirectory) {
    if (trustedDirectory.empty()) return false;
    std::optional<std::string> directory = realPath(trustedDirectory);
    struct stat status{};
    if (!directory || stat(directory->c_str(), &status) != 0 || !S_ISDIR(status.st_mode)) return false;
    if (!directory->ends_with('/')) *directory += '/';
    return path.starts_with(*directory) &&
           path.substr(path.rfind('/') + 1).starts_with("tty-graphics-protocol");
}

std::optional<std::vector<std::uint8_t>> readLocalImageFile(const std::string& path, const FilePart& part,
                                                            AfterReading after) {
    const Descriptor file(open(path.c_str(), O_RDONLY | O_NONBLOCK | O_NOFOLLOW | O_CLOEXEC));
    struct stat status{};
    if (!file || fstat(file.get(), &status) != 0 || !S_ISREG(status.st_mode)) return std::nullopt;
    auto bytes = readPart(file.get(), status.st_size, part);
    if (after == AfterReading::remove) unlink(path.c_str());
    return bytes;
}

std::optional<std::vector<std::uint8_t>> readSharedMemoryImage(const std::string& name, const FilePart& part,
                                                               std::optional<std::int64_t> expectedBytes) {
    const Descriptor object(shm_open(name.c_str(), O_RDONLY, 0));
    if (!object) return std::nullopt;
    auto bytes = readObject(object.get(), part, expectedBytes);
    shm_unlink(name.c_str());
    return bytes;
}

} // namespace cobaltine
