#include "app/vault/SyncClient.h"

#include "platform/Base64.h"

#include <QJsonDocument>
#include <QUrl>
#include <algorithm>
#include <system_error>

namespace tidewell {

using namespace Qt::StringLiterals;

namespace {

constexpr qsizetype longestComplaint = 200; // letters of a server's own words; the window paints them

struct Refusal {
    std::string_view code;
    std::string_view message;
    VaultError::Kind kind = VaultError::Kind::server;
};
constexpr Refusal refusals[] = {
    {"unauthorized", "неверный e-mail или мастер-пароль", VaultError::Kind::unknownAccount},
    {"too_many_attempts", "слишком много попыток, подождите 15 минут"},
    {"email_taken", "аккаунт с этим e-mail уже есть — войдите в него («Подключить существующее»)",
     VaultError::Kind::takenEmail},
    {"invalid_email", "проверьте e-mail"},
    {"invalid_input", "проверьте e-mail"},
};

QString qtText(std::string_view text) {
    return QString::fromUtf8(text.data(), static_cast<qsizetype>(text.size()));
}

QString base64Text(std::span<const std::uint8_t> bytes) {
    return qtText(platform::base64Encoded(bytes));
}

std::optional<std::int64_t> integer(const QJsonValue& value) {
    const qint64 number = value.toInteger(0);
    if (value.toInteger(1) != number) return std::nullopt; // else it is the default that was given
    return number;
}

std::optional<platform::Bytes> bytes(const QJsonValue& value) {
    if (!value.isString()) return std::nullopt;
    return platform::base64Decoded(value.toString().toStdString());
}

/// Without the spaces and tabs around it, but with line breaks.
QStringView trimmed(QStringView text) {
    const auto isSpace = [](QChar character) {
        return character == u'\t' || character.category() == QChar::Separator_Space;
    };
    while (!text.isEmpty() && isSpace(text.front())) text = text.sliced(1);
    while (!text.isEmpty() && isSpace(text.back())) text.chop(1);
    return text;
}

bool hasControlCharacter(const QString& text) {
    return std::ranges::any_of(text, [](QChar c) { return c.category() == QChar::Other_Control; });
}

} // namespace

std::string SyncClient::normalized(std::string_view email) {
    const QString typed = qtText(email);
    return trimmed(typed).toString().toLower().toStdString();
}

struct SyncClient::Request {
    const char* method;
    QLatin1StringView path;
    std::optional<QJsonObject> body{};
    bool asksForEmail = false; ///< as the address's query
};

struct SyncClient::Reply {
    int status;
    bool hasFields; ///< whether the body is a JSON object
    QJsonObject fields;

