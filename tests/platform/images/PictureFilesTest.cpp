#include "platform/Base64.h"
#include "platform/images/Picture.h"
#include "platform/images/ScaledPicture.h"

#include <QBuffer>
#include <QImage>
#include <QImageWriter>
#include <array>
#include <atomic>
#include <cmath>
#include <cstdlib>
#include <gtest/gtest.h>
#include <string>
#include <thread>

using namespace platform;

namespace {

using File = std::vector<std::uint8_t>;
using Color = std::array<int, 4>;

constexpr Color red{255, 0, 0, 255};
constexpr Color blue{0, 0, 255, 255};

/// Red to the left, blue to the right.
QImage flag() {
    QImage image(32, 16, QImage::Format_RGB32);
    image.fill(Qt::red);
    for (int y = 0; y < 16; ++y)
        for (int x = 16; x < 32; ++x) image.setPixelColor(x, y, Qt::blue);
    return image;
}

File encoded(const QImage& image, const char* format, bool isProgressive = false) {
    QByteArray bytes;
    QBuffer buffer(&bytes);
    buffer.open(QIODevice::WriteOnly);
    QImageWriter writer(&buffer, format);
    writer.setQuality(100);
    writer.setProgressiveScanWrite(isProgressive);
    EXPECT_TRUE(writer.write(image)) << format;
    return {bytes.begin(), bytes.end()};
}

File decodedText(std::string_view base64) {
    return *base64Decoded(base64);
}

std::string number(std::uint32_t value, int length) {
    std::string bytes;
    for (int i = 0; i < length; ++i) bytes += static_cast<char>(value >> 8 * i);
    return bytes;
}

/// An EXIF segment with an orientation and a density of so many dots in a centimetre.
std::string exif(std::uint32_t orientation, std::uint32_t dots) {
    const auto tag = [](std::uint32_t name, std::uint32_t type, std::uint32_t value) {
        return number(name, 2) + number(type, 2) + number(1, 4) + number(value, 4);
    };
    const std::string tags = number(4, 2) + tag(0x112, 3, orientation) + tag(0x11A, 5, 62) +
                             tag(0x11B, 5, 62) + tag(0x128, 3, 3) + number(0, 4);
    const std::string content = std::string("Exif\0\0", 6) + "II*" + std::string(1, '\0') + number(8, 4) +
                                tags + number(dots, 4) + number(1, 4);
    const std::size_t length = content.size() + 2;
    return std::string("\xFF\xE1") + static_cast<char>(length >> 8) + static_cast<char>(length) + content;
}

/// Puts a segment behind the start of a JPEG, and takes the density out of the one that Qt writes.
File photo(const std::string& segment) {
    File file = encoded(flag(), "jpeg");
    file[13] = 0;
    file.insert(file.begin() + 2, segment.begin(), segment.end());
    return file;
}

/// An ICNS file with one picture.
File icon(const File& picture) {
    std::string file = "icns" + std::string(4, '\0') + "ic07";
    const std::size_t length = picture.size() + 8;
    for (int shift = 24; shift >= 0; shift -= 8) file += static_cast<char>(length >> shift);
    File whole(file.begin(), file.end());
    whole.insert(whole.end(), picture.begin(), picture.end());
    return whole;
}

Color colorAt(const Picture& picture, std::int64_t x, std::int64_t y) {
    const std::uint8_t* pixel = &picture.rgba[static_cast<std::size_t>((y * picture.width + x) * 4)];
    return {pixel[0], pixel[1], pixel[2], pixel[3]};
}

/// JPEG keeps colours only nearly.
bool isNearly(const Color& one, const Color& other) {
    return std::ranges::equal(one, other, [](int a, int b) { return std::abs(a - b) <= 6; });
}

} // namespace

