#include "app/tools/HostSearch.h"

#include "app/tools/HostRoute.h"

#include <QCollator>
#include <algorithm>

namespace tidewell {

namespace {

QString folded(std::string_view text) {
    return QString::fromUtf8(text.data(), static_cast<qsizetype>(text.size())).toCaseFolded();
}

} // namespace

std::vector<HostEntry> sortedHosts(std::vector<HostEntry> hosts) {
    QCollator collator{QLocale(QLocale::Russian)};
    collator.setNumericMode(true);
    collator.setCaseSensitivity(Qt::CaseInsensitive);

    struct Place {
        QCollatorSortKey group, name;
        std::size_t index;
    };
    const auto key = [&](const std::string& text) { return collator.sortKey(QString::fromStdString(text)); };
    std::vector<Place> places;
    places.reserve(hosts.size());
    for (const HostEntry& host : hosts) places.push_back({key(host.group), key(nameOf(host)), places.size()});
    std::ranges::stable_sort(places, [](const Place& a, const Place& b) {
        const int byGroup = a.group.compare(b.group);
        return byGroup != 0 ? byGroup < 0 : a.name.compare(b.name) < 0;
    });

    std::vector<HostEntry> sorted;
    sorted.reserve(hosts.size());
    for (const Place& place : places) sorted.push_back(std::move(hosts[place.index]));
    return sorted;
}

HostSearch::HostSearch(std::vector<HostEntry> hosts) : hosts_(std::move(hosts)) {
    texts_.reserve(hosts_.size());
    for (const HostEntry& host : hosts_) {
        // A line break can't be typed, so nothing is found across two fields.
        const std::string all = host.label + "\n" + host.displayAddress() + "\n" + host.group;
        texts_.push_back({folded(nameOf(host)), folded(all)});
    }
}

std::vector<const HostEntry*> HostSearch::hits(std::string_view typed) const {
    const QString wanted = folded(typed).trimmed();
    std::vector<const HostEntry*> hits, others;
    for (std::size_t i = 0; i < hosts_.size(); ++i) {
        if (texts_[i].label.startsWith(wanted)) {
            hits.push_back(&hosts_[i]);
        } else if (texts_[i].all.contains(wanted)) {
            others.push_back(&hosts_[i]);
        }
    }
    hits.insert(hits.end(), others.begin(), others.end());
    return hits;
}

} // namespace tidewell
