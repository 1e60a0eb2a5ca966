#pragma once

#include "platform/FileLock.h"

#include <expected>
#include <filesystem>
#include <system_error>

namespace tidewell {

/// Where a run of the program keeps its files, and what answers ssh's questions for it.
///
/// Only the ordinary start uses the person's own; everything else brings `FreshSurroundings`.
struct Surroundings {
    std::filesystem::path applicationFolder{}; ///< the vault and what belongs to it
    std::filesystem::path settingsFile{};
    std::filesystem::path agentFolder{}; ///< of the private agent's socket, whose path may be 107 bytes long
    std::filesystem::path askpassProgram{}; ///< always Tidewell itself

    /// Makes the application folder, for its owner alone, when it is missing.
    static Surroundings ofThePerson();

    std::filesystem::path publicKeyFolder() const { return applicationFolder / "pub"; }

    /// To be held by a program that changes the vault: two would overwrite each other's work. While another
    /// holds it the error is `operation_would_block`.
    std::expected<platform::FileLock, std::error_code> claim() const;
};

/// Empty surroundings in a new private folder, gone with their owner. The askpass program is the `tidewell`
/// that was built beside the program that runs.
class FreshSurroundings {
  public:
    FreshSurroundings();
    ~FreshSurroundings();
    FreshSurroundings(const FreshSurroundings&) = delete;
    FreshSurroundings& operator=(const FreshSurroundings&) = delete;

    const Surroundings& operator*() const { return surroundings_; }
    const Surroundings* operator->() const { return &surroundings_; }

  private:
    std::filesystem::path folder_;
    Surroundings surroundings_;
};

} // namespace tidewell