TEST(PictureFiles, areReadInEveryFormat) {
    for (const char* format : {"png", "jpeg", "tiff", "bmp", "webp", "ico", "icns"}) {
        const bool isIcon = std::string_view(format) == "icns";
        const File file = encoded(isIcon ? flag().scaled(32, 32) : flag(), format);
        const auto header = readPictureHeader(file);
        ASSERT_TRUE(header) << format;
        if (!isIcon)
            EXPECT_EQ(std::pair(header->width, header->height), std::pair(std::int64_t{32}, std::int64_t{16}))
                << format;
        const auto picture = decodePicture(file, *header);
        ASSERT_TRUE(picture) << format;
        EXPECT_EQ(picture->width, 32) << format;
        EXPECT_TRUE(isNearly(colorAt(*picture, 2, 8), red)) << format;
        EXPECT_TRUE(isNearly(colorAt(*picture, 29, 8), blue)) << format;
    }
    // No writer makes this one.
    const File gif =
        decodedText("R0lGODlhIAAQAPAAAP8AAAAA/yH5BAAAAAAALAAAAAAgABAAAAIrhI8Jwe0flDywtjmtxVJXrngQmIgP"
                    "iZgOSqkMa7gvLEe0DC/47ea1v2PVCgA7");
    const auto picture = decodePicture(gif, *readPictureHeader(gif));
    ASSERT_TRUE(picture);
    EXPECT_EQ(colorAt(*picture, 31, 15), blue);
    EXPECT_FALSE(readPictureHeader(decodedText("PHN2Zy8+"))); // <svg/>
    EXPECT_FALSE(readPictureHeader(File()));
}

