#include "app/vault/VaultData.h"

#include <gtest/gtest.h>

using namespace tidewell;
using platform::Uuid;

namespace {

constexpr char id[] = "6F9619FF-8B86-D011-B42D-00CF4FC964FF";

HostEntry host(std::string_view fields) {
    const auto data =
        VaultData::fromJson("{\"hosts\":[{\"id\":\"" + std::string(id) + "\"" + std::string(fields) + "}]}");
    EXPECT_TRUE(data && data->hosts.size() == 1) << fields;
    return data && !data->hosts.empty() ? data->hosts[0] : HostEntry();
}

Timestamp at(std::int64_t milliseconds) {
    return Timestamp(std::chrono::milliseconds(milliseconds));
}

} // namespace

TEST(VaultData, aFieldThatCannotBeReadTakesItsDefault) {
    const HostEntry plain{.id = *Uuid::parsed(id), .updatedAt = at(0)};
    const auto with = [&](auto change) {
        HostEntry entry = plain;
        change(entry);
        return entry;
    };
    struct Case {
        const char* fields;
        HostEntry expected;
    };
    const Case cases[] = {
        {"", plain},
        {R"(,"port":"2222")", plain},
        {R"(,"port":22.5)", plain},
        {R"(,"port":true)", plain},
        {R"(,"port":8022.0)", with([](HostEntry& entry) { entry.port = 8022; })},
        {R"(,"port":9007199254740993)", with([](HostEntry& entry) { entry.port = 9007199254740993; })},
        {R"(,"deleted":1)", plain},
        {R"(,"deleted":true)", with([](HostEntry& entry) { entry.deleted = true; })},
        {R"(,"auth":"PASSWORD")", plain},
        {R"(,"auth":"agent")", with([](HostEntry& entry) { entry.auth = AuthMethod::agent; })},
        {R"(,"keyId":null,"jumpHostId":"{6f9619ff-8b86-d011-b42d-00cf4fc964ff}")", plain},
        {R"(,"keyId":"6f9619ff-8b86-d011-b42d-00cf4fc964ff")",
         with([](HostEntry& entry) { entry.keyId = Uuid::parsed(id); })},
        {R"(,"label":7,"notes":null,"unknown":[])", plain},
        {R"(,"updatedAt":"1700000000000")", plain},
        {R"(,"updatedAt":1700000000000.4998)",
         with([](HostEntry& entry) { entry.updatedAt = at(1700000000000); })},
        {R"(,"updatedAt":1e300)", with([](HostEntry& entry) { entry.updatedAt = at(1LL << 53); })},
    };
    for (const Case& example : cases) EXPECT_EQ(host(example.fields), example.expected) << example.fields;
}

TEST(VaultData, aKeyKeepsWhatBelongsToItWhereverItWasReplaced) {
    const auto key = [](const char* name, const char* privateKey, const char* passphrase,
                        const char* publicKey) {
        return SSHKeyEntry{.id = *Uuid::parsed(id),
                           .name = name,
                           .privateKey = privateKey,
                           .passphrase = passphrase,
                           .publicKey = publicKey,
                           .updatedAt = at(0)};
    };
    const SSHKeyEntry before = key("a", "old", "", "old.pub");
    const SSHKeyEntry replaced = key("a", "new", "secret", "new.pub");
    const SSHKeyEntry edited = key("b", "old\n", "other", "old.pub me@laptop");
    const SSHKeyEntry both = key("b", "new", "secret", "new.pub");
    EXPECT_EQ(withChange(replaced, before, edited), both);
    EXPECT_EQ(withChange(edited, before, replaced), both);
    EXPECT_EQ(withChange(key("a", "old", "other", "old.pub"), before, key("b", "old\n", "", "old.pub")),
              key("b", "old\n", "other", "old.pub"));
}

TEST(VaultData, onlyTheEntryWithoutAValidIdIsLost) {
    const auto data = VaultData::fromJson(
        R"({"hosts":[{"label":"no id"},{"id":"6F9619FF-8B86-D011-B42D-00CF4FC964FF","label":"good"},)"
        R"({"id":"6F9619FF-8B86-D011-B42D-00CF4FC964FF "},7,null],"keys":{"id":1},"version":"2"})");
    ASSERT_TRUE(data);
    ASSERT_EQ(data->hosts.size(), 1u);
    EXPECT_EQ(data->hosts[0].label, "good");
    EXPECT_TRUE(data->keys.empty());
    EXPECT_EQ(data->version, 1);
}

TEST(VaultData, whatIsNoObjectFails) {
    for (const char* text : {"", "[]", "7", "{\"version\":", "{} {}"})
        EXPECT_FALSE(VaultData::fromJson(text)) << text;
}

TEST(VaultData, isWrittenInOneExactForm) {
    VaultData data{
        .hosts = {{.id = *Uuid::parsed(id), .label = "Сервер", .updatedAt = at(1700000000001)}},
        .keys = {{.id = *Uuid::parsed(id), .privateKey = "a\nb", .updatedAt = at(0)}},
        .snippets = {{.id = *Uuid::parsed(id), .command = "ls \"/\"", .updatedAt = at(0), .deleted = true}},
    };
    EXPECT_EQ(data.json(),
              R"({"hosts":[{"auth":"key","color":"","deleted":false,"group":"","hostname":"",)"
              R"("id":"6F9619FF-8B86-D011-B42D-00CF4FC964FF","label":"Сервер","notes":"","password":"",)"
              R"("port":22,"updatedAt":1700000000001,"username":""}],)"
              R"("keys":[{"deleted":false,"id":"6F9619FF-8B86-D011-B42D-00CF4FC964FF","name":"",)"
              R"("passphrase":"","privateKey":"a\nb","publicKey":"","updatedAt":0}],)"
              R"("snippets":[{"command":"ls \"/\"","deleted":true,)"
              R"("id":"6F9619FF-8B86-D011-B42D-00CF4FC964FF","name":"","updatedAt":0}],"version":1})");

    data.hosts[0].keyId = Uuid::random();
    data.hosts[0].jumpHostId = Uuid::random();
    data.hosts[0].auth = AuthMethod::password;
    data.hosts.push_back({.port = 9007199254740993});
    EXPECT_EQ(VaultData::fromJson(data.json()), data);
}

TEST(VaultData, tombstonesAreKeptFor180Days) {
    const Timestamp now = at(1'700'000'000'000);
    const Timestamp cutoff = now - std::chrono::days(180);
    const std::chrono::milliseconds moment(1);
    VaultData data{
        .hosts = {{.label = "a", .updatedAt = cutoff, .deleted = true},
                  {.label = "b", .updatedAt = cutoff - moment, .deleted = true},
                  {.label = "c", .updatedAt = at(0)}},
        .keys = {{.updatedAt = cutoff - moment, .deleted = true}},
        .snippets = {{.updatedAt = cutoff - moment, .deleted = true}},
    };
    data.purgeTombstones(now);
    ASSERT_EQ(data.hosts.size(), 2u);
    EXPECT_EQ(data.hosts[0].label + data.hosts[1].label, "ac");
    EXPECT_TRUE(data.keys.empty() && data.snippets.empty());
}

TEST(HostEntry, showsItsAddressWithoutWhatGoesWithoutSaying) {
    EXPECT_EQ((HostEntry{.hostname = "10.0.0.5"}).displayAddress(), "10.0.0.5");
    EXPECT_EQ((HostEntry{.hostname = "10.0.0.5", .port = 8022, .username = "admin"}).displayAddress(),
              "admin@10.0.0.5:8022");
}
