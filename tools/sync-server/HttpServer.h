/*
 * Listens on the local machine and passes each parsed request to one handler, whose reply goes
 * back over the same connection.
 */
#pragma once

#include <QByteArray>
#include <QHash>
#include <QTcpServer>
#include <QUrl>
#include <functional>

/// As much of HTTP as one well-behaved client needs, on loopback.
class HttpServer {
  public:
    struct Request {
        QByteArray method;
        QUrl target;
        QHash<QByteArray, QByteArray> headers{}; ///< names in lower case
        QByteArray body{};
    };
    struct Reply {
        int status;
        QByteArray type;
        QByteArray body;
    };
    using Handler = std::function<Reply(const Request&)>;

    HttpServer(Handler handler, int delayMilliseconds);

    // Port 0 lets the system choose; port() then tells which one it took.
    bool listen(quint16 port) { return server_.listen(QHostAddress::LocalHost, port); }
    quint16 port() const { return server_.serverPort(); }

  private:
    void serve(QTcpSocket& connection);

    Handler handler_;
    int delay_;
    // Declared last, so it and its sockets go before the handler they call.
    QTcpServer server_;
};
