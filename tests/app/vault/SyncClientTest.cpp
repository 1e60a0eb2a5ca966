#include "app/vault/SyncClient.h"

#include "platform/Base64.h"
#include "tests/platform/qt/CannedServer.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

using namespace tidewell;
using testing::HasSubstr;
using testing::Not;
using testing::StartsWith;

namespace {

struct SyncClientTest : testing::Test {
    CannedServer server;
    platform::HttpClient http;
    SyncClient client{.baseURL = server.url(), .email = "a+b@example.org", .http = &http};
    const SyncClient::Credential credential{MasterKeys::derive("p", {}, 1)->authKey};
};

/// What an answer came to, in one line.
std::string told(const VaultError& error) {
    return error.kind == VaultError::Kind::network ? "network" : error.message;
}
std::string told(const std::expected<SyncClient::Meta, VaultError>& meta) {
    return meta ? std::to_string(meta->salt.size()) + " " + std::to_string(meta->iterations)
                : told(meta.error());
}
std::string told(const std::expected<std::int64_t, VaultError>& rev) {
    return rev ? "rev " + std::to_string(*rev) : told(rev.error());
}
std::string told(const std::expected<SyncClient::Copy, VaultError>& copy) {
    if (!copy) return told(copy.error());
    return "rev " + std::to_string(copy->rev) +
           (copy->vault ? " with " + std::to_string(copy->vault->size()) : " without");
}
std::string told(const std::expected<SyncClient::PushResult, VaultError>& pushed) {
    if (!pushed) return told(pushed.error());
    return (pushed->outcome == SyncClient::PushResult::stored ? "stored " : "conflict ") +
           std::to_string(pushed->rev);
}
std::string told(const std::expected<void, VaultError>& done) {
    return done ? "done" : told(done.error());
}

} // namespace

TEST_F(SyncClientTest, readsEachReplyForWhatItIs) {
    const auto meta = [&] { return told(QCoro::waitFor(client.meta())); };
    const auto registered = [&] { return told(QCoro::waitFor(client.registerAccount({}, credential))); };
    const auto pull = [&] { return told(QCoro::waitFor(client.pull(credential))); };
    const auto push = [&] { return told(QCoro::waitFor(client.push(1, {}, credential))); };
    const auto deleted = [&] { return told(QCoro::waitFor(client.deleteAccount(credential))); };
    const auto notify = [&] { return told(QCoro::waitFor(client.setNotifyHosts(true, credential))); };

    struct Case {
        std::function<std::string()> ask;
        int status;
        const char* body;
        const char* answer;
    };
    const Case cases[] = {
        {meta, 200, R"({"salt":"AAEC","iterations":600000})", "3 600000"},
        {meta, 200, R"({"salt":"AAE","iterations":600000})", "сервер ответил HTTP 200"},
        {meta, 200, R"({"salt":"AAEC","iterations":"1"})", "сервер ответил HTTP 200"},
        {registered, 201, R"({"rev":7})", "rev 7"},
        {registered, 201, R"({"rev":"7"})", "rev 1"},
        {registered, 200, R"({"rev":7})", "сервер ответил HTTP 200"},
        {registered, 409, R"({"error":"email_taken"})",
         "аккаунт с этим e-mail уже есть — войдите в него («Подключить существующее»)"},
        {pull, 200, R"({"rev":3,"blob":"AAEC"})", "rev 3 with 3"},
        {pull, 200, "{}", "rev 0 without"},
        {pull, 200, R"({"rev":3,"blob":null})", "rev 3 without"},
        {pull, 200, R"({"rev":3,"blob":"AAE"})", "сервер ответил HTTP 200"},
        {pull, 200, R"({"rev":3,"blob":5})", "сервер ответил HTTP 200"},
        {pull, 200, "<h1>Welcome</h1>", "сервер ответил HTTP 200"},
        {pull, 200, R"({"rev":3,"blob":"AA)", "network"},
        {pull, 401, R"({"error":"unauthorized"})", "неверный e-mail или мастер-пароль"},
        {pull, 403, R"({"error":"unauthorized"})", "неверный e-mail или мастер-пароль"},
        {pull, 429, R"({"error":"too_many_attempts"})", "слишком много попыток, подождите 15 минут"},
        {pull, 500, "<h1>Sorry</h1>", "сервер ответил HTTP 500"},
        {pull, 500, R"({"error":"out of order"})", "out of order"},
        {pull, 500, R"({"error":5})", "сервер ответил HTTP 500"},
        {push, 200, R"({"rev":4})", "stored 4"},
        {push, 409, R"({"rev":5})", "conflict 5"},
        {push, 200, "{}", "сервер ответил HTTP 200"},
        {push, 409, "{}", "сервер ответил HTTP 409"},
        {push, 500, R"({"rev":5})", "сервер ответил HTTP 500"},
        {deleted, 200, "", "done"},
        {deleted, 404, "", "сервер ответил HTTP 404"},
        {notify, 200, "", "done"},
    };
    for (const Case& example : cases) {
        server.answerWith(example.status, example.body);
        EXPECT_EQ(example.ask(), example.answer) << example.status << " " << example.body;
    }

    server.answerWith(500, R"({"error":")" + std::string(1 << 20, 'x') + R"("})");
    EXPECT_EQ(pull(), std::string(200, 'x')) << "the window would stand still";

    server.answer = "HTTP/1.1 200 x\r\nContent-Length: 99\r\n\r\n{\"rev\":3}";
    EXPECT_EQ(pull(), "network");
}

TEST_F(SyncClientTest, provesWhoAsksOnlyWhereItMust) {
    const std::string proof = "Bearer " + platform::base64Encoded(credential.bytes());
    server.answerWith(200, "{}");
    QCoro::waitFor(client.meta());
    EXPECT_THAT(server.requests.back(), StartsWith("GET /v2/meta?email=a%2Bb@example.org HTTP/1.1\r\n"));
    EXPECT_THAT(server.requests.back(), Not(HasSubstr("Bearer")));

    client.baseURL += "/some%20where/";
    QCoro::waitFor(client.post({.isAdded = true, .name = "web", .device = "desk"}, credential));
    const std::string& event = server.requests.back();
    EXPECT_THAT(event, StartsWith("POST /some%20where/v2/events HTTP/1.1\r\n"));
    EXPECT_THAT(event, HasSubstr("\r\nauthorization: " + proof + "\r\n"));
    EXPECT_THAT(event, HasSubstr("\r\nx-tidewell-email: a+b@example.org\r\n"));
    EXPECT_THAT(event, HasSubstr("\r\ncontent-type: application/json\r\n"));
    EXPECT_THAT(event, HasSubstr(R"({"device":"desk","name":"web","type":"host_added"})"));
}

TEST_F(SyncClientTest, anEmailCannotAddHeaders) {
    for (const char* email : {"a@example.org\r\nX: y", "a@example.org\n", "a\x7f@example.org"}) {
        client.email = email;
        EXPECT_EQ(told(QCoro::waitFor(client.pull(credential))), "проверьте e-mail");
        EXPECT_EQ(told(QCoro::waitFor(client.meta())), "проверьте e-mail");
    }
    EXPECT_TRUE(server.requests.empty());
}
