#include "app/tools/HostSearch.h"

#include "app/tools/HostRoute.h"

#include <algorithm>
#include <string>
#include <unordered_map>

namespace tidewell {

namespace {

QString folded(std::string_view text) {
    return QString::fromUtf8(text.data(), static_cast<qsizetype>(text.size())).toCaseFolded();
}

} // namespace

std::vector<HostEntry> hostsByGroup(std::vector<HostEntry> hosts) {
    std::unordered_map<std::string, std::size_t> places{{"", hosts.size()}};
    for (const HostEntry& host : hosts) places.try_emplace(host.group, places.size());
    std::ranges::stable_sort(hosts, {}, [&](const HostEntry& host) { return places.at(host.group); });
    return hosts;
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
    std::vector<const HostEntry*> hits, inside, others;
    std::ptrdiff_t exact = 0;
    for (std::size_t i = 0; i < hosts_.size(); ++i) {
        if (texts_[i].label == wanted) {
            hits.insert(hits.begin() + exact++, &hosts_[i]);
        } else if (texts_[i].label.startsWith(wanted)) {
            hits.push_back(&hosts_[i]);
        } else if (texts_[i].label.contains(wanted)) {
            inside.push_back(&hosts_[i]);
        } else if (texts_[i].all.contains(wanted)) {
            others.push_back(&hosts_[i]);
        }
    }
    hits.insert(hits.end(), inside.begin(), inside.end());
    hits.insert(hits.end(), others.begin(), others.end());
    return hits;
}

} // namespace tidewell
