/*
 * Plays the sync service in memory. answer() counts requests and swaps in the error page where
 * told to, serve() chooses by method and path and checks the bearer token, and the remaining
 * methods read or change the account map. An account's revision starts at 1 and rises with each
 * accepted upload, so a client that builds on an older one is noticed.
 */
#include "tools/sync-server/Accounts.h"

#include <QCryptographicHash>
#include <QJsonDocument>
#include <QUrlQuery>

using namespace Qt::StringLiterals;

namespace {

QJsonObject refusal(const char* code) {
    return {{"error"_L1, QLatin1StringView(code)}};
}

} // namespace

HttpServer::Reply Accounts::answer(const HttpServer::Request& request) {
    const HttpServer::Reply failure{500, "text/html", "<h1>Internal Server Error</h1>"};
    // Counting starts at 1, so a setting of 0 matches no request. The failing request never
    // reaches serve() and changes nothing.
    if (++requests_ == mischief_.fail) return failure;
    const HttpServer::Reply reply = serve(request);
    // The request has already been carried out here, so a client that repeats it meets the changed
    // state: a lost registration gets 409 the second time.
    return requests_ == mischief_.lose ? failure : reply;
}

HttpServer::Reply Accounts::serve(const HttpServer::Request& request) {
    const QString endpoint = QString::fromLatin1(request.method) + " " + request.target.path();
    const QJsonObject body = QJsonDocument::fromJson(request.body).object();
    const auto email = QString::fromUtf8(request.headers["x-tidewell-email"]);
    const auto account = accounts_.find(email);
    // The comparison with end() comes first because an unknown e-mail has no account to read the
    // token from.
    const bool isOwner = account != accounts_.end() &&
                         request.headers["authorization"] == "Bearer " + account->auth.toLatin1();

    Answer answer{404, refusal("not_found")};
    if (endpoint == "GET /v2/meta") {
        // As forms are read: a bare "+" stands for a space.
        QString query = request.target.query(QUrl::FullyEncoded).replace('+', ' ');
        // Plus signs were replaced while the query was still encoded, so an escaped one survives:
        // "a%2Bb" becomes "a+b" here, while "a+b" becomes "a b".
        answer = meta(QUrlQuery(query).queryItemValue("email", QUrl::FullyDecoded));
    } else if (endpoint == "POST /v2/register") {
        answer = registerAccount(body);
    } else if (!isOwner) {
        // Branches below this one may use `account`, which is known to be valid there. An unknown
        // endpoint therefore gives 401 without a valid token and 404 with one.
        answer = {401, refusal("unauthorized")};
    } else if (endpoint == "GET /v2/vault") {
        answer = pull(*account);
    } else if (endpoint == "PUT /v2/vault") {
        answer = push(*account, body);
    } else if (endpoint == "DELETE /v2/account") {
        accounts_.erase(account);
        answer = {200, {}};
    } else if (endpoint == "POST /v2/events" || endpoint == "POST /v2/account/settings") {
        answer = {200, {}};
    }
    return {answer.status, "application/json", QJsonDocument(answer.fields).toJson(QJsonDocument::Compact)};
}

Accounts::Answer Accounts::meta(const QString& email) const {
    // Whether an account exists is nobody's business, so each e-mail has a salt.
    const QByteArray madeUp = QCryptographicHash::hash(email.toUtf8(), QCryptographicHash::Sha256).first(16);
    // Hashing the e-mail gives a stranger the same salt at every query; 16 bytes make 24 base64
    // characters.
    const Account stranger{.salt = QString::fromLatin1(madeUp.toBase64()), .iterations = 600'000};
    const Account account = accounts_.value(email, stranger);
    const qint64 iterations = mischief_.iterations ? mischief_.iterations : account.iterations;
    return {200, {{"salt"_L1, account.salt}, {"iterations"_L1, iterations}}};
}

Accounts::Answer Accounts::registerAccount(const QJsonObject& body) {
    const QString email = body["email"_L1].toString();
    if (!email.contains('@')) return {400, refusal("invalid_email")};
    if (accounts_.contains(email)) return {409, refusal("email_taken")};
    const Account account{.salt = body["salt"_L1].toString(),
                          .iterations = body["iterations"_L1].toInteger(),
                          .auth = body["auth"_L1].toString(),
                          .blob = body["blob"_L1].toString()};
    accounts_[email] = account;
    return {201, {{"rev"_L1, account.rev}}};
}

Accounts::Answer Accounts::pull(const Account& account) const {
    QJsonObject fields{{"rev"_L1, account.rev}, {"blob"_L1, account.blob}};
    // Only the reply is spoiled; the stored blob stays whole. The "?" added below isn't a base64
    // character.
    if (mischief_.blob == "missing") fields.remove("blob"_L1);
    if (mischief_.blob == "damaged") fields["blob"_L1] = account.blob + "?";
    return {200, fields};
}

Accounts::Answer Accounts::push(Account& account, const QJsonObject& body) {
    // With revision 1 stored, an upload based on 1 is taken and answers 2; a second one based on 1
    // gets 409 and learns of 2. A missing base counts as 0, which no account has.
    const bool isOutdated = body["base_rev"_L1].toInteger() != account.rev;
    // An outdated upload doesn't use up a planned conflict, since the right side isn't evaluated
    // then. With a setting of 2, two up-to-date uploads are refused and the third passes.
    if (isOutdated || mischief_.conflicts-- > 0) return {409, {{"rev"_L1, account.rev}}};
    account.blob = body["blob"_L1].toString();
    return {200, {{"rev"_L1, ++account.rev}}};
}
