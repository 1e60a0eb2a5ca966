/*
 * Checks how a link printed in a terminal is judged and shown. A link is allowed, put to the user
 * for confirmation, or denied with a reason, and the first two carry the address in its normalised
 * form. Tables of links run through expectDecisions, first for web, mail and other addresses, then
 * for files that the LinkedFiles fixture creates in a temporary folder. The display text is
 * checked separately: it shows where a file link leads and spells out invisible characters.
 */
#include "engine/selection/UntrustedTerminalLink.h"

#include <array>
#include <filesystem>
#include <fstream>
#include <gtest/gtest.h>
#include <span>
#include <sys/stat.h>
#include <unistd.h>

namespace cobaltine {
namespace {

namespace fs = std::filesystem;
using Link = UntrustedTerminalLink;
using enum Link::DenialReason;

struct LinkCase {
    std::string link;
    Link::Decision decision;
};

void expectDecisions(std::span<const LinkCase> cases) {
    // Indexed by the alternative that the decision holds, so the names must keep the order of the
    // alternatives in Link::Decision.
    constexpr const char* names[] = {"allow", "confirm", "deny"};
    for (const auto& [link, expected] : cases) {
        const Link::Decision decision = classifyUntrustedLink(link);
        EXPECT_EQ(decision, expected) << link << ": " << names[decision.index()];
    }
}

// Text without a scheme is malformed, even "main.cpp:12:5" with its colons. Web addresses are
// allowed once they name a host, with the host in lower case and blanks encoded. Mail is allowed
// with the usual fields, while "attach" needs confirmation, also when written as "%61ttach",
// because names are decoded first. Other schemes need confirmation. Control characters and certain
// invisible ones deny a link whatever its scheme, but U+2061 is merely encoded.
TEST(UntrustedTerminalLink, judgesAddresses) {
    const LinkCase cases[] = {
        {"", Link::Deny{malformedURL}},
        {"/etc/passwd", Link::Deny{malformedURL}},
        {"www.example.com", Link::Deny{malformedURL}},
        {"example.com:8080", Link::Deny{malformedURL}},
        {"main.cpp:12:5", Link::Deny{malformedURL}},

        {"https://example.com/a b", Link::Allow{"https://example.com/a%20b"}},
        {"HTTPS://EXAMPLE.COM", Link::Allow{"https://example.com"}},
        {"http://", Link::Deny{invalidWebURL}},
        {"http:///path", Link::Deny{invalidWebURL}},
        {"https://user@/", Link::Deny{invalidWebURL}},
        {"mailto:a@example.com?subject=x", Link::Allow{"mailto:a@example.com?subject=x"}},
        {"mailto:a@b.example?CC=c&bcc=d&to=e&body=f",
         Link::Allow{"mailto:a@b.example?CC=c&bcc=d&to=e&body=f"}},
        {"mailto:a@b.example?subject=x&attach=/etc/passwd",
         Link::Confirm{"mailto:a@b.example?subject=x&attach=/etc/passwd"}},
        {"mailto:a@b.example?%61ttach=/x", Link::Confirm{"mailto:a@b.example?attach=/x"}},
        {"mailto:", Link::Deny{malformedURL}},
        {"mailto:?subject=x", Link::Deny{malformedURL}},

        {"tel:112", Link::Confirm{"tel:112"}},
        {"ssh://root@example.com", Link::Confirm{"ssh://root@example.com"}},
        {"javascript:alert(1)", Link::Confirm{"javascript:alert(1)"}},

        {"https://example.com/\u202Egpj.exe", Link::Deny{unsafeCharacters}},
        {"https://example.com/\u200B", Link::Deny{unsafeCharacters}},
        {"tel:1\t2", Link::Deny{unsafeCharacters}},
        {"tel:1\u00852", Link::Deny{unsafeCharacters}},
        {"tel:1\u2061", Link::Confirm{"tel:1%E2%81%A1"}},
    };
    expectDecisions(cases);
    // The second argument blocks a link that would otherwise be allowed. The parentheses keep the
    // macro from splitting its arguments at the comma in the braces.
    EXPECT_EQ((Link{"https://example.com", true}).decision(), Link::Decision(Link::Deny{blockedByHost}));
}

/// A folder that is gone after the test.
class LinkedFiles : public testing::Test {
  protected:
    LinkedFiles() {
        // Not const, because mkdtemp writes the name it has chosen over the X's.
        std::string name = (fs::temp_directory_path() / "links-XXXXXX").string();
        // Expected addresses are built from this path while the decisions name resolved files, so
        // a symbolic link in the path of the temporary folder would make them differ.
        folder_ = fs::canonical(mkdtemp(name.data()));
    }
    ~LinkedFiles() override { fs::remove_all(folder_); }

    std::string path(std::string_view name) const { return (folder_ / name).string(); }
    // The name is not encoded here, so callers write "%20" for a blank themselves.
    std::string url(std::string_view name) const { return "file://" + path(name); }
    void write(std::string_view name, std::string_view content = "text\n") const {
        std::ofstream(path(name)) << content;
    }

