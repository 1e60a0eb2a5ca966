#include "app/tools/HostNumbers.h"

#include "platform/File.h"
#include "platform/Log.h"

#include <QJsonDocument>
#include <QJsonObject>
#include <set>

namespace tidewell {

HostNumbers::HostNumbers(const Surroundings& surroundings, std::string_view fileName, VaultStore& store)
    : file_(surroundings.applicationFolder / fileName), store_(store) {
    const auto text = platform::readFile(file_);
    const QJsonObject object = QJsonDocument::fromJson(QByteArray::fromStdString(text.value_or(""))).object();
    for (auto member = object.begin(); member != object.end(); ++member) {
        const auto host = platform::Uuid::parsed(member.key().toStdString());
        const std::int64_t number = member.value().toInteger(-1);
        if (host && number >= 0) numbers_[*host] = number;
    }
    storeChange_ = store.changed.subscribe([this] { forgetDeletedHosts(); });
}

std::optional<std::int64_t> HostNumbers::operator[](const platform::Uuid& host) const {
    const auto found = numbers_.find(host);
    return found == numbers_.end() ? std::nullopt : std::optional(found->second);
}

void HostNumbers::set(const platform::Uuid& host, std::optional<std::int64_t> number) {
    if ((*this)[host] == number) return;
    if (number) {
        numbers_[host] = *number;
    } else {
        numbers_.erase(host);
    }
    save();
    changed.notify(host);
}

void HostNumbers::forgetDeletedHosts() {
    if (store_.phase() == VaultStore::Phase::locked || numbers_.empty()) return; // nobody knows the hosts
    std::set<platform::Uuid> present;
    for (const HostEntry& host : store_.data().hosts)
        if (!host.deleted) present.insert(host.id);
    if (std::erase_if(numbers_, [&](const auto& entry) { return !present.contains(entry.first); }) > 0)
        save();
}

void HostNumbers::save() const {
    QJsonObject object;
    for (const auto& [host, number] : numbers_) object[QString::fromStdString(host.text())] = qint64{number};
    const auto saved = platform::replaceFile(file_, QJsonDocument(object).toJson().toStdString());
    if (!saved)
        platform::log(platform::LogLevel::warning, "tools", file_.string() + ": " + saved.error().message());
}

} // namespace tidewell
