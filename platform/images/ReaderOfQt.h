#pragma once

#include "platform/images/PictureHeader.h"

#include <QBuffer>
#include <QByteArray>
#include <QImage>
#include <QImageReader>
#include <cstdint>
#include <span>

namespace platform {

/// Qt's reader for one picture, which it is told the format of: left to find that out by itself, it would
/// show the data to every plugin there is.
///
/// Threads that read pictures may outlive `main`, but not the libraries behind this. So the end of the
/// program waits for whoever is at it, and later readers find nothing.
class ReaderOfQt {
  public:
    ReaderOfQt(std::span<const std::uint8_t> file, PictureFormat format);
    ~ReaderOfQt();
    ReaderOfQt(const ReaderOfQt&) = delete;
    ReaderOfQt& operator=(const ReaderOfQt&) = delete;

    /// Adds what the header leaves open; false when the picture has no size.
    bool complete(PictureHeader& header);
    /// As stored; `size` scales it down when it is not empty.
    QImage read(QSize size);

  private:
    const bool isAllowed_;
    QByteArray bytes_;
    QBuffer buffer_;
    QImageReader reader_;
};

} // namespace platform
