/*
 * Turns a picture file into plain rows of RGBA bytes, and writes such rows as PNG. Decoding relies
 * on a header read before from the same file: its format picks the reader, its size gives the
 * reduced size and is compared with the result, and its orientation tells how to turn it.
 */
#include "platform/images/Picture.h"

#include "platform/images/ReaderOfQt.h"

#include <QImageWriter>
#include <QTransform>
#include <algorithm>

namespace platform {

namespace {

/// The size that brings the longer side down to the limit; empty when there is nothing to do.
QSize reducedSize(const PictureHeader& header, std::int64_t longestSide) {
    const std::int64_t longer = std::max(header.width, header.height);
    if (longestSide <= 0 || longer <= longestSide) return {};
    const auto reduced = [&](std::int64_t side) {
        // At least 1: with a limit of 100, 10000 x 2 becomes 100 x 1, where the division alone
        // gives 0.
        return static_cast<int>(std::max<std::int64_t>(1, side * longestSide / longer));
    };
    return {reduced(header.width), reduced(header.height)};
}

/// What EXIF calls the orientation, undone.
QImage turnedUpright(QImage image, int orientation) {
    const bool isMirrored = orientation == 2 || orientation == 4 || orientation == 5 || orientation == 7;
    if (isMirrored) image = image.mirrored(true, false);
    // Clockwise, after the mirroring: orientation 6 takes one turn, 5 is mirrored and takes three.
    // The index needs an orientation from 1 to 8, which is all that `readTiffTags` lets through.
    constexpr int quarterTurns[] = {0, 0, 2, 2, 3, 1, 1, 3};
    const int turns = quarterTurns[orientation - 1];
    return turns == 0 ? image : image.transformed(QTransform().rotate(90 * turns));
}

Picture pixelsOf(const QImage& image) {
    Picture picture{.width = image.width(), .height = image.height(), .rgba = {}};
    const std::size_t rowBytes = static_cast<std::size_t>(image.width()) * 4;
    picture.rgba.reserve(rowBytes * static_cast<std::size_t>(image.height()));
    for (int y = 0; y < image.height(); ++y) {
        const uchar* row = image.constScanLine(y);
        picture.rgba.insert(picture.rgba.end(), row, row + rowBytes);
    }
    if (image.hasAlphaChannel())
        for (std::size_t at = 0; at < picture.rgba.size(); at += 4)
            if (picture.rgba[at + 3] == 0) std::fill_n(picture.rgba.begin() + std::ptrdiff_t(at), 3, 0);
    return picture;
}

} // namespace

std::optional<Picture> decodePicture(std::span<const std::uint8_t> file, const PictureHeader& header,
                                     const PictureDecoding& decoding) {
    // The same cut as when the header was read; without it a PNG inside an ICO would not match
    // `header.format`.
    ReaderOfQt reader(pictureInFile(file), header.format);
    const QSize size = reducedSize(header, decoding.longestSide);
    QImage image = reader.read(size);
    if (image.isNull()) return std::nullopt;
    const bool hasToldSize = header.width > 0;
    // Limits are checked against the header's size, so a picture that was not to be reduced and
    // comes out different is refused. An ICNS header has width 0 and skips this.
    if (size.isEmpty() && hasToldSize && (image.width() != header.width || image.height() != header.height))
        return std::nullopt;
    if (decoding.isUpright) image = turnedUpright(std::move(image), header.orientation);
    image = std::move(image).convertToFormat(image.hasAlphaChannel() ? QImage::Format_RGBA8888
                                                                     : QImage::Format_RGBX8888);
    if (image.isNull()) return std::nullopt;
    return pixelsOf(image);
}

bool writePng(const Picture& picture, const std::string& path) {
    // Borrows the picture's bytes without a copy, so they have to stay until `write` returns.
    const QImage image(picture.rgba.data(), static_cast<int>(picture.width), static_cast<int>(picture.height),
                       static_cast<qsizetype>(picture.width * 4), QImage::Format_RGBA8888);
    return QImageWriter(QString::fromStdString(path), "png").write(image);
}

} // namespace platform
