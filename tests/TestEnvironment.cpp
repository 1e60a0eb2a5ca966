// Linked into every test program.

#include <algorithm>
#include <cstdlib>
#include <string>
#include <string_view>
#include <unistd.h>
#include <vector>

namespace {

constexpr std::string_view kept[] = {"PATH=", "TMPDIR=", "GTEST_", "TIDEWELL_TEST_"};

/// Tests see a plain machine, whatever fonts, language and desktop the person at it has. Runs before anything
/// reads a variable.
[[gnu::constructor(101)]] void forgetThePerson() {
    std::vector<std::string> persons;
    for (char** entry = environ; *entry; ++entry) {
        const std::string_view variable = *entry;
        if (std::ranges::none_of(kept, [&](std::string_view start) { return variable.starts_with(start); }))
            persons.emplace_back(variable.substr(0, variable.find('=')));
    }
    for (const std::string& name : persons) unsetenv(name.c_str());
    setenv("HOME", "/nonexistent", 1);
    setenv("LANG", "C.UTF-8", 1);
    setenv("FONTCONFIG_FILE", FONTS, 1);
}

} // namespace
