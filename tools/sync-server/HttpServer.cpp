/*
 * Collects the bytes of each connection in a buffer of its own, cuts complete requests off its
 * front and hands them to the handler. The handler runs at once; its reply is turned into bytes
 * and written after the delay. Connections stay open for further requests until the socket
 * disconnects.
 */
#include "tools/sync-server/HttpServer.h"

#include <QTcpSocket>
#include <QTimer>
#include <algorithm>
#include <optional>

namespace {

/// Takes one request off the bytes that have arrived; none while it isn't complete.
std::optional<HttpServer::Request> takeRequest(QByteArray& arrived) {
    const qsizetype end = arrived.indexOf("\r\n\r\n");
    // The buffer is left as it is, so the next bytes continue the same request.
    if (end < 0) return std::nullopt;
    const QList<QByteArray> lines = arrived.first(end).split('\n');
    const QList<QByteArray> first = lines[0].split(' ');
    HttpServer::Request request{.method = first.value(0), .target = QUrl::fromEncoded(first.value(1))};
    for (const QByteArray& line : lines.sliced(1)) {
        const qsizetype colon = line.indexOf(':');
        // Splitting at "\n" leaves a "\r" on the line, which trimmed() removes. A line without a
        // colon is filed whole under the empty name.
        request.headers[line.first(std::max(colon, qsizetype{0})).toLower()] =
            line.sliced(colon + 1).trimmed();
    }
    const qsizetype start = end + 4;
    // Without the header the length is 0 and the body is empty.
    const qsizetype length = request.headers["content-length"].toLongLong();
    if (arrived.size() - start < length) return std::nullopt;
    request.body = arrived.sliced(start, length);
    // What follows belongs to the next request. With the blank line found at 40 and a length of
    // 10, the body starts at 44 and 54 bytes go.
    arrived.remove(0, start + length);
    return request;
}

QByteArray written(const HttpServer::Reply& reply) {
    return "HTTP/1.1 " + QByteArray::number(reply.status) + " -\r\nContent-Type: " + reply.type +
           "\r\nContent-Length: " + QByteArray::number(reply.body.size()) + "\r\n\r\n" + reply.body;
}

} // namespace

HttpServer::HttpServer(Handler handler, int delayMilliseconds)
    : handler_(std::move(handler)), delay_(delayMilliseconds) {
    QObject::connect(&server_, &QTcpServer::newConnection, &server_, [this] {
        while (QTcpSocket* connection = server_.nextPendingConnection()) serve(*connection);
    });
}

void HttpServer::serve(QTcpSocket& connection) {
    QObject::connect(&connection, &QTcpSocket::disconnected, &connection, &QObject::deleteLater);
    QObject::connect(&connection, &QTcpSocket::readyRead, &connection,
                     [this, &connection, arrived = QByteArray()]() mutable {
                         arrived += connection.readAll();
                         // One read may bring several requests or only part of one.
                         while (const auto request = takeRequest(arrived)) {
                             const QByteArray reply = written(handler_(*request));
                             // The connection is the timer's context, so a reply that is due after
                             // the socket is gone is dropped.
                             QTimer::singleShot(delay_, &connection,
                                                [&connection, reply] { connection.write(reply); });
                         }
                     });
}