    fs::path folder_;
};

TEST_F(LinkedFiles, openOnlyWhenTheyRunNoCode) {
    for (const char* name :
         {"notes.txt", "data.json", "map.geojson", "page.html", "script.py", "code.js", "setup.DEB",
          "tool.rpm", "app.flatpakref", "start.desktop", "site.URL", "x.exe", "program"})
        write(name);
    // Has neither an extension nor the right to execute, so only its first line gives it away.
    write("script", "#!/bin/sh\n");
    // The opposite case: plain text without an extension, denied for its permission alone.
    fs::permissions(path("program"), fs::perms::owner_exec, fs::perm_options::add);
    fs::create_directory(path("folder"));
    // A folder as well, but denied for its extension, while the plain folder is allowed.
    fs::create_directory(path("Tool.app"));

    const Link::Decision unsafe = Link::Deny{unsafeFile};
    const LinkCase cases[] = {
        {url("notes.txt"), Link::Allow{url("notes.txt")}},
        {url("data.json"), Link::Allow{url("data.json")}},
        {url("map.geojson"), Link::Allow{url("map.geojson")}},
        {url("page.html"), Link::Allow{url("page.html")}},
        {url("folder"), Link::Allow{url("folder")}},
        {url("folder/"), Link::Allow{url("folder")}},
        {url("script.py"), unsafe},
        {url("code.js"), unsafe},
        {url("script"), unsafe},
        {url("setup.DEB"), unsafe},
        {url("tool.rpm"), unsafe},
        {url("app.flatpakref"), unsafe},
        {url("start.desktop"), unsafe},
        {url("site.URL"), unsafe},
        {url("x.exe"), unsafe},
        {url("program"), unsafe},
        {url("Tool.app"), unsafe},
    };
    expectDecisions(cases);
}

TEST_F(LinkedFiles, areTheFilesThatThePathLeadsTo) {
    write("real file.txt");
    write("run.sh");
    fs::create_symlink(path("real file.txt"), path("harmless"));
    // The name looks like a text file, but the extension of the target decides.
    fs::create_symlink(path("run.sh"), path("harmless.txt"));
    write("run\xFF", "#!/bin/sh\n"); // its address would be that of another file
    fs::create_symlink(path("run\xFF"), path("old name"));
    // A named pipe is neither a file nor a folder. Opening one to read would normally wait until
    // something writes to it.
    ASSERT_EQ(mkfifo(path("pipe.txt").c_str(), 0600), 0);
    // Filled with zeros and offered one byte short, so the name is terminated even if gethostname
    // cuts it off.
    std::array<char, 256> host{};
    ASSERT_EQ(gethostname(host.data(), host.size() - 1), 0);

    // The allowed address is that of the target, not of the symbolic link that was given.
    const Link::Decision real = Link::Allow{url("real%20file.txt")};
    const LinkCase cases[] = {
        {url("harmless"), real},
        {url("other/../real%20file.txt"), real},
        {"file://LocalHost" + path("harmless"), real},
        {"file://" + std::string(host.data()) + path("harmless"), real}, // as `ls --hyperlink` writes it
        {url("harmless.txt"), Link::Deny{unsafeFile}},
        {url("run.sh%00.txt"), Link::Deny{inaccessibleFile}},
        {url("missing"), Link::Deny{inaccessibleFile}},
        {url("old name"), Link::Deny{inaccessibleFile}},
        {url("pipe.txt"), Link::Deny{inaccessibleFile}},
        {"file://elsewhere.example" + path("harmless"), Link::Deny{malformedURL}},
        {url("harmless?"), Link::Deny{malformedURL}},
        {url("harmless#1"), Link::Deny{malformedURL}},
    };
    expectDecisions(cases);
    EXPECT_EQ(Link{url("harmless")}.displayText(), path("real file.txt"));
    // The file does not exist, yet its path is still decoded and freed of "a/..", and the line
    // break is spelled out.
    EXPECT_EQ(Link{url("a/../b%0Ac")}.displayText(), path("b\\u{A}c"));
}

TEST(UntrustedTerminalLink, showsWhatItIs) {
    EXPECT_EQ(Link{"https://example.com/\u200Ba%20b"}.displayText(), "https://example.com/\\u{200B}a%20b");
    EXPECT_EQ(Link{"https://e\u202Ex/"}.displayText(), "https://e\\u{202E}x/");
    // Text without a scheme is shown as a path from the current folder, but a blocked link, as
    // below, keeps its text unresolved.
    EXPECT_EQ(Link{"a/../notes"}.displayText(), (fs::current_path() / "notes").string());
    EXPECT_EQ((Link{"a/../notes\n", true}).displayText(), "a/../notes\\u{A}");
    EXPECT_EQ(Link{""}.displayText(), "");
}

} // namespace
} // namespace cobaltine
