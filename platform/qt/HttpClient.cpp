#include "platform/qt/HttpClient.h"

#include <QNetworkAccessManager>
#include <QNetworkReply>
#include <QNetworkRequest>
#include <QUrl>
#include <coroutine>
#include <system_error>

namespace platform {

namespace {

constexpr qint64 longestBody = 64 << 20;

QNetworkRequest qtRequest(const HttpRequest& request) {
    QNetworkRequest result(QUrl(QString::fromStdString(request.url), QUrl::StrictMode));
    for (const auto& [name, value] : request.headers)
        result.setRawHeader(QByteArray::fromStdString(name), QByteArray::fromStdString(value));
    result.setTransferTimeout(static_cast<int>(request.patience.count()));
    result.setAttribute(QNetworkRequest::CacheLoadControlAttribute, QNetworkRequest::AlwaysNetwork);
    result.setAttribute(QNetworkRequest::CookieLoadControlAttribute, QNetworkRequest::Manual);
    result.setAttribute(QNetworkRequest::CookieSaveControlAttribute, QNetworkRequest::Manual);
    // Qt would turn any other request into a GET, whose success says nothing about the change that was asked
    // for.
    result.setAttribute(QNetworkRequest::RedirectPolicyAttribute,
                        request.method == "GET" ? QNetworkRequest::SameOriginRedirectPolicy
                                                : QNetworkRequest::ManualRedirectPolicy);
    return result;
}

/// Qt counts refusals as errors too; only these mean that no whole reply came.
bool isBroken(QNetworkReply::NetworkError error) {
    constexpr auto firstRefusal = QNetworkReply::ContentAccessDenied;
    if (error == QNetworkReply::InsecureRedirectError) return false; // not followed; the reply is all there
    return (error != QNetworkReply::NoError && error < firstRefusal) ||
           error == QNetworkReply::ProtocolUnknownError || error == QNetworkReply::ProtocolFailure;
}

/// Goes on at once when the reply ends. Newer versions of QCoro wait for the event loop first, and by then a
/// reply may be gone with its client.
struct EndOf {
    QNetworkReply* reply;

    bool await_ready() const { return reply->isFinished(); }
    void await_suspend(std::coroutine_handle<> waiting) const {
        QObject::connect(reply, &QNetworkReply::finished, reply, [waiting] { waiting.resume(); });
    }
    void await_resume() const {}
};

} // namespace

HttpClient::HttpClient() : manager_(std::make_unique<QNetworkAccessManager>()) {}

HttpClient::~HttpClient() {
    for (QNetworkReply* reply : manager_->findChildren<QNetworkReply*>()) reply->abort();
}

QCoro::Task<std::expected<HttpReply, std::string>> HttpClient::send(HttpRequest request) {
    const QNetworkRequest prepared = qtRequest(request);
    const auto method = QByteArray::fromStdString(request.method);
    QNetworkReply* reply =
        request.body.empty()
            ? manager_->sendCustomRequest(prepared, method)
            : manager_->sendCustomRequest(prepared, method, QByteArray::fromStdString(request.body));
    auto whyAborted = std::errc::timed_out;
    QObject::connect(reply, &QNetworkReply::downloadProgress, reply, [&](qint64 received, qint64) {
        if (received <= longestBody) return;
        whyAborted = std::errc::message_size;
        reply->abort();
    });
    co_await EndOf(reply);
    reply->deleteLater();
    if (reply->error() == QNetworkReply::OperationCanceledError)
        co_return std::unexpected(std::make_error_code(whyAborted).message());
    if (isBroken(reply->error())) co_return std::unexpected(reply->errorString().toStdString());
    co_return HttpReply{
        .status = reply->attribute(QNetworkRequest::HttpStatusCodeAttribute).toInt(),
        .body = reply->readAll().toStdString(),
    };
}

} // namespace platform
