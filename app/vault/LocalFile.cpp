#include "app/vault/LocalFile.h"

#include "platform/Base64.h"

#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>

namespace tidewell {

using namespace Qt::StringLiterals;

namespace {

/// Takes fields from an object and remembers whether every one of them was there with its type.
class StrictReader {
  public:
    explicit StrictReader(QJsonObject object) : object_(std::move(object)) {}

    void operator()(QLatin1StringView key, std::string& text) {
        const QJsonValue value = object_[key];
        complete_ &= value.isString();
        text = value.toString().toStdString();
    }
    void operator()(QLatin1StringView key, std::int64_t& number) {
        const QJsonValue value = object_[key];
        number = value.toInteger(0);
        complete_ &= value.toInteger(1) == number; // else it is the default that was given
    }
    void operator()(QLatin1StringView key, bool& flag) {
        const QJsonValue value = object_[key];
        complete_ &= value.isBool();
        flag = value.toBool();
    }
    void operator()(QLatin1StringView key, std::optional<std::string>& text) {
        const QJsonValue value = object_[key];
        if (!value.isUndefined() && !value.isNull()) (*this)(key, text.emplace());
    }

    bool complete() const { return complete_; }

  private:
    QJsonObject object_;
    bool complete_ = true;
};

std::expected<VaultData, VaultError> opened(const std::string& text, const MasterKeys& keys) {
    const auto box = platform::base64Decoded(text);
    if (!box) return std::unexpected(VaultError{VaultError::Kind::corrupted});
    return keys.open(*box);
}

} // namespace

std::string LocalFile::json() const {
    QJsonObject object{{"salt"_L1, QString::fromStdString(salt)},
                       {"iterations"_L1, qint64{iterations}},
                       {"blob"_L1, QString::fromStdString(blob)},
                       {"remoteRev"_L1, qint64{remoteRev}},
                       {"dirty"_L1, dirty}};
    if (email) object["email"_L1] = QString::fromStdString(*email);
    QJsonArray copies;
    for (const std::string& copy : known) copies.append(QString::fromStdString(copy));
    if (!copies.isEmpty()) object["known"_L1] = copies;
    return QJsonDocument(object).toJson(QJsonDocument::Compact).toStdString();
}

std::optional<LocalFile> LocalFile::fromJson(std::string_view text) {
    const auto bytes = QByteArray::fromRawData(text.data(), static_cast<qsizetype>(text.size()));
    const QJsonObject object = QJsonDocument::fromJson(bytes).object();
    StrictReader field(object);
    LocalFile file;
    field("salt"_L1, file.salt);
    field("iterations"_L1, file.iterations);
    field("blob"_L1, file.blob);
    field("remoteRev"_L1, file.remoteRev);
    field("dirty"_L1, file.dirty);
    field("email"_L1, file.email);
    for (const auto& copy : object["known"_L1].toArray()) file.known.push_back(copy.toString().toStdString());
    return field.complete() ? std::optional(std::move(file)) : std::nullopt;
}

std::expected<MasterKeys, VaultError> LocalFile::deriveKeys(std::string_view password) const {
    const auto bytes = platform::base64Decoded(salt);
    if (!bytes) return std::unexpected(VaultError{VaultError::Kind::corrupted});
    return MasterKeys::derive(password, *bytes, iterations);
}

std::expected<VaultData, VaultError> LocalFile::open(const MasterKeys& keys) const {
    return opened(blob, keys);
}

std::vector<VaultData> LocalFile::openKnown(const MasterKeys& keys) const {
    std::vector<VaultData> vaults;
    for (const std::string& copy : dirty ? known : std::vector{blob})
        if (auto vault = opened(copy, keys)) vaults.push_back(std::move(*vault));
    return vaults;
}

std::expected<void, VaultError> LocalFile::seal(const VaultData& vault, const MasterKeys& keys,
                                                std::span<const VaultData> knownThere) {
    std::vector<std::string> copies;
    for (const VaultData& copy : knownThere) {
        const auto box = keys.seal(copy);
        if (!box) return std::unexpected(box.error());
        copies.push_back(platform::base64Encoded(*box));
    }
    const auto box = keys.seal(vault);
    if (!box) return std::unexpected(box.error());
    blob = platform::base64Encoded(*box);
    known = std::move(copies);
    return {};
}

} // namespace tidewell
