#include "app/vault/LocalFile.h"

#include "platform/Base64.h"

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

} // namespace

std::string LocalFile::json() const {
    QJsonObject object{{"salt"_L1, QString::fromStdString(salt)},
                       {"iterations"_L1, qint64{iterations}},
                       {"blob"_L1, QString::fromStdString(blob)},
                       {"remoteRev"_L1, qint64{remoteRev}},
                       {"dirty"_L1, dirty}};
    if (email) object["email"_L1] = QString::fromStdString(*email);
    return QJsonDocument(object).toJson(QJsonDocument::Compact).toStdString();
}

std::optional<LocalFile> LocalFile::fromJson(std::string_view text) {
    const auto bytes = QByteArray::fromRawData(text.data(), static_cast<qsizetype>(text.size()));
    StrictReader field(QJsonDocument::fromJson(bytes).object());
    LocalFile file;
    field("salt"_L1, file.salt);
    field("iterations"_L1, file.iterations);
    field("blob"_L1, file.blob);
    field("remoteRev"_L1, file.remoteRev);
    field("dirty"_L1, file.dirty);
    field("email"_L1, file.email);
    return field.complete() ? std::optional(std::move(file)) : std::nullopt;
}

std::expected<MasterKeys, VaultError> LocalFile::deriveKeys(std::string_view password) const {
    const auto bytes = platform::base64Decoded(salt);
    if (!bytes) return std::unexpected(VaultError{VaultError::Kind::corrupted});
    return MasterKeys::derive(password, *bytes, iterations);
}

std::expected<VaultData, VaultError> LocalFile::open(const MasterKeys& keys) const {
    const auto box = platform::base64Decoded(blob);
    if (!box) return std::unexpected(VaultError{VaultError::Kind::corrupted});
    return keys.open(*box);
}

std::expected<void, VaultError> LocalFile::seal(const VaultData& vault, const MasterKeys& keys) {
    const auto box = keys.seal(vault);
    if (!box) return std::unexpected(box.error());
    blob = platform::base64Encoded(*box);
    return {};
}

} // namespace tidewell
