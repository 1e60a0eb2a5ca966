#include "app/vault/Surroundings.h"

#include "platform/Check.h"

#include <cstdlib>
#include <pwd.h>
#include <string>
#include <sys/stat.h>
#include <unistd.h>

namespace tidewell {

namespace {

namespace fs = std::filesystem;

fs::path homeFolder() {
    if (const char* home = std::getenv("HOME"); home && *home == '/') return home;
    const passwd* person = getpwuid(getuid());
    return person ? person->pw_dir : "/";
}

/// The folder that the variable names; a relative one doesn't count.
fs::path baseFolder(const char* variable, const char* insideHome) {
    if (const char* folder = std::getenv(variable); folder && *folder == '/') return folder;
    return homeFolder() / insideHome;
}

fs::path runningProgram() {
    std::error_code error;
    return fs::read_symlink("/proc/self/exe", error);
}

} // namespace

Surroundings Surroundings::ofThePerson() {
    Surroundings surroundings{
        .applicationFolder = baseFolder("XDG_DATA_HOME", ".local/share") / "Tidewell",
        .settingsFile = baseFolder("XDG_CONFIG_HOME", ".config") / "Tidewell/settings.json",
        .agentFolder = "/tmp/tidewell-" + std::to_string(getuid()),
        .askpassProgram = runningProgram(),
    };
    // Whoever writes into a folder that could not be made reports it.
    std::error_code ignored;
    fs::create_directories(surroundings.applicationFolder.parent_path(), ignored);
    mkdir(surroundings.applicationFolder.c_str(), 0700);
    return surroundings;
}

std::expected<platform::FileLock, std::error_code> Surroundings::claim() const {
    return platform::FileLock::tryLock(applicationFolder / "lock");
}

FreshSurroundings::FreshSurroundings() {
    std::string folder = "/tmp/tidewell-XXXXXX";
    CHECK(mkdtemp(folder.data()));
    folder_ = folder;
    surroundings_ = {
        .applicationFolder = folder_ / "data",
        .settingsFile = folder_ / "settings.json",
        .agentFolder = folder_ / "agent",
        .askpassProgram = runningProgram().replace_filename("tidewell"),
    };
    CHECK(mkdir(surroundings_.applicationFolder.c_str(), 0700) == 0);
    CHECK(mkdir(surroundings_.agentFolder.c_str(), 0700) == 0);
}

FreshSurroundings::~FreshSurroundings() {
    std::error_code ignored;
    std::filesystem::remove_all(folder_, ignored);
}

} // namespace tidewell
