#pragma once

#include "tools/sync-server/HttpServer.h"

#include <QJsonObject>
#include <QMap>

/// The accounts of a sync server that forgets them when it ends, and that can be told to misbehave.
class Accounts {
  public:
    struct Mischief {
        int conflicts = 0;  ///< so many uploads are refused as outdated
        QString blob;       ///< "missing" or "damaged": how the vault is sent
        int iterations = 0; ///< what the salt query says in place of the truth
        int fail = 0;       ///< the number of the request that fails, from 1
        int lose = 0;       ///< of the one that works, and whose answer is lost
    };

    explicit Accounts(Mischief mischief) : mischief_(std::move(mischief)) {}

    HttpServer::Reply answer(const HttpServer::Request& request);

  private:
    HttpServer::Reply serve(const HttpServer::Request& request);

    struct Account {
        QString salt; ///< in base64, like the others
        qint64 iterations;
        QString auth{};
        QString blob{};
        qint64 rev = 1;
    };
    struct Answer {
        int status;
        QJsonObject fields;
    };

    Answer meta(const QString& email) const;
    Answer registerAccount(const QJsonObject& body);
    Answer pull(const Account& account) const;
    Answer push(Account& account, const QJsonObject& body);

    Mischief mischief_;
    int requests_ = 0;
    QMap<QString, Account> accounts_; ///< by e-mail
};
