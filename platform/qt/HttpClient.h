#pragma once

#include <QCoroTask>
#include <chrono>
#include <expected>
#include <memory>
#include <string>
#include <utility>
#include <vector>

class QNetworkAccessManager;

namespace platform {

struct HttpRequest {
    std::string method = "GET";
    std::string url;
    std::vector<std::pair<std::string, std::string>> headers{};
    std::string body{};
    std::chrono::milliseconds patience{25'000}; ///< how long nothing may arrive
};

struct HttpReply {
    int status;
    std::string body;

    bool operator==(const HttpReply&) const = default;
};

/// Talks to servers, on the main thread. It keeps neither cookies nor copies of replies, and checks
/// certificates. Only a GET is redirected, and only within its origin.
class HttpClient {
  public:
    HttpClient();
    /// Calls off what is still under way.
    ~HttpClient();

    /// A refusal is a reply like any other. Fails, with words for the user, when the reply breaks off or
    /// nothing arrives for too long. Qt can't always tell that a chunked reply broke off, so a body that
    /// must be whole has to show it by its form. The client may be gone when the task ends.
    QCoro::Task<std::expected<HttpReply, std::string>> send(HttpRequest request);

  private:
    std::unique_ptr<QNetworkAccessManager> manager_;
};

} // namespace platform
