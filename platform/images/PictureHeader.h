#pragma once

#include <cstdint>
#include <optional>
#include <span>

namespace platform {

enum class PictureFormat : std::uint8_t { png, jpeg, gif, tiff, bmp, webp, ico, icns };

/// What the bytes of a picture file say about it before anything is decoded.
struct PictureHeader {
    PictureFormat format = PictureFormat::png;
    std::int64_t width = 0; ///< in pixels, as stored; 0 where only decoding tells
    std::int64_t height = 0;
    std::int64_t bytesPerPixel = 4; ///< at least 4
    int orientation = 1; ///< as EXIF counts: 1 is upright, from 5 on width and height change places
    double dotsPerInchX = 72;
    double dotsPerInchY = 72;
    bool isProgressive = false;

    bool isTurned() const { return orientation >= 5; }
};

/// Nothing for a type that isn't read here, for a damaged header, and for a file that would keep its reader
/// busy or fill the memory, whatever the picture's size.
std::optional<PictureHeader> readPictureHeader(std::span<const std::uint8_t> file);

/// The part of an icon file that holds its first picture as a file of its own; else the file itself.
std::span<const std::uint8_t> pictureInFile(std::span<const std::uint8_t> file);

} // namespace platform
