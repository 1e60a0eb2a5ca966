#include "engine/interaction/LinkLabel.h"

#include <gtest/gtest.h>

namespace cobaltine {
namespace {

TEST(LinkLabel, alwaysShowsWhoseAddressItIs) {
    struct Case {
        const char* name;
        std::string address;
        std::string mark;
        std::string shown; ///< in 30 characters
    };
    const Case cases[] = {
        {"it fits", "https://a.example/b", "", "https://a.example/b"},
        {"it just fits", "https://a.example/" + std::string(12, 'b'), "",
         "https://a.example/" + std::string(12, 'b')},
        {"a long path", "https://a.example/" + std::string(16000, 'b'), "",
         "https://a.example/" + std::string(11, 'b') + "…"},
        {"a long host", "https://bank.example." + std::string(16000, 'x') + ".evil.test/login", "",
         "…" + std::string(18, 'x') + ".evil.test…"},
        {"a harmless name before it", "https://bank.example.long.name@evil.test/", "",
         "….example.long.name@evil.test…"},
        {"a port", "https://bank.example.and.so.on.evil.test:000000000000443/", "",
         "….example.and.so.on.evil.test…"},
        {"blocked", "https://bank.example.and.so.on.evil.test/", " (blocked)",
         "…nd.so.on.evil.test… (blocked)"},
        {"a file", "/srv/a/very/long/path/to/some/file.txt", "", "…ry/long/path/to/some/file.txt"},
    };
    for (const Case& each : cases)
        EXPECT_EQ(shortenedAddress(each.address, each.mark, 30, [](char32_t) { return 1.0; }), each.shown)
            << each.name;
}

} // namespace
} // namespace cobaltine
