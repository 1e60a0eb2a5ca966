#include "app/tools/HostNumbers.h"

#include "platform/File.h"
#include "platform/Log.h"

#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>
#include <algorithm>
#include <set>
#include <utility>

namespace tidewell {

namespace {

/// A single number may stand there without a list.
HostNumbers::Numbers numbersIn(const QJsonValue& value) {
    HostNumbers::Numbers numbers;
    for (const QJsonValue& one : value.isArray() ? value.toArray() : QJsonArray{value})
        numbers.push_back(one.toInteger(-1));
    return numbers;
}

} // namespace

HostNumbers::HostNumbers(const Surroundings& surroundings, std::string_view fileName, VaultStore& store)
    : file_(surroundings.applicationFolder / fileName), store_(store) {
    const auto text = platform::readFile(file_);
    const QJsonObject object = QJsonDocument::fromJson(QByteArray::fromStdString(text.value_or(""))).object();
    for (auto member = object.begin(); member != object.end(); ++member) {
        const auto host = platform::Uuid::parsed(member.key().toStdString());
        Numbers numbers = numbersIn(member.value());
        const bool isValid = std::ranges::all_of(numbers, [](std::int64_t number) { return number >= 0; });
        if (host && isValid) numbers_[*host] = std::move(numbers);
    }
    storeChange_ = store.changed.subscribe([this] { forgetDeletedHosts(); });
}

HostNumbers::Numbers HostNumbers::operator[](const platform::Uuid& host) const {
    const auto found = numbers_.find(host);
    return found == numbers_.end() ? Numbers() : found->second;
}

void HostNumbers::set(const platform::Uuid& host, Numbers numbers) {
    if ((*this)[host] == numbers) return;
    if (numbers.empty()) {
        numbers_.erase(host);
    } else {
        numbers_[host] = std::move(numbers);
    }
    save();
    changed.notify(host);
}

void HostNumbers::note(const HostEntry& host, std::int64_t number) {
    set(host.id,
        {number, timestampNow().time_since_epoch().count(), host.updatedAt.time_since_epoch().count()});
}

bool HostNumbers::isFresh(const HostEntry& host) const {
    const Numbers known = (*this)[host.id];
    if (known.size() < 3) return false;
    // The clock may have been wrong then, and that of the machine that edited the host may still be.
    const Timestamp at(std::chrono::milliseconds{known[1]}), edit(std::chrono::milliseconds{known[2]});
    return edit == host.updatedAt && std::chrono::abs(timestampNow() - at) < std::chrono::hours(20);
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
    for (const auto& [host, numbers] : numbers_) {
        QJsonArray list;
        for (const std::int64_t number : numbers) list.append(qint64{number});
        object[QString::fromStdString(host.text())] = list;
    }
    const auto saved = platform::replaceFile(file_, QJsonDocument(object).toJson().toStdString());
    if (!saved)
        platform::log(platform::LogLevel::warning, "tools", file_.string() + ": " + saved.error().message());
}

} // namespace tidewell
