#include "app/tools/SshConfigImport.h"

#include "platform/File.h"
#include "tests/app/sessions/SshFixtures.h"
#include "tests/app/tools/OpenVault.h"

#include <cstdlib>
#include <gmock/gmock.h>

using namespace tidewell;
namespace fs = std::filesystem;

namespace {

/// A home folder with settings for ssh.
struct SshConfigImportTest : testing::Test {
    FreshSurroundings surroundings;
    const SshConfigFile file{.path = surroundings->applicationFolder / ".ssh/config",
                             .home = surroundings->applicationFolder};
    const KeyTools tools{surroundings->askpassProgram};
    VaultData vault;
    const std::string me = SshAnswer::to({"-F", "/dev/null", "h"}).value()["user"] + "@";

    void SetUp() override { fs::create_directory(file.path.parent_path()); }
    void write(const std::string& name, const std::string& content) const {
        ASSERT_TRUE(platform::replaceFile(file.path.parent_path() / name, content));
    }
    SshConfigImport import(const std::string& config) const {
        write("config", config);
        return SshConfigImport::from(SshConfigReading::of(file, tools), vault);
    }

    /// "label=user@address:port(login)>jump", one line a server. The person's own name is left out.
    std::string hosts(const SshConfigImport& import) const {
        std::string lines;
        for (const HostEntry& host : import.hosts) {
            const std::string address = host.displayAddress();
            lines += host.label + "=" + address.substr(address.starts_with(me) ? me.size() : 0);
            if (host.keyId)
                lines += "(" + name(import.keys, vault.keys, *host.keyId, &SSHKeyEntry::name) + ")";
            if (host.jumpHostId)
                lines += ">" + name(import.hosts, vault.hosts, *host.jumpHostId, &HostEntry::label);
            lines += "\n";
        }
        return lines;
    }

  private:
    template <typename Entry>
    static std::string name(const std::vector<Entry>& come, const std::vector<Entry>& known,
                            const platform::Uuid& id, std::string Entry::* field) {
        for (const auto* entries : {&come, &known})
            for (const Entry& entry : *entries)
                if (entry.id == id) return entry.*field;
        return "nothing";
    }
};

std::string notesOf(const SshConfigImport& import, std::string_view label) {
    for (const HostEntry& host : import.hosts)
        if (host.label == label) return host.notes;
    return "no such server";
}

} // namespace

TEST_F(SshConfigImportTest, findsNamesInTheFileAndItsIncludes) {
    write("more.conf", "host=d \"e f\" 'h #i' j\\ k # g\nInclude config\n");
    write("config",
          "Host a *.example.org !b c? \n\tHOST  a\tb\nInclude *.conf ~/.ssh/none\n#Host x\nHostName y\n");
    EXPECT_THAT(file.names(), testing::ElementsAre("a", "b", "d", "e f", "h #i", "j k"));
    EXPECT_THAT((SshConfigFile{.path = "/none", .home = "/"}.names()), testing::IsEmpty());
}

TEST_F(SshConfigImportTest, takesWhatSshSaysOfEachName) {
    struct Case {
        const char* what;
        std::string config;
        std::string hosts;
    };
    const Case cases[] = {
        {"a name alone", "Host web.example.org\n", "web.example.org=web.example.org\n"},
        {"all that the vault holds", "Host web\nHostName 192.0.2.1\nPort 2222\nUser me\n",
         "web=me@192.0.2.1:2222\n"},
        {"an address that looks like a name", "Host web1 db\nHost web*\nHostName %h.example\n",
         "web1=web1\ndb=db\n"},
        {"settings for all", "Host web\nHostName h\nHost *\nUser me\nForwardAgent yes\n", "web=me@h\n"},
        {"the address has another user", "Host web\nHostName h\nHost h\nUser me\n", "web=h\nh=me@h\n"},
        {"a jump host that comes along",
         "Host web\nHostName h\nProxyJump gate\nHost gate\nHostName g\nUser me\n", "web=h>gate\ngate=me@g\n"},
        {"a jump host by its address",
         "Host web\nHostName h\nProxyJump me@g:23\nHost gate\nHostName g\nUser me\nPort 23\n",
         "web=h>gate\ngate=me@g:23\n"},
        {"an address whose name has a way of its own",
         "Host web\nHostName h\nProxyJump g\nHost gate\nHostName g\nProxyCommand nc %h %p\n",
         "web=web\ngate=gate\n"},
        {"another user on the jump host",
         "Host web\nHostName h\nProxyJump you@gate\nHost gate\nHostName g\nUser me\n",
         "web=web\ngate=me@g\n"},
        {"an unknown jump host", "Host web\nHostName h\nProxyJump gate\n", "web=web\n"},
        {"several jumps", "Host web\nHostName h\nProxyJump a,b\nHost a b\nHostName %h.example\n",
         "web=web\na=a.example\nb=b.example\n"},
        {"a jump host behind another",
         "Host a\nHostName x.a\nProxyJump b\nHost b\nHostName x.b\nProxyJump c\nHost c\n",
         "a=a\nb=x.b>c\nc=c\n"},
        {"a proxy of the person's own", "Host web\nHostName h\nPort 23\nProxyCommand nc %h %p\n",
         "web=web:23\n"},
        {"old algorithms", "Host web\nHostName h\nCiphers +3des-cbc\n", "web=web\n"},
        {"old algorithms for all", "Host web\nHostName h\nHost *\nCiphers +3des-cbc\n", "web=h\n"},
        {"a shared connection", "Host web\nHostName h\nHost *\nControlPath ~/.ssh/%r@%n\n", "web=h\n"},
        {"one address behind two jump hosts",
         "Host a b\nHostName h\nHost a\nProxyJump x\nHost b\nProxyJump y\nHost x y\nHostName %h.example\n",
         "a=h>x\nb=h>y\nx=x.example\ny=y.example\n"},
        {"two names of one server", "Host web www\nHostName h\n", "web=h\n"},
        {"a name in an old encoding", "Host \xf1\xe5\xf0\xe2\xe5\xf0\nHostName h\n", "h=h\n"},
        {"no keys at all", "Host web\nHostName h\nIdentityFile none\n", "web=web\n"},
        {"a key that only ssh finds", "Host web\nHostName h\nIdentityFile ~/.ssh/%C\n", "web=web\n"},
        {"a name that ssh refuses", "Host \"a b\" c\n", "c=c\n"},
    };
    for (const Case& example : cases) {
        const SshConfigImport result = import(example.config);
        EXPECT_EQ(hosts(result), example.hosts) << example.what;
        EXPECT_EQ(result.problem, "") << example.what;
    }
}

