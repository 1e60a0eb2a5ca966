#include "platform/File.h"

#include "platform/Descriptor.h"
#include "platform/Uuid.h"

#include <cerrno>
#include <chrono>
#include <fcntl.h>
#include <sys/stat.h>

namespace platform {

namespace {

std::error_code lastError() {
    return {errno, std::generic_category()};
}

bool writeAll(int file, std::string_view content) {
    while (!content.empty()) {
        const ssize_t written = write(file, content.data(), content.size());
        if (written < 0 && errno != EINTR) return false;
        if (written > 0) content.remove_prefix(static_cast<std::size_t>(written));
    }
    return true;
}

/// Where links lead from there, also when nothing is there yet. People keep a file in another folder that
/// way.
std::filesystem::path behindLinks(std::filesystem::path path) {
    constexpr int mostLinks = 40; // as Linux counts, so that a circle ends
    for (int link = 0; link < mostLinks; ++link) {
        std::error_code isNoLink;
        const auto target = std::filesystem::read_symlink(path, isNoLink);
        if (isNoLink) break;
        path = path.parent_path() / target;
    }
    return path;
}

/// Makes the renaming itself outlast a power cut. The file is in place already, so a failure changes nothing.
void syncFolder(const std::filesystem::path& folder) {
    const Descriptor opened(open(folder.empty() ? "." : folder.c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC));
    if (opened) fsync(opened.get());
}

} // namespace

std::expected<std::string, std::error_code> readFile(const std::filesystem::path& path) {
    const Descriptor file(open(path.c_str(), O_RDONLY | O_CLOEXEC));
    if (!file) return std::unexpected(lastError());
    std::string content;
    char buffer[16384];
    for (;;) {
        const ssize_t count = read(file.get(), buffer, sizeof buffer);
        if (count == 0) return content;
        if (count > 0) content.append(buffer, static_cast<std::size_t>(count));
        if (count < 0 && errno != EINTR) return std::unexpected(lastError());
    }
}

std::expected<void, std::error_code> replaceFile(const std::filesystem::path& name,
                                                 std::string_view content) {
    const std::filesystem::path path = behindLinks(name);
    std::filesystem::path draft = path;
    draft += "." + Uuid::random().text();
    const Descriptor file(open(draft.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, 0600));
    if (!file) return std::unexpected(lastError());

    if (!writeAll(file.get(), content) || fsync(file.get()) != 0 ||
        rename(draft.c_str(), path.c_str()) != 0) {
        const std::error_code error = lastError();
        unlink(draft.c_str());
        return std::unexpected(error);
    }
    syncFolder(path.parent_path());
    return {};
}

std::expected<void, std::error_code> setDamagedFileAside(const std::filesystem::path& name) {
    using std::chrono::milliseconds;
    const auto now = std::chrono::system_clock::now().time_since_epoch();
    const std::filesystem::path path = behindLinks(name);
    std::filesystem::path aside = path;
    aside += ".damaged-" + std::to_string(std::chrono::round<milliseconds>(now).count());
    std::error_code error;
    std::filesystem::rename(path, aside, error);
    if (error && error != std::errc::no_such_file_or_directory) return std::unexpected(error);
    return {};
}

} // namespace platform
