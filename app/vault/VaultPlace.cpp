#include "app/vault/VaultPlace.h"

namespace tidewell {

namespace {

/// Empty when it is missing.
std::filesystem::path folderOf(const std::filesystem::path& file) {
    std::error_code isMissing;
    return std::filesystem::canonical(platform::behindLinks(file).parent_path(), isMissing);
}

} // namespace

VaultPlace::Finding VaultPlace::look() const {
    using enum Finding::Kind;
    if (isDiskAway()) return {noDisk};
    auto text = platform::readFile(file_);
    if (!text) {
        if (text.error() != std::errc::no_such_file_or_directory) return {unreadable};
        // In the folder where it lay, only somebody who removed it can have left nothing.
        const bool wasRemoved = seen_ && seen_->folder == platform::folderId(folderOf(file_));
        std::error_code ignored;
        return {std::filesystem::is_symlink(file_, ignored) && !wasRemoved ? noDisk : nothing};
    }
    if (seen_ && *text == seen_->text) return {asLeft};
    auto record = LocalFile::fromJson(*text);
    return {record ? vault : unreadable, std::move(*text), std::move(record)};
}

VaultPlace::Finding VaultPlace::lookAtStart() {
    using enum Finding::Kind;
    constexpr std::chrono::days longestSave{1}; // of any program, whatever its machine's clock says
    seen_.reset();
    Finding found = look();
    if (found.kind == vault) platform::removeDrafts(file_, longestSave);
    if (found.kind != nothing && found.kind != noDisk) return found;
    for (const auto& [written, draft] : platform::draftsOf(file_)) {
        auto text = platform::readFile(draft).value_or("");
        if (auto record = LocalFile::fromJson(text)) return {vault, std::move(text), std::move(record)};
    }
    return found;
}

/// Its mount point is no longer one, and belongs to the disk below.
bool VaultPlace::isDiskAway() const {
    if (!seen_) return false;
    const std::string folder = folderOf(file_);
    return (folder + "/").starts_with(seen_->mountPoint + "/") &&
           platform::mountPointOf(seen_->mountPoint) != seen_->mountPoint;
}

std::optional<LocalFile> VaultPlace::lastSeen() const {
    return seen_ ? LocalFile::fromJson(seen_->text) : std::nullopt;
}

void VaultPlace::remember(std::string text) {
    const std::filesystem::path folder = folderOf(file_);
    seen_ = {std::move(text), platform::folderId(folder), platform::mountPointOf(folder)};
}

std::expected<std::filesystem::path, std::error_code> VaultPlace::replace(const LocalFile& vault,
                                                                          platform::OldFile old) {
    std::string text = vault.json();
    auto kept = platform::replaceFile(file_, text, old);
    if (kept) remember(std::move(text));
    return kept;
}

std::error_code VaultPlace::remove() {
    std::error_code error;
    const bool isLink = std::filesystem::is_symlink(file_, error);
    std::filesystem::remove(file_, error);
    if (error) return error;
    seen_.reset();
    if (!isLink) platform::removeDrafts(file_, std::chrono::seconds(0));
    return {};
}

} // namespace tidewell