TEST_F(SshConfigImportTest, bringsKeysAlong) {
    const auto open = *KeyTools::generateEd25519Key("open");
    const auto locked = protectedKey("secret");
    write("open", open.privateKey);
    write("locked", locked.privateKey);
    write("locked.pub", locked.publicKey + "\n");
    write("card.pub", open.publicKey);
    write("signed", KeyTools::generateEd25519Key("")->privateKey);
    write("signed-cert.pub", "a certificate");
    write("token", locked.privateKey);
    write("token.pub", "sk-ssh-ed25519@openssh.com AAAA");
    write("id_ed25519", open.privateKey);
    write("id_ecdsa", locked.privateKey);
    write("id_ecdsa-cert.pub", "a certificate");
    const std::string config =
        "Host a b\nIdentityFile ~/.ssh/none\nIdentityFile ~/.ssh/open\n"
        "Host c\nHostName h\nIdentityFile %d/.ssh/locked\n"
        "Host d\nHostName h\nIdentityFile ~/.ssh/card.pub\n"
        "Host e\nHostName h\nIdentityFile ~/.ssh/open\nIdentityFile ~/.ssh/locked\n"
        "Host f\n"
        "Host g\nHostName i\nIdentityFile ${TIDEWELL_TEST_KEYS}/open\n"
        "Host j\nHostName k\nIdentityFile ~/.ssh/signed\n"
        "Host l\nHostName h\nIdentityFile ~/.ssh/id_ed25519\n"
        "Host m\nHostName h\nIdentityFile ~/.ssh/id_ed25519\nIdentityFile ~/.ssh/locked\n"
        "Host n\nHostName h\nIdentityFile ~/.ssh/id_ed25519\nIdentityFile ~/.ssh/id_ecdsa\n"
        "Host o\nHostName h\nIdentityFile ~/.ssh/id_ecdsa\n"
        "Host p\nHostName h\nIdentityFile ~/.ssh/token\n";
    const std::string home = surroundings->applicationFolder;
    std::string filled = config;
    while (filled.contains("%d")) filled.replace(filled.find("%d"), 2, home);

    setenv("TIDEWELL_TEST_KEYS", (home + "/.ssh").c_str(), 1);
    SshConfigImport first = import(filled);
    EXPECT_EQ(hosts(first), "a=a(open)\nb=b(open)\nc=h(locked)\nd=d\ne=e(open)\nf=f\ng=i(open)\nj=j(signed)\n"
                            "l=h(open)\nm=m(open)\nn=n(open)\no=o(locked)\np=p\n");
    ASSERT_EQ(first.keys.size(), 3U);
    EXPECT_EQ(first.keys[0].publicKey, open.publicKey);
    EXPECT_EQ(first.keys[1].publicKey, locked.publicKey);
    EXPECT_EQ(first.hosts[0].auth, AuthMethod::key);
    EXPECT_EQ(first.hosts[3].auth, AuthMethod::agent);
    EXPECT_EQ(first.summary(),
              "Добавлено: 13 серверов, 3 ключа. Введите пароль ключа в разделе «Ключи»: «locked»");
    first.keys.push_back(first.keys[1]);
    EXPECT_TRUE(first.summary().ends_with("Введите пароли ключей в разделе «Ключи»: «locked», «locked»"));

    vault.keys = {{.name = "mine", .privateKey = open.privateKey + "\n"}};
    const SshConfigImport second = import("Host a\nIdentityFile ~/.ssh/open\n");
    EXPECT_EQ(hosts(second), "a=a(mine)\n");
    EXPECT_EQ(second.summary(), "Добавлено: 1 сервер");
}

