#include "app/tools/EditedEntry.h"

#include <gtest/gtest.h>

using namespace tidewell;

TEST(EditedEntry, holdsOnlyWhatThePersonChanged) {
    const HostEntry opened{.label = "web", .hostname = "h", .notes = "old"};
    HostEntry elsewhere = opened;
    elsewhere.port = 2222;
    elsewhere.notes = "from the other machine";
    elsewhere.updatedAt += std::chrono::seconds(5);
    const VaultData vault{.hosts = {elsewhere}};

    HostEntry edited = opened;
    edited.label = "web-1";
    edited.notes = "new";
    HostEntry expected = elsewhere;
    expected.label = "web-1";
    expected.notes = "new";
    EXPECT_EQ(editedEntry(vault, opened, edited), expected);
    EXPECT_EQ(editedEntry(vault, opened, opened), std::nullopt)
        << "would beat changes that are still to come";
}

TEST(EditedEntry, comesWholeWhenItIsNewOrWasDeleted) {
    const SSHKeyEntry opened{.name = "old", .privateKey = "PRIVATE"};
    SSHKeyEntry edited = opened;
    edited.name = "new";
    EXPECT_EQ(editedEntry({}, opened, edited), edited);
    VaultData vault{.keys = {opened}};
    vault.tombstoneKey(opened.id);
    EXPECT_EQ(editedEntry(vault, opened, edited), edited);
}

TEST(EditedEntry, losesTheBlanksOfAPastedAddress) {
    const HostEntry opened;
    HostEntry edited = opened;
    edited.hostname = " \tweb.example.org\r\n";
    edited.username = "root\u00a0\n";
    edited.password = " secret ";
    const auto saved = editedEntry({}, opened, edited);
    ASSERT_TRUE(saved);
    EXPECT_EQ(saved->hostname, "web.example.org");
    EXPECT_EQ(saved->username, "root");
    EXPECT_EQ(saved->password, " secret ");
}