    std::unexpected<VaultError> refusal() const {
        const QJsonValue error = fields["error"_L1];
        const std::string complaint = error.isString() ? error.toString().left(longestComplaint).toStdString()
                                                       : "сервер ответил HTTP " + std::to_string(status);
        const auto* known = std::ranges::find(refusals, complaint, &Refusal::code);
        if (known != std::end(refusals))
            return std::unexpected(VaultError{known->kind, std::string(known->message)});
        return std::unexpected(VaultError{VaultError::Kind::server, complaint});
    }
};

SyncClient::Answer<SyncClient::Reply> SyncClient::send(const Request& request,
                                                       const Credential* credential) const {
    if (hasControlCharacter(qtText(email)))
        co_return std::unexpected(VaultError{VaultError::Kind::server, "проверьте e-mail"});

    QUrl url(qtText(baseURL), QUrl::StrictMode);
    QString folder = url.path(QUrl::FullyEncoded);
    while (folder.endsWith('/')) folder.chop(1);
    url.setPath(folder + "/v2/" + request.path, QUrl::TolerantMode);
    // Servers read a bare "+" in a query as a space.
    if (request.asksForEmail) url.setQuery("email=" + QUrl::toPercentEncoding(qtText(email), "@"));

    platform::HttpRequest sent{
        .method = request.method, .url = url.toEncoded().toStdString(), .patience = patience};
    if (credential) {
        sent.headers.emplace_back("Authorization", "Bearer " + platform::base64Encoded(credential->bytes()));
        sent.headers.emplace_back("X-Tidewell-Email", email);
    }
    if (request.body) {
        sent.headers.emplace_back("Content-Type", "application/json");
        sent.body = QJsonDocument(*request.body).toJson(QJsonDocument::Compact).toStdString();
    }

    const auto reply = co_await http->send(std::move(sent));
    if (!reply) co_return std::unexpected(VaultError{VaultError::Kind::network, reply.error()});
    const auto document = QJsonDocument::fromJson(QByteArray::fromStdString(reply->body));
    if (reply->body.starts_with("{") && !document.isObject()) {
        const auto brokenOff = std::make_error_code(std::errc::connection_reset);
        co_return std::unexpected(VaultError{VaultError::Kind::network, brokenOff.message()});
    }
    co_return Reply{.status = reply->status, .hasFields = document.isObject(), .fields = document.object()};
}

SyncClient::Answer<SyncClient::Meta> SyncClient::meta() const {
    const auto reply = co_await send({.method = "GET", .path = "meta"_L1, .asksForEmail = true});
    if (!reply) co_return std::unexpected(reply.error());
    const auto salt = bytes(reply->fields["salt"_L1]);
    const auto iterations = integer(reply->fields["iterations"_L1]);
    if (reply->status != 200 || !salt || !iterations) co_return reply->refusal();
    co_return Meta{.salt = *salt, .iterations = *iterations};
}

SyncClient::Answer<std::int64_t> SyncClient::registerAccount(const LocalFile& vault,
                                                             const Credential& credential) const {
    const QJsonObject body{{"email"_L1, qtText(email)},
                           {"salt"_L1, qtText(vault.salt)},
                           {"iterations"_L1, qint64{vault.iterations}},
                           {"auth"_L1, base64Text(credential.bytes())},
                           {"blob"_L1, qtText(vault.blob)}};
    const auto reply = co_await send({.method = "POST", .path = "register"_L1, .body = body});
    if (!reply) co_return std::unexpected(reply.error());
    if (reply->status != 201) co_return reply->refusal();
    co_return integer(reply->fields["rev"_L1]).value_or(1);
}

SyncClient::Answer<void> SyncClient::deleteAccount(const Credential& credential) const {
    const auto reply = co_await send({.method = "DELETE", .path = "account"_L1}, &credential);
    if (!reply) co_return std::unexpected(reply.error());
    if (reply->status != 200) co_return reply->refusal();
    co_return {};
}

SyncClient::Answer<SyncClient::Copy> SyncClient::pull(const Credential& credential) const {
    const auto reply = co_await send({.method = "GET", .path = "vault"_L1}, &credential);
    if (!reply) co_return std::unexpected(reply.error());
    const QJsonValue blob = reply->fields["blob"_L1];
    auto vault = bytes(blob);
    // A copy that can't be read is not a missing one, which would be written over.
    const bool isReadable = reply->hasFields && (vault || blob.isUndefined() || blob.isNull());
    if (reply->status != 200 || !isReadable) co_return reply->refusal();
    co_return Copy{.rev = integer(reply->fields["rev"_L1]).value_or(0), .vault = std::move(vault)};
}

SyncClient::Answer<SyncClient::PushResult> SyncClient::push(std::int64_t baseRev,
                                                            std::span<const std::uint8_t> vault,
                                                            const Credential& credential) const {
    const QJsonObject body{{"base_rev"_L1, qint64{baseRev}}, {"blob"_L1, base64Text(vault)}};
    const auto reply = co_await send({.method = "PUT", .path = "vault"_L1, .body = body}, &credential);
    if (!reply) co_return std::unexpected(reply.error());
    const auto rev = integer(reply->fields["rev"_L1]);
    if (!rev || (reply->status != 200 && reply->status != 409)) co_return reply->refusal();
    co_return PushResult{.outcome = reply->status == 200 ? PushResult::stored : PushResult::conflict,
                         .rev = *rev};
}

SyncClient::Answer<void> SyncClient::setNotifyHosts(bool notify, const Credential& credential) const {
    const QJsonObject body{{"notify_hosts"_L1, notify}};
    const auto reply =
        co_await send({.method = "POST", .path = "account/settings"_L1, .body = body}, &credential);
    if (!reply) co_return std::unexpected(reply.error());
    if (reply->status != 200) co_return reply->refusal();
    co_return {};
}

QCoro::Task<> SyncClient::post(const HostEvent& event, const Credential& credential) const {
    const QJsonObject body{{"type"_L1, event.isAdded ? "host_added"_L1 : "host_removed"_L1},
                           {"name"_L1, qtText(event.name)},
                           {"device"_L1, qtText(event.device)}};
    co_await send({.method = "POST", .path = "events"_L1, .body = body}, &credential);
}

} // namespace tidewell
