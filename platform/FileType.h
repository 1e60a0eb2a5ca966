#pragma once

#include <filesystem>
#include <memory>

class QMimeType;

namespace platform {

/// What a file is, by its name and, where that says little, by its content.
class FileType {
  public:
    explicit FileType(const std::filesystem::path& file);

    /// Whether it is of a MIME type or of one derived from that.
    bool is(const char* mimeType) const;

  private:
    std::shared_ptr<const QMimeType> type_;
};

} // namespace platform
