#include "platform/File.h"

#include "platform/Descriptor.h"
#include "platform/Uuid.h"

#include <cerrno>
#include <chrono>
#include <cstdio>
#include <fcntl.h>
#include <linux/magic.h>
#include <sys/stat.h>
#include <sys/vfs.h>

namespace platform {

namespace fs = std::filesystem;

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

/// Makes the renaming itself outlast a power cut. The file is in place already, so a failure changes nothing.
void syncFolder(const fs::path& folder) {
    const Descriptor opened(open(folder.empty() ? "." : folder.c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC));
    if (opened) fsync(opened.get());
}

bool isMountPoint(const fs::path& folder) {
    struct statx status{};
    return statx(AT_FDCWD, folder.c_str(), 0, 0, &status) == 0 &&
           (status.stx_attributes & STATX_ATTR_MOUNT_ROOT);
}

/// Gives the file a second name, where the disk can, so that there is one at its place all the time.
bool keepBeside(const fs::path& path, fs::path& kept) {
    using std::chrono::milliseconds;
    auto stamp = std::chrono::round<milliseconds>(std::chrono::system_clock::now().time_since_epoch());
    for (;; ++stamp) {
        kept = path;
        kept += ".earlier-" + std::to_string(stamp.count());
        if (link(path.c_str(), kept.c_str()) == 0) return true;
        if (errno == EEXIST) continue; // from the same moment
        if (rename(path.c_str(), kept.c_str()) == 0) return true;
        kept.clear();
        return errno == ENOENT;
    }
}

fs::path newDraft(fs::path path) {
    path += "." + Uuid::random().text();
    return path;
}

bool isOnWindowsShare(int file) {
    struct statfs disk{};
    return fstatfs(file, &disk) == 0 && (disk.f_type == SMB2_SUPER_MAGIC || disk.f_type == CIFS_SUPER_MAGIC);
}

bool moveToFreePlace(const fs::path& from, const fs::path& to) {
    return renameat2(AT_FDCWD, from.c_str(), AT_FDCWD, to.c_str(), RENAME_NOREPLACE) == 0;
}

/// A Windows share lets nobody replace a file that is open anywhere, and Linux removes it in the attempt. It
/// can be moved.
bool replaceOnWindowsShare(const fs::path& path, const fs::path& draft) {
    const fs::path old = newDraft(path);
    if (!moveToFreePlace(path, old) && errno != ENOENT) return false;
    const bool isReplaced = moveToFreePlace(draft, path);
    const int error = errno;
    if (isReplaced)
        unlink(old.c_str());
    else
        moveToFreePlace(old, path);
    errno = error;
    return isReplaced;
}

} // namespace

std::expected<std::string, std::error_code> readFile(const fs::path& path) {
    const Descriptor file(open(path.c_str(), O_RDONLY | O_CLOEXEC));
    if (!file) return std::unexpected(lastError());
    // Linux may know an old length of a file that another machine has replaced, and sshfs ends it there.
    struct statx fresh{};
    statx(file.get(), "", AT_EMPTY_PATH | AT_STATX_FORCE_SYNC, STATX_SIZE, &fresh);
    std::string content;
    char buffer[16384];
    for (;;) {
        const ssize_t count = read(file.get(), buffer, sizeof buffer);
        if (count == 0) return content;
        if (count > 0) content.append(buffer, static_cast<std::size_t>(count));
        if (count < 0 && errno != EINTR) return std::unexpected(lastError());
    }
}

fs::path behindLinks(fs::path path) {
    constexpr int mostLinks = 40; // as Linux counts, so that a circle ends
    for (int link = 0; link < mostLinks; ++link) {
        std::error_code isNoLink;
        const auto target = fs::read_symlink(path, isNoLink);
        if (isNoLink) break;
        path = path.parent_path() / target;
    }
    return path;
}

fs::path mountPointOf(fs::path folder) {
    while (folder.has_relative_path() && !isMountPoint(folder)) folder = folder.parent_path();
    return folder;
}

FolderId folderId(const fs::path& folder) {
    struct stat status{};
    if (stat(folder.c_str(), &status) != 0) return {};
    return {status.st_dev, status.st_ino};
}

std::expected<fs::path, std::error_code> replaceFile(const fs::path& name, std::string_view content,
                                                     OldFile old) {
    const fs::path path = behindLinks(name);
    const fs::path draft = newDraft(path);
    const Descriptor file(open(draft.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, 0600));
    if (!file) return std::unexpected(lastError());

    fs::path kept;
    if (!writeAll(file.get(), content) || fsync(file.get()) != 0 ||
        (old == OldFile::kept && !keepBeside(path, kept)) ||
        !(isOnWindowsShare(file.get()) ? replaceOnWindowsShare(path, draft)
                                       : rename(draft.c_str(), path.c_str()) == 0)) {
        const std::error_code error = lastError();
        unlink(draft.c_str());
        return std::unexpected(error);
    }
    syncFolder(path.parent_path());
    return kept;
}

Drafts draftsOf(const fs::path& name) {
    const fs::path path = behindLinks(name);
    const std::string beginning = path.filename().string() + ".";
    Drafts drafts;
    std::error_code error;
    for (fs::directory_iterator entry(path.parent_path(), error), end; !error && entry != end;
         entry.increment(error)) {
        const std::string other = entry->path().filename().string();
        if (!other.starts_with(beginning) || !Uuid::parsed(other.substr(beginning.size()))) continue;
        std::error_code isGone;
        const auto written = entry->last_write_time(isGone);
        if (!isGone) drafts.emplace(written, entry->path());
    }
    return drafts;
}

void removeDrafts(const fs::path& name, std::chrono::seconds age) {
    const Drafts drafts = draftsOf(name);
    std::error_code ignored;
    for (auto old = drafts.lower_bound(fs::file_time_type::clock::now() - age); old != drafts.end(); ++old)
        fs::remove(old->second, ignored);
}

} // namespace platform