TEST(PictureFiles, tellTheirDensity) {
    const auto density = [](const File& file) {
        const auto header = readPictureHeader(file);
        return std::pair(header->dotsPerInchX, header->dotsPerInchY);
    };
    QImage image = flag();
    image.setDotsPerMeterX(5669);
    image.setDotsPerMeterY(11339);
    EXPECT_EQ(density(encoded(image, "png")), std::pair(144.0, 288.0));
    EXPECT_EQ(density(photo("")), std::pair(72.0, 72.0)) << "one that has none";
    EXPECT_EQ(density(photo(exif(1, 100))), std::pair(254.0, 254.0));
    EXPECT_EQ(density(photo(exif(1, 100'000))), std::pair(72.0, 72.0)) << "an impossible one";
}

TEST(PictureFiles, areTurnedUpright) {
    const Color firstPixels[] = {red, blue, blue, red, red, red, blue, blue};
    for (int orientation = 1; orientation <= 8; ++orientation) {
        const File file = photo(exif(static_cast<std::uint32_t>(orientation), 28));
        const auto header = readPictureHeader(file);
        ASSERT_EQ(header->orientation, orientation);
        const auto picture = decodePicture(file, *header, {.isUpright = true});
        EXPECT_EQ(picture->width, orientation < 5 ? 32 : 16) << orientation;
        EXPECT_TRUE(isNearly(colorAt(*picture, 2, 2), firstPixels[orientation - 1])) << orientation;
        EXPECT_EQ(decodePicture(file, *header)->width, 32) << "as it is stored";
    }
}

TEST(PictureFiles, keepTheirColoursWhereTheyAreTranslucent) {
    QImage image(2, 1, QImage::Format_ARGB32);
    image.setPixelColor(0, 0, QColor(255, 0, 0, 128));
    image.setPixelColor(1, 0, QColor(9, 9, 9, 0));
    const File file = encoded(image, "png");
    const auto picture = decodePicture(file, *readPictureHeader(file));
    EXPECT_EQ(picture->rgba, (File{255, 0, 0, 128, 0, 0, 0, 0}));
}

TEST(PictureFiles, mayNotPassOverThemselvesForever) {
    File file = encoded(flag(), "jpeg", true);
    const auto header = readPictureHeader(file);
    ASSERT_TRUE(header && header->isProgressive);
    const std::string scanMark = "\xFF\xDA";
    const auto scan = std::find_end(file.begin(), file.end(), scanMark.begin(), scanMark.end(),
                                    [](std::uint8_t a, char b) { return a == static_cast<std::uint8_t>(b); });
    const File last(scan, file.end() - 2);
    File repeated(file.begin(), file.end() - 2);
    for (int i = 0; i < 100; ++i) repeated.insert(repeated.end(), last.begin(), last.end());
    EXPECT_FALSE(readPictureHeader(repeated));
}

TEST(PictureFiles, mayNotBringTextsWithoutEnd) {
    const std::string text = std::string("\0\0\0\4zTXta\0\0x", 12) + "sums";
    const auto withTexts = [&](File file, std::size_t end, int count) {
        for (int i = 0; i < count; ++i)
            file.insert(file.end() - static_cast<std::ptrdiff_t>(end), text.begin(), text.end());
        return file;
    };
    const File png = encoded(flag(), "png");
    EXPECT_TRUE(readPictureHeader(withTexts(png, 12, 5)));
    EXPECT_FALSE(readPictureHeader(withTexts(png, 12, 21)));
    EXPECT_FALSE(readPictureHeader(icon(withTexts(png, 12, 21))));
}

TEST(PictureFiles, mayNotHideLargePicturesInIcons) {
    EXPECT_TRUE(readPictureHeader(icon(encoded(flag().scaled(1024, 1024), "png"))));
    EXPECT_FALSE(readPictureHeader(icon(encoded(flag().scaled(1025, 1), "png"))));
}

/// A reader copies the values of all tags, also where these are the same bytes of the file.
TEST(PictureFiles, mayNotFillTheMemoryWithTheirTags) {
    const auto tiff = [](std::uint32_t length) {
        const auto tag = [](std::uint32_t name, std::uint32_t type, std::uint32_t count,
                            std::uint32_t value) {
            return number(name, 2) + number(type, 2) + number(count, 4) + number(value, 4);
        };
        std::string file = "II*" + std::string(1, '\0') + number(8, 4) + number(12, 2) + tag(256, 4, 1, 4) +
                           tag(257, 4, 1, 4) + tag(258, 3, 1, 8) + tag(259, 3, 1, 1) + tag(262, 3, 1, 1) +
                           tag(273, 4, 1, 300) + tag(277, 3, 1, 1) + tag(278, 4, 1, 4) + tag(279, 4, 1, 16);
        for (std::uint32_t name = 40'000; name < 40'003; ++name) file += tag(name, 7, length, 100);
        file.resize(400);
        return File(file.begin(), file.end());
    };
    EXPECT_TRUE(readPictureHeader(tiff(50)));
    EXPECT_FALSE(readPictureHeader(tiff(200)));
}

TEST(PictureFiles, areReducedToTheMeanOfTheirPixels) {
    const Picture picture{
        .width = 4, .height = 1, .rgba = {255, 0, 0, 255, 0, 0, 0, 255, 0, 0, 255, 255, 9, 9, 9, 0}};
    const Bitmap same = bitmapOf(picture, 10, 10);
    EXPECT_EQ(same.width(), 4);
    EXPECT_EQ(same.row(0)[0], 0xFFFF0000);
    EXPECT_EQ(same.row(0)[3], 0u);
    const Bitmap half = bitmapOf(picture, 2, 10);
    EXPECT_EQ(half.width(), 2);
    EXPECT_EQ(half.row(0)[0], 0xFF800000);
    EXPECT_EQ(half.row(0)[1], 0x80000080) << "what can't be seen has no colour to give";
}

/// Threads that read pictures may be left when a program ends.
TEST(PictureFilesDeathTest, mayBeUnderWayWhenTheProgramEnds) {
    testing::GTEST_FLAG(death_test_style) = "threadsafe";
    const auto endAmidPictures = [] {
        static std::atomic<int> begun = 0;
        static const File& file = *new File(encoded(flag().scaled(1000, 1000), "png"));
        for (int i = 0; i < 4; ++i)
            std::thread([] {
                while (true) {
                    if (const auto header = readPictureHeader(file)) decodePicture(file, *header);
                    ++begun;
                }
            }).detach();
        while (begun < 8) std::this_thread::yield();
        std::exit(0);
    };
    for (int i = 0; i < 5; ++i) EXPECT_EXIT(endAmidPictures(), testing::ExitedWithCode(0), "");
}
