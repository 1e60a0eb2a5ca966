#pragma once

#include <cstdint>
#include <expected>
#include <optional>
#include <string>
#include <vector>

namespace cobaltine {

/// A part of a file; a size of 0 means all that follows.
struct FilePart {
    std::int64_t offset = 0;
    std::int64_t size = 0;
    std::int64_t maximumBytes = 0; ///< of the whole file
};

/// A path of a program as it really is. None when it doesn't exist or leads to where no images are.
std::optional<std::string> resolvedImagePath(const std::string& path);

/// Whether a resolved path is that of a temporary file which a program made to be read once.
bool isTemporaryImage(const std::string& path, const std::string& trustedDirectory);

enum class AfterReading { keep, remove };
std::optional<std::vector<std::uint8_t>> readLocalImageFile(const std::string& path, const FilePart& part,
                                                            AfterReading after);

/// Removes the object when it could be opened. `expectedBytes` is what a raw picture takes.
std::optional<std::vector<std::uint8_t>> readSharedMemoryImage(const std::string& name, const FilePart& part,
                                                               std::optional<std::int64_t> expectedBytes);

} // namespace cobaltine
