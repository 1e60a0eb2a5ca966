#include "app/vault/VaultData.h"

#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>
#include <algorithm>
#include <cmath>

namespace tidewell {

namespace {

using platform::Uuid;
using namespace Qt::StringLiterals;
using Key = QLatin1StringView;

QString qtText(std::string_view text) {
    return QString::fromUtf8(text.data(), static_cast<qsizetype>(text.size()));
}

/// Puts fields into an object; an optional one without a value is left out.
struct Writer {
    QJsonObject object;

    void operator()(Key key, const std::string& text) { object[key] = qtText(text); }
    void operator()(Key key, std::int64_t number) { object[key] = qint64{number}; }
    void operator()(Key key, bool flag) { object[key] = flag; }
    void operator()(Key key, AuthMethod method) { object[key] = qtText(nameOf(method)); }
    void operator()(Key key, const Uuid& id) { object[key] = qtText(id.text()); }
    void operator()(Key key, const std::optional<Uuid>& id) {
        if (id) object[key] = qtText(id->text());
    }
    void operator()(Key key, Timestamp time) { object[key] = qint64{time.time_since_epoch().count()}; }
};

/// Takes fields from an object; one that is missing or of another type keeps its default.
struct Reader {
    QJsonObject object;

    void operator()(Key key, std::string& text) const {
        if (const QJsonValue value = object[key]; value.isString()) text = value.toString().toStdString();
    }
    void operator()(Key key, std::int64_t& number) const { number = object[key].toInteger(number); }
    void operator()(Key key, bool& flag) const { flag = object[key].toBool(flag); }
    void operator()(Key key, AuthMethod& method) const {
        method = authMethodNamed(object[key].toString().toStdString()).value_or(method);
    }
    void operator()(Key key, Uuid& id) const { id = uuid(key).value_or(id); }
    void operator()(Key key, std::optional<Uuid>& id) const { id = uuid(key); }

    /// Other writers give fractions of a millisecond. Without a time the entry is from 1970: any other copy
    /// wins over it.
    void operator()(Key key, Timestamp& time) const {
        constexpr double furthest = 1LL << 53; // a double is exact up to here
        const double milliseconds = std::clamp(object[key].toDouble(), -furthest, furthest);
        time = Timestamp(std::chrono::milliseconds(std::llround(milliseconds)));
    }

    std::optional<Uuid> uuid(Key key) const { return Uuid::parsed(object[key].toString().toStdString()); }
};

/// What each kind of entry consists of, for the writer and the reader alike.
void visitFields(auto& field, auto& entry) {
    using Entry = std::remove_const_t<std::remove_reference_t<decltype(entry)>>;
    field("id"_L1, entry.id);
    if constexpr (std::is_same_v<Entry, HostEntry>) {
        field("label"_L1, entry.label);
        field("group"_L1, entry.group);
        field("hostname"_L1, entry.hostname);
        field("port"_L1, entry.port);
        field("username"_L1, entry.username);
        field("auth"_L1, entry.auth);
        field("keyId"_L1, entry.keyId);
        field("password"_L1, entry.password);
        field("jumpHostId"_L1, entry.jumpHostId);
        field("notes"_L1, entry.notes);
        field("color"_L1, entry.color);
    } else if constexpr (std::is_same_v<Entry, SSHKeyEntry>) {
        field("name"_L1, entry.name);
        field("privateKey"_L1, entry.privateKey);
        field("passphrase"_L1, entry.passphrase);
        field("publicKey"_L1, entry.publicKey);
    } else {
        static_assert(std::is_same_v<Entry, SnippetEntry>);
        field("name"_L1, entry.name);
        field("command"_L1, entry.command);
    }
    field("updatedAt"_L1, entry.updatedAt);
    field("deleted"_L1, entry.deleted);
}

template <typename Entry>
QJsonArray written(const std::vector<Entry>& entries) {
    QJsonArray array;
    for (const Entry& entry : entries) {
        Writer writer;
        visitFields(writer, entry);
        array.append(writer.object);
    }
    return array;
}

template <typename Entry>
std::vector<Entry> entriesFrom(const QJsonValue& list) {
    std::vector<Entry> entries;
    for (const auto& element : list.toArray()) {
        const Reader reader{element.toObject()};
        if (!reader.uuid("id"_L1)) continue;
        visitFields(reader, entries.emplace_back());
    }
    return entries;
}

} // namespace

std::string VaultData::json() const {
    const QJsonObject object{{"version"_L1, qint64{version}},
                             {"hosts"_L1, written(hosts)},
                             {"keys"_L1, written(keys)},
                             {"snippets"_L1, written(snippets)}};
    return QJsonDocument(object).toJson(QJsonDocument::Compact).toStdString();
}

std::expected<VaultData, std::string> VaultData::fromJson(std::string_view text) {
    QJsonParseError error;
    const auto bytes = QByteArray::fromRawData(text.data(), static_cast<qsizetype>(text.size()));
    const QJsonDocument document = QJsonDocument::fromJson(bytes, &error);
    if (error.error != QJsonParseError::NoError) return std::unexpected(error.errorString().toStdString());
    if (!document.isObject()) return std::unexpected("not a JSON object");

    const QJsonObject object = document.object();
    return VaultData{
        .version = object["version"_L1].toInteger(1),
        .hosts = entriesFrom<HostEntry>(object["hosts"_L1]),
        .keys = entriesFrom<SSHKeyEntry>(object["keys"_L1]),
        .snippets = entriesFrom<SnippetEntry>(object["snippets"_L1]),
    };
}

} // namespace tidewell
