#include "platform/Settings.h"

#include "platform/File.h"
#include "platform/Log.h"

#include <QJsonDocument>
#include <QJsonObject>
#include <sys/stat.h>

namespace platform {

namespace {

QJsonValue jsonFrom(const Settings::Value& value) {
    struct Convert {
        QJsonValue operator()(bool flag) const { return flag; }
        QJsonValue operator()(std::int64_t number) const { return qint64{number}; }
        QJsonValue operator()(double number) const { return number; }
        QJsonValue operator()(const std::string& text) const { return QString::fromStdString(text); }
    };
    return std::visit(Convert(), value);
}

std::optional<Settings::Value> valueFrom(const QJsonValue& json) {
    if (json.isBool()) return json.toBool();
    if (json.isString()) return json.toString().toStdString();
    if (!json.isDouble()) return std::nullopt;
    const std::int64_t whole = json.toInteger(0);
    if (whole == json.toInteger(1)) return whole;
    return json.toDouble();
}

} // namespace

Settings::Settings(std::filesystem::path file) : file_(std::move(file)) {
    const auto text = readFile(file_);
    const auto document = QJsonDocument::fromJson(QByteArray::fromStdString(text.value_or("")));
    isDamaged_ = text ? !document.isObject() : text.error() != std::errc::no_such_file_or_directory;
    const QJsonObject object = document.object();
    for (auto member = object.begin(); member != object.end(); ++member)
        if (auto value = valueFrom(member.value())) values_[member.key().toStdString()] = std::move(*value);
}

void Settings::set(std::string_view key, Value value) {
    // JSON keeps no difference between 13 and 13.0, so there is none before it is saved either.
    value = valueFrom(jsonFrom(value)).value_or(value);
    const auto found = values_.find(key);
    if (found != values_.end() && found->second == value) return;
    values_.insert_or_assign(std::string(key), std::move(value));
    save();
    changed.notify(key);
}

void Settings::remove(std::string_view key) {
    const auto found = values_.find(key);
    if (found == values_.end()) return;
    values_.erase(found);
    save();
    changed.notify(key);
}

void Settings::save() {
    QJsonObject object;
    for (const auto& [key, value] : values_) object[QString::fromStdString(key)] = jsonFrom(value);

    std::error_code ignored;
    std::filesystem::create_directories(file_.parent_path().parent_path(), ignored);
    mkdir(file_.parent_path().c_str(), 0700);
    const auto saved = replaceFile(file_, QJsonDocument(object).toJson().toStdString(),
                                   isDamaged_ ? OldFile::kept : OldFile::replaced);
    if (saved)
        isDamaged_ = false;
    else
        log(LogLevel::error, "settings", file_.string() + ": " + saved.error().message());
}

} // namespace platform