TEST_F(SshConfigImportTest, leavesTheLoginToSshWhereThePersonGoesOnFromTheServer) {
    write("id", KeyTools::generateEd25519Key("")->privateKey);
    struct Case {
        std::string config;
        std::string hosts;
    };
    const Case cases[] = {
        {"Host web\nHostName h\nForwardAgent yes\n", "web=web\n"},
        {"Host web.example.org\nForwardAgent $SSH_AUTH_SOCK\n", "web.example.org=web.example.org\n"},
        {"Host web\nHostName web.example\nHost web*\nForwardAgent yes\n", "web=web\n"},
        {"Host web\nHostName h\nHost *\nForwardAgent yes\n", "web=h(id)\n"},
    };
    for (const Case& example : cases) {
        std::string config = example.config;
        config.insert(config.find('\n') + 1, "IdentityFile ~/.ssh/id\n");
        EXPECT_EQ(hosts(import(config)), example.hosts) << config;
    }
}

TEST_F(SshConfigImportTest, leavesOutWhatTheVaultHas) {
    const HostEntry gate{.label = "Шлюз", .hostname = "g", .auth = AuthMethod::agent};
    vault.hosts = {{.label = "web", .hostname = "other"}, gate, {.label = "gone", .deleted = true}};
    const SshConfigImport result =
        import("Host web gone\nHost gate\nHostName g\nHost inner\nHostName i\nProxyJump gate\n");
    EXPECT_EQ(hosts(result), "gone=gone\ninner=i>Шлюз\n");
    EXPECT_EQ(result.hosts[0].displayAddress(), me + "gone"); // on another machine, too
    vault.hosts.insert(vault.hosts.end(), result.hosts.begin(), result.hosts.end());
    EXPECT_EQ(import("Host web inner\n").summary(), "В ~/.ssh/config нет новых серверов");
}

TEST_F(SshConfigImportTest, knowsServersBehindJumpHostsAgainWhateverTheyAreCalledNow) {
    const std::string config = "Host inner\nHostName i\nProxyJump gate\nHost gate\nHostName g\n";
    vault.hosts = import(config).hosts;
    ASSERT_EQ(vault.hosts.size(), 2U);
    for (HostEntry& host : vault.hosts) host.label = "Мой " + host.label;
    EXPECT_EQ(hosts(import(config)), "");
}

TEST_F(SshConfigImportTest, notesTheAddressWhereOnlySshKnowsIt) {
    const SshConfigImport result = import("Host web\nHostName 192.168.7.1\nCiphers +3des-cbc\n"
                                          "Host db\nHostName 192.168.7.2\nHost mail\nCiphers +3des-cbc\n");
    EXPECT_EQ(notesOf(result, "web"), "Адрес в ~/.ssh/config: 192.168.7.1");
    EXPECT_EQ(notesOf(result, "db"), "");
    EXPECT_EQ(notesOf(result, "mail"), "");
}

TEST_F(SshConfigImportTest, tellsWhatSshDislikes) {
    const SshConfigImport result = import("Host web\nFrobnicate yes\n");
    EXPECT_THAT(result.hosts, testing::IsEmpty());
    EXPECT_THAT(result.summary(), testing::EndsWith("line 2: Bad configuration option: frobnicate"));
    EXPECT_EQ(SshConfigImport::from(SshConfigReading::of({.path = "/none/config"}, tools), vault).summary(),
              "Импорт не удался: файла ~/.ssh/config нет");
    EXPECT_EQ(import("Match exec \"kill -9 $PPID\"\nHost web\n").summary(),
              "Импорт не удался: ssh не отвечает");
}

TEST_F(SshConfigImportTest, savesAllAtOnceIntoAnOpenVault) {
    OpenVault machine;
    write("config", "Host a b\n");
    const auto reading = QCoro::waitFor(SshConfigReading::inBackground(file, tools));
    machine.store.lock();
    EXPECT_EQ(SshConfigImport::into(machine.store, reading).summary(),
              "Импорт не удался: хранилище заблокировано");
    machine.open();
    SshConfigImport::into(machine.store, reading);
    EXPECT_EQ(machine.store.visibleHosts().size(), 2U);
    EXPECT_EQ(machine.store.lastError(), std::nullopt);
}
