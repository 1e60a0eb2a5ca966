/*
 * Recognises a picture file by its first bytes and gathers size, orientation and density without
 * decoding pixels. `readPictureHeader` first cuts a PNG out of an ICO, then walks the blocks of
 * the format found, filling one header in place. PNG and ICNS are answered from the bytes alone;
 * the other formats get their size from `ReaderOfQt` at the end. The walkers read through
 * `Numbers`, so an offset beyond the end yields zeros, and they refuse files that would cost a
 * reader too much.
 */
#include "platform/images/PictureHeader.h"

#include "platform/images/ReaderOfQt.h"

#include <algorithm>
#include <cmath>
#include <string_view>

namespace platform {

namespace {

using File = std::span<const std::uint8_t>;

// Readers do more than anybody asks for, and a small file can make that take very long.
constexpr int mostScans = 100;
constexpr int mostPackedTexts = 20;

/// Numbers in a file; those beyond its end are 0.
struct Numbers {
    File file;
    bool isLittleEndian = false;

    std::uint32_t byte(std::size_t at) const { return at < file.size() ? file[at] : 0; }
    // The bytes 01 02 give 258, or 513 when little-endian; `four` joins two such halves in the
    // same order.
    std::uint32_t two(std::size_t at) const {
        return isLittleEndian ? byte(at + 1) << 8 | byte(at) : byte(at) << 8 | byte(at + 1);
    }
    std::uint32_t four(std::size_t at) const {
        return isLittleEndian ? two(at + 2) << 16 | two(at) : two(at) << 16 | two(at + 2);
    }
};

bool hasAt(File file, std::size_t at, std::string_view text) {
    // The first test keeps the subtraction from wrapping. The cast below matters where `char` is
    // signed: there 0x89 would be -119 and never equal the byte 137.
    return at <= file.size() && file.size() - at >= text.size() &&
           std::equal(text.begin(), text.end(), file.begin() + static_cast<std::ptrdiff_t>(at),
                      [](char one, std::uint8_t other) { return static_cast<std::uint8_t>(one) == other; });
}

// The literals are string views because some signatures contain zero bytes, at which a plain C
// string would end.
std::optional<PictureFormat> formatOf(File file) {
    using namespace std::string_view_literals;
    if (hasAt(file, 0, "\x89PNG\r\n\x1A\n"sv)) return PictureFormat::png;
    if (hasAt(file, 0, "\xFF\xD8\xFF"sv)) return PictureFormat::jpeg;
    if (hasAt(file, 0, "GIF87a"sv) || hasAt(file, 0, "GIF89a"sv)) return PictureFormat::gif;
    if (hasAt(file, 0, "II*\0"sv) || hasAt(file, 0, "MM\0*"sv)) return PictureFormat::tiff;
    if (hasAt(file, 0, "BM"sv)) return PictureFormat::bmp;
    // RIFF is a container for other kinds of data too, so the name behind its four-byte size has
    // to match as well.
    if (hasAt(file, 0, "RIFF"sv) && hasAt(file, 8, "WEBP"sv)) return PictureFormat::webp;
    if (hasAt(file, 0, "\0\0\1\0"sv)) return PictureFormat::ico;
    if (hasAt(file, 0, "icns"sv)) return PictureFormat::icns;
    return std::nullopt;
}

double usableDensity(double dotsPerInch) {
    // Negated so that NaN fails too. A missing density arrives as 0 and becomes 72.
    if (!(dotsPerInch >= 1 && dotsPerInch <= 72'000)) return 72;
    // PNG files count whole dots in a metre, which makes 143.99 of 144 and would blur the picture.
    constexpr double halfDotInMetre = 0.0127;
    // 5669 dots in a metre are 143.9926 in an inch, 0.0074 from 144, and become 144; 150.5 is half
    // a dot away and stays.
    const double whole = std::round(dotsPerInch);
    return std::abs(dotsPerInch - whole) <= halfDotInMetre ? whole : dotsPerInch;
}

// The factor turns the file's unit into inches: 0.0254 for dots in a metre, 2.54 for a centimetre,
// 1 for an inch. Each axis is judged by itself.
void setDensity(PictureHeader& header, double x, double y, double unitsPerInch) {
    header.dotsPerInchX = usableDensity(x * unitsPerInch);
    header.dotsPerInchY = usableDensity(y * unitsPerInch);
}

/// Orientation and density as TIFF files begin with them, and EXIF blocks in other files.
void readTiffTags(File tiff, PictureHeader& header, bool withDensity) {
    const Numbers numbers{tiff, hasAt(tiff, 0, "II")};
    // The directory is a two-byte count followed by entries of 12 bytes: tag, type, number of
    // values, and the value or its offset. An offset beyond the end reads a count of 0, and no
    // count exceeds 65535, so the loop is bounded.
    const std::size_t directory = numbers.four(4);
    double density[] = {0, 0};
    std::uint32_t unit = 2;
    for (std::size_t entry = 0; entry < numbers.two(directory); ++entry) {
        const std::size_t at = directory + 2 + 12 * entry;
        const std::uint32_t tag = numbers.two(at);
        const std::size_t value = numbers.four(at + 8);
        if (tag == 0x112) {
            // A short value sits in the first two bytes of its field in either byte order; reading
            // four would be wrong for big-endian files.
            const std::uint32_t orientation = numbers.two(at + 8);
            if (orientation >= 1 && orientation <= 8) header.orientation = static_cast<int>(orientation);
        } else if (tag == 0x11A || tag == 0x11B) {
            // A density is a fraction stored elsewhere, numerator first: 300 and 1 give 300. A
            // divisor of 0 counts as no density.
            const double divisor = numbers.four(value + 4);
            density[tag - 0x11A] = divisor > 0 ? numbers.four(value) / divisor : 0;
        } else if (tag == 0x128) {
            unit = numbers.two(at + 8);
        }
    }
    // Unit 1 means that the numbers give only a ratio, so the density stays as it was. Unit 3 is
    // the centimetre; 2, the inch, is also assumed when the tag is absent.
    if (withDensity && unit != 1) setDensity(header, density[0], density[1], unit == 3 ? 2.54 : 1);
}

/// The channels of a PNG's colour type when the depth goes with it.
std::optional<std::uint32_t> pngChannels(std::uint32_t colorType, std::uint32_t depth) {
    const bool isWhole = depth == 8 || depth == 16;
    const bool isSmall = depth == 1 || depth == 2 || depth == 4;
    switch (colorType) {
    case 0: return isWhole || isSmall ? std::optional(1u) : std::nullopt;
    case 2: return isWhole ? std::optional(3u) : std::nullopt;
    // A palette index has at most 8 bits, so 16 is refused here.
    case 3: return depth == 8 || isSmall ? std::optional(1u) : std::nullopt;
    case 4: return isWhole ? std::optional(2u) : std::nullopt;
    case 6: return isWhole ? std::optional(4u) : std::nullopt;
    default: return std::nullopt;
    }
}

/// Texts in a PNG, each of which its reader unpacks to as much as 8 MB.
int countPackedTexts(File png) {
    const Numbers numbers{png};
    int count = 0;
    // Starts behind the signature; 12 stands for a chunk's length, type and checksum. The length
    // is widened before the sum, as 0xFFFFFFFF + 12 in 32 bits would wrap to 11. Unlike the loop
    // in `readPng`, this goes on past the pixel data, where texts may also stand.
    for (std::size_t at = 8; at + 8 < png.size(); at += 12 + std::size_t{numbers.four(at)})
        if (hasAt(png, at + 4, "zTXt") || hasAt(png, at + 4, "iTXt")) ++count;
    return count;
}

bool readPng(File file, PictureHeader& header) {
    const Numbers numbers{file};
    // 33 bytes are the signature of 8 and the IHDR chunk of 25, of which 13 are content. The fixed
    // offsets below rely on it.
    if (file.size() < 33 || numbers.four(8) != 13 || !hasAt(file, 12, "IHDR")) return false;
    if (countPackedTexts(file) > mostPackedTexts) return false;
    header.width = numbers.four(16);
    header.height = numbers.four(20);
    const std::uint32_t depth = numbers.byte(24);
    const auto channels = pngChannels(numbers.byte(25), depth);
    if (!channels) return false;
    // Rounded up to whole bytes: four channels of 16 bits take 8, and one of 1 bit takes 1, which
    // the minimum raises to 4.
    header.bytesPerPixel = std::max<std::int64_t>(4, (*channels * depth + 7) / 8);

    // Ends at the first pixel data, so a density or orientation behind it is not seen.
    for (std::size_t at = 33; at + 8 < file.size() && !hasAt(file, at + 4, "IDAT");) {
        const std::size_t length = numbers.four(at);
        const File content = file.subspan(at + 8, std::min(length, file.size() - at - 8));
        constexpr double metersPerInch = 0.0254;
        if (hasAt(file, at + 4, "pHYs") && numbers.byte(at + 16) == 1)
            setDensity(header, numbers.four(at + 8), numbers.four(at + 12), metersPerInch);
        // Takes only the orientation; the density of a PNG comes from pHYs alone.
        if (hasAt(file, at + 4, "eXIf")) readTiffTags(content, header, false);
        at += 12 + length;
    }
    return true;
}

bool isStartOfFrame(std::uint8_t marker) {
    // C4, C8 and CC lie within the range but are no frames: Huffman tables, a reserved marker and
    // settings for arithmetic coding.
    return marker >= 0xC0 && marker <= 0xCF && marker != 0xC4 && marker != 0xC8 && marker != 0xCC;
}

/// Where the data of a scan end: at a marker that is neither stuffing nor a restart.
std::size_t endOfScan(File file, std::size_t at) {
    for (; at + 1 < file.size(); ++at) {
        at = static_cast<std::size_t>(
            std::find(file.begin() + static_cast<std::ptrdiff_t>(at), file.end(), std::uint8_t{0xFF}) -
            file.begin());
        // A lone FF at the end, or none found at all, counts as the end of the picture. In FF 00
        // 12 FF D9 the stuffed FF at 0 is passed over and 3 is returned.
        const std::uint8_t next = at + 1 < file.size() ? file[at + 1] : 0xD9;
        if (next != 0 && next != 0xFF && (next < 0xD0 || next > 0xD7)) return at;
    }
    return file.size();
}

bool readJpeg(File file, PictureHeader& header) {
    const Numbers numbers{file};
    bool hasDensity = false;
    int scans = 0;
    for (std::size_t at = 2; at + 4 <= file.size() && file[at] == 0xFF;) {
        const std::uint8_t marker = file[at + 1];
        // Markers may be preceded by any number of FF as filling.
        if (marker == 0xFF) {
            ++at;
            continue;
        }
        if (marker == 0xD9) break;
        // These markers stand alone; the two bytes after them are no length.
        if (marker == 0x01 || (marker >= 0xD0 && marker <= 0xD8)) {
            at += 2;
            continue;
        }
        const std::size_t length = numbers.two(at + 2);
        // The length counts its own two bytes, so a smaller one is damaged and would make `length
        // - 2` wrap.
        if (length < 2) break;
        const File content = file.subspan(at + 4, std::min(length - 2, file.size() - at - 4));
        // Only the first frame with a width counts. Its size is written again by `complete`, but
        // `isProgressive` is learned only here.
        if (isStartOfFrame(marker) && header.width == 0) {
            header.height = numbers.two(at + 5);
            header.width = numbers.two(at + 7);
            // True for C2, C6, CA and CE, the progressive kinds.
            header.isProgressive = (marker & 3) == 2;
        } else if (marker == 0xE0 && hasAt(content, 0, std::string_view("JFIF\0", 5))) {
            const std::uint32_t unit = numbers.byte(at + 11);
            hasDensity = unit == 1 || unit == 2;
            if (hasDensity)
                setDensity(header, numbers.two(at + 12), numbers.two(at + 14), unit == 2 ? 2.54 : 1);
        } else if (marker == 0xE1 && hasAt(content, 0, std::string_view("Exif\0\0", 6))) {
            // A JFIF density with a unit wins over EXIF: it is kept when the EXIF block follows,
            // and overwrites it when it comes later.
            readTiffTags(content.subspan(6), header, !hasDensity);
        }
        at += 2 + length;
        if (marker != 0xDA) continue;
        if (++scans > mostScans) return false;
        // The length covers only the scan's heading; the packed data behind it have none and must
        // be searched for the next marker. The length may point beyond the file, hence the
        // minimum.
        at = endOfScan(file, std::min(at, file.size()));
    }
    return true;
}

/// Whether the values of a TIFF's tags lie on top of each other. Its reader copies them all, so a file of a
/// few megabytes could fill the memory.
bool hasOverlappingTags(File tiff) {
    const Numbers numbers{tiff, hasAt(tiff, 0, "II")};
    // Indexed by the type's number; unknown types count with the largest size, 8.
    constexpr std::uint8_t typeSizes[] = {0, 1, 1, 2, 4, 8, 1, 1, 2, 4, 8, 4, 8, 4};
    const std::size_t directory = numbers.four(4);
    std::uint64_t bytes = 0;
    for (std::size_t entry = 0; entry < numbers.two(directory); ++entry) {
        const std::size_t at = directory + 2 + 12 * entry;
        const std::uint32_t type = numbers.two(at + 2);
        const std::uint64_t size = type < std::size(typeSizes) ? typeSizes[type] : 8;
        bytes += size * numbers.four(at + 4);
    }
    // Values that claim more bytes than the file has can't all have their own place: in a file of
    // 1000 bytes, two tags of 200 four-byte values claim 1600. The sum stays below 2^51 and can't
    // overflow.
    return bytes > tiff.size();
}

/// Most pictures in an ICNS file are PNG files of their own, and any of them may be decoded.
bool hasSoundIcons(File icns) {
    constexpr std::int64_t longestSide = 1024;
    const Numbers numbers{icns};
    for (std::size_t at = 8; at + 8 < icns.size();) {
        // The length includes the heading of 8 bytes. Raising it to 8 keeps the walk moving at a
        // length of 0, and keeps the subtraction below from wrapping.
        const std::size_t length = std::max<std::size_t>(8, numbers.four(at + 4));
        const File icon = icns.subspan(at + 8, std::min(length, icns.size() - at) - 8);
        PictureHeader header;
        const bool isPng = formatOf(icon) == PictureFormat::png;
        // Entries that are not PNG pass unchecked. Each PNG fills a header of its own, so the
        // caller's keeps width 0.
        if (isPng && (!readPng(icon, header) || std::max(header.width, header.height) > longestSide))
            return false;
        at += length;
    }
    return true;
}

void readWebp(File file, PictureHeader& header) {
    const Numbers numbers{file, true};
    for (std::size_t at = 12; at + 8 < file.size();) {
        const std::size_t length = numbers.four(at + 4);
        File content = file.subspan(at + 8, std::min(length, file.size() - at - 8));
        if (hasAt(file, at, "EXIF")) {
            // The block may begin with the heading that JPEG files use; the offsets in the tags
            // count from behind it.
            if (hasAt(content, 0, std::string_view("Exif\0\0", 6))) content = content.subspan(6);
            readTiffTags(content, header, true);
        }
        // Chunks are padded to even length: one of 5 bytes takes 8 + 5 + 1 = 14.
        at += 8 + length + length % 2;
    }
}

} // namespace

File pictureInFile(File file) {
    if (formatOf(file) != PictureFormat::ico) return file;
    const Numbers numbers{file, true};
    // The first entry follows a heading of 6 bytes and holds the picture's length at 8 and its
    // offset at 12, which makes 14 and 18.
    const std::size_t length = numbers.four(14);
    const std::size_t start = numbers.four(18);
    if (start >= file.size()) return file;
    const File picture = file.subspan(start, std::min(length, file.size() - start));
    // Only a PNG can stand as a file of its own; for other content the reader needs the whole icon
    // file.
    return formatOf(picture) == PictureFormat::png ? picture : file;
}

std::optional<PictureHeader> readPictureHeader(File file) {
    // From here on an ICO that holds a PNG counts as a PNG, also in `header.format`.
    file = pictureInFile(file);
    const std::optional<PictureFormat> format = formatOf(file);
    if (!format) return std::nullopt;
    PictureHeader header{.format = *format};
    switch (*format) {
    case PictureFormat::png: return readPng(file, header) ? std::optional(header) : std::nullopt;
    case PictureFormat::jpeg:
        if (!readJpeg(file, header)) return std::nullopt;
        break;
    case PictureFormat::tiff:
        if (hasOverlappingTags(file)) return std::nullopt;
        readTiffTags(file, header, true);
        break;
    case PictureFormat::webp: readWebp(file, header); break;
    // The size stays 0, as only decoding tells which of the pictures is taken.
    case PictureFormat::icns: return hasSoundIcons(file) ? std::optional(header) : std::nullopt;
    default: break;
    }
    return ReaderOfQt(file, *format).complete(header) ? std::optional(header) : std::nullopt;
}

} // namespace platform
