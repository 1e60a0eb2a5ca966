#pragma once

#include <QTcpServer>
#include <QTcpSocket>
#include <algorithm>
#include <cctype>
#include <string>
#include <vector>

/// Answers every connection with the same bytes, whatever is asked, and closes it.
class CannedServer {
  public:
    CannedServer() {
        server_.listen(QHostAddress::LocalHost);
        QObject::connect(&server_, &QTcpServer::newConnection, &server_, [this] {
            QTcpSocket* connection = server_.nextPendingConnection();
            const std::size_t number = requests.size();
            requests.emplace_back();
            QObject::connect(connection, &QTcpSocket::readyRead, connection, [this, connection, number] {
                requests[number] += connection->readAll().toStdString();
                lowerHeaderNames(requests[number]);
                if (!isComplete(requests[number]) || answer.empty()) return;
                connection->write(answer.data(), static_cast<qint64>(answer.size()));
                connection->disconnectFromHost();
            });
        });
    }

    std::string url() const { return "http://127.0.0.1:" + std::to_string(server_.serverPort()); }

    void answerWith(int status, const std::string& body, const std::string& headers = "") {
        answer = "HTTP/1.1 " + std::to_string(status) +
                 " x\r\nContent-Length: " + std::to_string(body.size()) + "\r\nConnection: close\r\n" +
                 headers + "\r\n" + body;
    }

    std::string answer;                ///< empty: the connection stays open, and silent
    std::vector<std::string> requests; ///< with the names of their headers in lower case

  private:
    /// Each version of Qt spells them in its own way.
    static void lowerHeaderNames(std::string& request) {
        const std::size_t end = std::min(request.find("\r\n\r\n"), request.size());
        bool isName = false; // the first line has none
        for (std::size_t i = 0; i < end; ++i) {
            if (request[i] == '\n') isName = true;
            if (request[i] == ':') isName = false;
            if (isName) request[i] = static_cast<char>(std::tolower(request[i]));
        }
    }
    static bool isComplete(const std::string& request) {
        const std::size_t end = request.find("\r\n\r\n");
        if (end == std::string::npos) return false;
        const std::string name = "content-length: ";
        const std::size_t length = request.find(name);
        if (length > end) return true;
        return request.size() >= end + 4 + std::stoul(request.substr(length + name.size()));
    }

    QTcpServer server_;
};
