/*
 * Checks how text that looks like a link becomes the URL of a local file. The reported directory
 * of a shell is parsed into a path or marked as remote, links with a scheme are set apart, and
 * what remains is looked up on disk relative to that directory.
 */
#include "engine/selection/LocalLinks.h"

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <gtest/gtest.h>
#include <unistd.h>

namespace cobaltine {
namespace {

namespace fs = std::filesystem;

TEST(LocalLinks, knowWhereAShellStands) {
    char host[256] = {};
    // A name that is cut off may come without its terminator; the last byte, never handed over,
    // stays zero and ends it.
    gethostname(host, sizeof host - 1);
    // Only URLs are percent-decoded. Another machine's URL yields no path, just the remote mark,
    // and a relative path yields nothing.
    const std::pair<std::string, ShellDirectory> cases[] = {
        {"", {}},
        {"/srv/a b", {.path = "/srv/a b"}},
        {"file:///srv/a%20b", {.path = "/srv/a b"}},
        {"file://" + std::string(host) + "/srv", {.path = "/srv"}},
        {"file://LOCALHOST/srv", {.path = "/srv"}},
        {"file://elsewhere.example/srv", {.isRemote = true}},
        {"srv", {}},
    };
    for (const auto& [reported, expected] : cases)
        EXPECT_EQ(shellDirectoryPath(reported), expected) << reported;
    EXPECT_EQ(shellDirectoryPath({}), ShellDirectory{});
}

TEST(LocalLinks, arePathsUnlessTheyHaveAScheme) {
    // Digits behind the colon don't settle it: "tel:112" has a scheme, "a.example:8080" has none.
    for (const char* link : {"https://a.example/b", "mailto:a@b.example", "tel:112", "a:/b:3", "file:///etc"})
        EXPECT_TRUE(isNonFileLink(link)) << link;
    for (const char* link : {"main.cpp:12", "main.cpp:12:5", "a.example:8080", "/etc/hosts", "~/x", "a b"})
        EXPECT_FALSE(isNonFileLink(link)) << link;
}

TEST(LocalLinks, leadToFilesThatExist) {
    // The process number keeps runs at the same time out of each other's folder.
    const fs::path folder = fs::path(testing::TempDir()) / ("local-links-" + std::to_string(getpid()));
    fs::create_directories(folder);
    for (const char* name : {"a.cpp", "b.cpp:7"}) std::ofstream(folder / name) << "x";
    const ShellDirectory here{.path = folder};
    const auto url = [&](const std::string& name) { return "file://" + (folder / name).string(); };

    EXPECT_EQ(localFileUrl("a.cpp", here), url("a.cpp"));
    EXPECT_EQ(localFileUrl("a.cpp:12:5", here), url("a.cpp"));
    // A file of exactly this name wins over reading ":7" as a line number.
    EXPECT_EQ(localFileUrl("b.cpp:7", here), url("b.cpp:7"));
    EXPECT_EQ(localFileUrl("a.cpp:12:5:1", here), std::nullopt);
    EXPECT_EQ(localFileUrl("missing.cpp", here), std::nullopt);
    EXPECT_EQ(localFileUrl((folder / "a.cpp").string(), {}), url("a.cpp"));
    // The file exists here, but the path was meant for another machine.
    EXPECT_EQ(localFileUrl((folder / "a.cpp").string(), {.isRemote = true}), std::nullopt);

    setenv("HOME", folder.c_str(), 1);
    // "~" leads to HOME, not to the shell's directory.
    EXPECT_EQ(localFileUrl("~/a.cpp:3", {.path = "/usr"}), url("a.cpp"));
    fs::remove_all(folder);
}

} // namespace
} // namespace cobaltine
