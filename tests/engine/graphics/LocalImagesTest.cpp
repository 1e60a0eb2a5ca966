/*
 * Checks images whose pixels the terminal reads itself, from files, temporary files and shared
 * memory. The command's data is then a path or an object's name instead of pixels. The fixture
 * makes a new folder for each test, allows the three media and names the subfolder for temporary
 * files. Tests compare the replies and look at what is left on disk afterwards.
 */
#include "platform/Descriptor.h"
#include "platform/File.h"
#include "tests/engine/graphics/PictureHost.h"

#include <fcntl.h>
#include <filesystem>
#include <gtest/gtest.h>
#include <sys/mman.h>
#include <unistd.h>

using namespace cobaltine;

namespace {

/// A folder with pictures of one pixel, trusted for temporary files.
struct LocalImages : testing::Test {
    LocalImages() {
        using Medium = KittyGraphicsConfiguration::LocalMedium;
        TerminalOptions options = PictureHost::smallScreen();
        options.kittyGraphics.localMediaPolicy = {Medium::regularFiles, Medium::temporaryFiles,
                                                  Medium::sharedMemory};
        options.kittyGraphics.trustedTemporaryDirectory = folder / "trusted";
        host.emplace(options);
        std::filesystem::create_directories(folder / "trusted");
    }
    // Runs before the members are destroyed, so the path is still there to remove.
    ~LocalImages() override { std::filesystem::remove_all(folder); }

    std::string file(const std::string& name, std::string_view content = "abcd") {
        EXPECT_TRUE(platform::replaceFile(folder / name, content));
        return folder / name;
    }

    const std::filesystem::path folder = [] {
        // mkdtemp() writes the name it found over the Xs, so it needs a string it may change.
        std::string name = std::filesystem::temp_directory_path() / "pictures-XXXXXX";
        return std::filesystem::path(mkdtemp(name.data()));
    }();
    std::optional<PictureHost> host;
};

} // namespace

TEST_F(LocalImages, comeFromFiles) {
    EXPECT_EQ(host->command("i=1,t=f,s=1,v=1", file("picture")), "Gi=1;OK");
    // From byte 2, 4 bytes: "abcd", one pixel. With O=6 just "yy" is left, too little for a pixel.
    EXPECT_EQ(host->command("i=1,t=f,s=1,v=1,O=2,S=4", file("part", "xxabcdyy")), "Gi=1;OK");
    EXPECT_EQ(host->command("i=1,t=f,s=1,v=1,O=6", file("part", "xxabcdyy")), "Gi=1;EINVAL: bad payload");
    EXPECT_EQ(host->command("i=1,t=f,s=1,v=1", (folder / "nothing").string()), "Gi=1;EINVAL: bad path");
    EXPECT_EQ(host->command("i=1,t=f,s=1,v=1", "/dev/null"), "Gi=1;EINVAL: bad path");
    // The link itself lies in an ordinary folder; what it points to decides.
    std::filesystem::create_symlink("/proc/version", folder / "link");
    EXPECT_EQ(host->command("i=1,t=f,s=1,v=1", (folder / "link").string()), "Gi=1;EINVAL: bad path");
    EXPECT_EQ(host->command("i=1,t=f,s=1,v=1", folder.string()), "Gi=1;EINVAL: bad payload");
    // Reading with t=f leaves the file in place, unlike t=t below.
    EXPECT_TRUE(std::filesystem::exists(folder / "picture"));
}

TEST_F(LocalImages, useUpTemporaryFiles) {
    const std::string picture = file("trusted/tty-graphics-protocol-1");
    // Even a query, which stores no image, uses the file up.
    EXPECT_EQ(host->command("a=q,i=1,t=t,s=1,v=1", picture), "Gi=1;OK");
    EXPECT_FALSE(std::filesystem::exists(picture));
    // The first has the right folder but not the right name, the second the reverse. A refused
    // file must not be deleted.
    for (const char* name : {"trusted/another", "tty-graphics-protocol-2"}) {
        const std::string other = file(name);
        EXPECT_EQ(host->command("i=1,t=t,s=1,v=1", other), "Gi=1;EINVAL: temporary file not in temp dir");
        EXPECT_TRUE(std::filesystem::exists(other));
    }
}

TEST_F(LocalImages, useUpSharedMemory) {
    // The process number keeps test runs side by side from sharing an object.
    const std::string name = "/pictures-" + std::to_string(getpid()) + std::string(60, 'x');
    const platform::Descriptor object(shm_open(name.c_str(), O_CREAT | O_RDWR, 0600));
    ASSERT_EQ(write(object.get(), "abcdefgh", 8), 8);
    EXPECT_EQ(host->command("i=1,t=s,s=1,v=1,O=4", name), "Gi=1;OK");
    // Reading starts at byte 4 of "abcdefgh", hence 'e'.
    EXPECT_EQ(host->terminal->graphics->kitty.primary.findImage(1)->animation.current().rgba.bytes()[0], 'e');
    // The name is gone once the image is read, though the descriptor above is still open.
    EXPECT_EQ(shm_open(name.c_str(), O_RDONLY, 0), -1);
    EXPECT_EQ(host->command("i=1,t=s,s=1,v=1", "/a/b"), "Gi=1;EINVAL: bad payload");
}
