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
    if (isDiskAway()) return {noDisk, path()};
    std::error_code ignored;
    if (std::filesystem::is_other(file_, ignored)) return {unreadable}; // a pipe would never end
    auto text = platform::readFile(file_);
    if (!text) {
        const auto folder = platform::folderId(folderOf(file_));
        // Of a server that is switched off no folder can be reached either.
        if (text.error() != std::errc::no_such_file_or_directory)
            return {.kind = folder == platform::FolderId() ? noDisk : unreadable,
                    .text = path(),
                    .error = text.error()};
        // In the folder where it lay, only somebody who removed it can have left nothing.
        const bool wasRemoved = seen_ && seen_->folder == folder;
        if (std::filesystem::is_symlink(file_, ignored) && !wasRemoved) return {noDisk, path()};
        return {nothing};
    }
    if (seen_ && *text == seen_->text) return {asLeft};
    auto record = LocalFile::fromJson(*text);
    return {record ? vault : unreadable, std::move(*text), std::move(record),
            seen_ ? LocalFile::fromJson(seen_->text) : std::nullopt};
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

VaultPlace::Finding VaultPlace::lookInTurn() {
    turn_ = platform::FileLock::toReplace(file_);
    return look();
}

/// Its mount point is no longer one, and belongs to the disk below.
bool VaultPlace::isDiskAway() const {
    if (!seen_) return false;
    const std::string folder = folderOf(file_);
    return (folder + "/").starts_with(seen_->mountPoint + "/") &&
           platform::mountPointOf(seen_->mountPoint) != seen_->mountPoint;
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

bool VaultPlace::replaceLate(const LocalFile& file) {
    using enum Finding::Kind;
    const auto found = lookInTurn().kind;
    bool isThere = found == asLeft && seen_->text == file.json();
    if (!isThere && (found == asLeft || found == nothing))
        isThere = replace(file, platform::OldFile::replaced).has_value();
    endTurn();
    return isThere;
}

std::error_code VaultPlace::remove() {
    std::error_code error, ignored;
    std::filesystem::remove(file_, error);
    if (error) return error;
    seen_.reset();
    // Whatever is left, the next start would take for the vault.
    for (const auto& [written, draft] : platform::draftsOf(file_)) std::filesystem::remove(draft, ignored);
    return {};
}

void VaultPlace::takeBack() {
    std::error_code ignored;
    if (look().kind == Finding::Kind::asLeft) std::filesystem::remove(path(), ignored);
}

} // namespace tidewell
