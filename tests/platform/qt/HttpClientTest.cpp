#include "platform/qt/HttpClient.h"

#include "tests/platform/qt/CannedServer.h"

#include <gtest/gtest.h>

using namespace platform;

namespace {

struct HttpClientTest : testing::Test {
    std::expected<HttpReply, std::string> get() {
        return QCoro::waitFor(client.send({.url = server.url() + "/a"}));
    }

    CannedServer server;
    HttpClient client;
};

} // namespace

TEST_F(HttpClientTest, givesRefusalsWithTheirBody) {
    for (const int status : {200, 204, 400, 401, 404, 409, 500, 503}) {
        const std::string body = status == 204 ? "" : "why";
        server.answerWith(status, body);
        EXPECT_EQ(get(), (HttpReply{status, body}));
    }
    for (const char* scheme : {"Basic realm=\"x\"", "Bearer"}) {
        server.answerWith(401, "why", std::string("WWW-Authenticate: ") + scheme + "\r\n");
        EXPECT_EQ(get(), (HttpReply{401, "why"})) << scheme;
    }
}

TEST_F(HttpClientTest, aReplyThatDoesNotComeWholeIsNone) {
    for (const char* answer :
         {"HTTP/1.1 200 x\r\nContent-Length: 9\r\n\r\nhalf", "HTTP/1.1 200 x\r\nCont", "nonsense\r\n\r\n"}) {
        server.answer = answer;
        const auto reply = get();
        EXPECT_FALSE(reply) << answer;
        if (!reply) EXPECT_NE(reply.error(), "") << answer;
    }
    const auto refused = QCoro::waitFor(client.send({.url = "http://127.0.0.1:1/"}));
    EXPECT_EQ(refused.error(), "Connection refused");
    EXPECT_FALSE(QCoro::waitFor(client.send({.url = "http://exa mple/"})));
}

TEST_F(HttpClientTest, staysWithTheServerItWasSentTo) {
    CannedServer other;
    other.answerWith(200, "stolen");
    server.answerWith(302, "moved", "Location: " + other.url() + "/\r\n");
    const auto reply =
        QCoro::waitFor(client.send({.url = server.url(), .headers = {{"Authorization", "s"}}}));
    EXPECT_EQ(reply, (HttpReply{302, ""}));
    EXPECT_TRUE(other.requests.empty());
}

TEST_F(HttpClientTest, aRedirectedChangeIsNotDone) {
    server.answerWith(302, "", "Location: /elsewhere\r\n");
    for (const char* method : {"PUT", "POST", "DELETE"}) {
        const auto reply = QCoro::waitFor(client.send({.method = method, .url = server.url(), .body = "b"}));
        EXPECT_EQ(reply, (HttpReply{302, ""})) << method;
    }
    EXPECT_EQ(server.requests.size(), 3u);
}

TEST_F(HttpClientTest, keepsNoCookies) {
    server.answerWith(200, "", "Set-Cookie: a=b\r\n");
    get();
    get();
    ASSERT_EQ(server.requests.size(), 2u);
    EXPECT_FALSE(server.requests[1].contains("cookie")) << server.requests[1];
}

TEST_F(HttpClientTest, callsOffWhatIsUnderWayWhenItGoes) {
    auto brief = std::make_unique<HttpClient>();
    auto task = brief->send({.url = server.url()});
    brief.reset();
    ASSERT_TRUE(task.isReady());
    EXPECT_FALSE(QCoro::waitFor(task));
}
