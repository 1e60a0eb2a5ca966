#pragma once

#include "app/vault/LocalFile.h"
#include "platform/File.h"
#include "platform/FileLock.h"

#include <filesystem>
#include <optional>
#include <string>
#include <system_error>

namespace tidewell {

/// Where the vault lies on this machine, and what was last read or written there.
///
/// Others write there, too: another machine through a shared folder, or somebody who puts a backup back. And
/// behind a link it may lie on a disk that comes and goes. So whoever replaces the file looks at it first,
/// and in turn with other programs.
class VaultPlace {
  public:
    explicit VaultPlace(std::filesystem::path file) : file_(std::move(file)) {}

    struct Finding {
        enum class Kind {
            asLeft, ///< what was last read or written here
            vault,  ///< another one, or the same with changes from elsewhere
            unreadable,
            nothing,
            noDisk, ///< nothing, and what would be written there now would be hidden once the disk is back
        };
        Kind kind;
        std::string text{};                ///< the file's; with `Kind::noDisk` where it should be
        std::optional<LocalFile> vault{};  ///< with `Kind::vault`
        std::optional<LocalFile> before{}; ///< what was last read or written here
        std::error_code error{};           ///< with `Kind::unreadable`, when the disk gave no text
    };
    Finding look() const;
    /// For a program that has seen nothing yet. Where nothing lies, the newest vault counts that was left
    /// beside by a program that was killed.
    Finding lookAtStart();
    /// Other programs wait with their changes until `endTurn`.
    Finding lookInTurn();
    void endTurn() { turn_.reset(); }

    /// From now on this is what was last read there.
    void remember(std::string text);

    /// Returns where the old file is kept, if that was wanted and there was one.
    std::expected<std::filesystem::path, std::error_code> replace(const LocalFile& vault,
                                                                  platform::OldFile old);
    /// For a vault that may have been written already, when nobody waited any more. Whether it lies there
    /// now: what others have changed there stays.
    bool replaceLate(const LocalFile& file);
    /// With what was left of it when the program was killed. Where a link leads everything stays.
    std::error_code remove();
    /// Removes what was last written there, unless another file has come. A link stays.
    void takeBack();

  private:
    struct Seen {
        std::string text;
        platform::FolderId folder; ///< where it lay
        std::string mountPoint;    ///< of the disk there
    };

    bool isDiskAway() const;
    /// The file itself, where links lead.
    std::string path() const { return platform::behindLinks(file_).lexically_normal(); }

    std::filesystem::path file_;
    std::optional<Seen> seen_;
    std::optional<platform::FileLock> turn_;
};

} // namespace tidewell
