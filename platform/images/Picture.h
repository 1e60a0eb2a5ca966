#pragma once

#include "platform/images/PictureHeader.h"

#include <cstddef>
#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <vector>

namespace platform {

/// Pixels of four bytes: red, green, blue, and an alpha that the others are not multiplied with. The top row
/// comes first. A pixel without any alpha is all zero.
struct Picture {
    std::int64_t width = 0;
    std::int64_t height = 0;
    std::vector<std::uint8_t> rgba;

    bool operator==(const Picture&) const = default;
};

struct PictureDecoding {
    /// As the picture should be looked at, not as it is stored.
    bool isUpright = false;
    /// Where it is not 0, the longer side gets at most so many pixels.
    std::int64_t longestSide = 0;
};

/// Decodes a file whose header was read, on any thread. It takes as much time and memory as the header's size
/// says, so whoever has limits checks them first.
std::optional<Picture> decodePicture(std::span<const std::uint8_t> file, const PictureHeader& header,
                                     const PictureDecoding& decoding = {});

/// Writes the bytes as they are, 8 bits for each channel; false when the file can't be written.
bool writePng(const Picture& picture, const std::string& path);

} // namespace platform
