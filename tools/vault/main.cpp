/*
 * Opens or makes a vault file from the command line, with the same classes as the application.
 * Both ways derive the keys from the password and the salt in the file; one then prints the opened
 * JSON, the other seals new JSON and writes it. Errors go to standard error with status 1, which
 * keeps standard output for the JSON.
 */
#include "app/vault/LocalFile.h"
#include "platform/Base64.h"
#include "platform/File.h"
#include "platform/Secret.h"

#include <cstdio>
#include <iostream>
#include <iterator>
#include <string>

using namespace tidewell;

namespace {

int fail(const std::string& why) {
    std::fprintf(stderr, "test-vault: %s\n", why.c_str());
    return 1;
}

// Takes one line without its line break and leaves the rest of the input for make().
platform::SecretText readPassword() {
    std::string line;
    std::getline(std::cin, line);
    return platform::SecretText(std::move(line));
}

int open(const char* path) {
    const auto text = platform::readFile(path);
    if (!text) return fail(text.error().message());
    const auto file = LocalFile::fromJson(*text);
    if (!file) return fail("not a vault file");
    const auto keys = file->deriveKeys(readPassword().view());
    if (!keys) return fail(keys.error().description());
    const auto vault = file->open(*keys);
    if (!vault) return fail(vault.error().description());
    std::puts(vault->json().c_str());
    return 0;
}

int make(const char* path) {
    const platform::SecretText password = readPassword();
    // Reads all that is left up to the end of input, so the password has to be read before.
    const auto vault = VaultData::fromJson(std::string(std::istreambuf_iterator(std::cin), {}));
    if (!vault) return fail(vault.error());
    const auto salt = MasterKeys::newSalt();
    if (!salt) return fail(salt.error().description());

    // The salt must be in the file before the keys are derived, since the file derives them.
    LocalFile file{.salt = platform::base64Encoded(*salt)};
    const auto keys = file.deriveKeys(password.view());
    if (!keys) return fail(keys.error().description());
    if (const auto sealed = file.seal(*vault, *keys); !sealed) return fail(sealed.error().description());
    // The path is first touched here, so a failure in the steps before leaves an existing file as
    // it was.
    if (const auto written = platform::replaceFile(path, file.json()); !written)
        return fail(written.error().message());
    return 0;
}

} // namespace

int main(int argc, char** argv) {
    // Any other number of arguments gives a name that matches no command, and so the usage text
    // and status 2.
    const std::string_view command = argc == 3 ? argv[1] : "";
    if (command == "open") return open(argv[2]);
    if (command == "make") return make(argv[2]);
    std::fputs("test-vault open FILE   password on standard input; prints the vault's JSON\n"
               "test-vault make FILE   password's line, then the JSON; writes the file\n",
               stderr);
    return 2;
}
