#include "app/vault/Surroundings.h"

#include <cstdlib>
#include <gtest/gtest.h>
#include <sys/stat.h>

using namespace tidewell;

TEST(Surroundings, followThePersonsChoiceOfFolders) {
    const FreshSurroundings fresh;
    const std::filesystem::path home = fresh->applicationFolder;
    setenv("HOME", home.c_str(), 1);
    setenv("XDG_DATA_HOME", (home / "some/data").c_str(), 1);
    setenv("XDG_CONFIG_HOME", "relative", 1);
    const Surroundings surroundings = Surroundings::ofThePerson();
    EXPECT_EQ(surroundings.applicationFolder, home / "some/data/Tidewell");
    EXPECT_EQ(surroundings.settingsFile, home / ".config/Tidewell/settings.json");

    struct stat status{};
    ASSERT_EQ(stat(surroundings.applicationFolder.c_str(), &status), 0);
    EXPECT_EQ(status.st_mode & 07777u, 0700u);
    ASSERT_EQ(chmod(surroundings.applicationFolder.c_str(), 0750), 0);
    Surroundings::ofThePerson();
    ASSERT_EQ(stat(surroundings.applicationFolder.c_str(), &status), 0);
    EXPECT_EQ(status.st_mode & 07777u, 0750u) << "the person may have meant it";
}
