/*
 * Wraps Qt's image reader around bytes in memory and counts the wrappers alive, so that the end of
 * the program can wait for them. Each constructor enters the count and each destructor leaves it;
 * once the end has begun, entering fails and the object answers every call with nothing. Count and
 * flag are shared by all threads under one mutex.
 */
#include "platform/images/ReaderOfQt.h"

#include <algorithm>
#include <condition_variable>
#include <cstdlib>
#include <mutex>

namespace platform {

namespace {

constexpr int largestPictureInMegabytes = 512;

/// Who reads at the moment. Never destroyed.
struct Readers {
    std::mutex mutex;
    std::condition_variable left;
    int count = 0;
    bool isOver = false;
};

Readers& readers() {
    // Runs once, at the first reader: Qt's limit applies to the whole process. Exit handlers run
    // in reverse order, so this wait comes before the cleanup of what was registered earlier.
    static Readers& all = [] -> Readers& {
        auto* made = new Readers;
        QImageReader::setAllocationLimit(largestPictureInMegabytes);
        std::atexit([] {
            std::unique_lock lock(readers().mutex);
            readers().isOver = true;
            readers().left.wait(lock, [] { return readers().count == 0; });
        });
        return *made;
    }();
    return all;
}

bool enter() {
    const std::lock_guard lock(readers().mutex);
    // Flag and count change under the same lock, so nobody can slip in once the exit handler has
    // seen a count of 0.
    if (readers().isOver) return false;
    ++readers().count;
    return true;
}

void leave() {
    const std::lock_guard lock(readers().mutex);
    --readers().count;
    readers().left.notify_all();
}

const char* nameForQt(PictureFormat format) {
    // In the order of `PictureFormat`, whose value is the index.
    constexpr const char* names[] = {"png", "jpeg", "gif", "tiff", "bmp", "webp", "ico", "icns"};
    return names[static_cast<std::size_t>(format)];
}

} // namespace

// `isAllowed_` is declared first, so the count is entered before any Qt member is made. The bytes
// are not copied: `file` has to outlive this object.
ReaderOfQt::ReaderOfQt(std::span<const std::uint8_t> file, PictureFormat format)
    : isAllowed_(enter()),
      bytes_(QByteArray::fromRawData(reinterpret_cast<const char*>(file.data()),
                                     static_cast<qsizetype>(file.size()))),
      buffer_(&bytes_) {
    if (!isAllowed_) return;
    buffer_.open(QIODevice::ReadOnly);
    reader_.setAutoDetectImageFormat(false);
    reader_.setFormat(nameForQt(format));
    reader_.setDevice(&buffer_);
    // Qt leaves the orientation alone, or `turnedUpright` would apply it a second time.
    reader_.setAutoTransform(false);
}

ReaderOfQt::~ReaderOfQt() {
    if (!isAllowed_) return;
    reader_.setDevice(nullptr); // lets the plugin go while the libraries are there
    leave();
}

bool ReaderOfQt::complete(PictureHeader& header) {
    if (!isAllowed_) return false;
    const QSize size = reader_.size();
    if (size.isEmpty()) return false;
    header.width = size.width();
    header.height = size.height();
    const QImage::Format format = reader_.imageFormat();
    // Where Qt can't tell the format, the value in the header stays. 64 bits give 8 bytes; 24 bits
    // give 3, raised to 4.
    if (format != QImage::Format_Invalid)
        header.bytesPerPixel =
            std::max<std::int64_t>(4, (QImage::toPixelFormat(format).bitsPerPixel() + 7) / 8);
    return true;
}

QImage ReaderOfQt::read(QSize size) {
    if (!isAllowed_) return {};
    if (!size.isEmpty()) reader_.setScaledSize(size);
    return reader_.read();
}

} // namespace platform
