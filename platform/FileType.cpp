#include "platform/FileType.h"

#include <QMimeDatabase>

namespace platform {

FileType::FileType(const std::filesystem::path& file)
    : type_(
          std::make_shared<const QMimeType>(QMimeDatabase().mimeTypeForFile(QString::fromStdString(file)))) {}

bool FileType::is(const char* mimeType) const {
    return type_->inherits(QString::fromLatin1(mimeType));
}

} // namespace platform
