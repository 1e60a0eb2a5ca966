#pragma once

#include "app/vault/VaultData.h"

#include <concepts>
#include <unordered_map>
#include <vector>

namespace tidewell {

/// An entry of the vault, as far as bringing two copies together is concerned.
template <typename Record>
concept SyncRecord = std::equality_comparable<Record> && requires(Record record) {
    { record.id } -> std::same_as<platform::Uuid&>;
    { record.updatedAt } -> std::same_as<Timestamp&>;
    { record.deleted } -> std::same_as<bool&>;
};

/// Of each record the version changed last, at the place where its id came first. At the same time of change
/// the earlier one stays, so the first list wins over the second.
template <SyncRecord Record>
std::vector<Record> merge(const std::vector<Record>& first, const std::vector<Record>& second) {
    std::vector<Record> merged;
    std::unordered_map<platform::Uuid, std::size_t> places;
    for (const auto* list : {&first, &second}) {
        for (const Record& record : *list) {
            const auto [place, isNew] = places.try_emplace(record.id, merged.size());
            if (isNew) {
                merged.push_back(record);
            } else if (record.updatedAt > merged[place->second].updatedAt) {
                merged[place->second] = record;
            }
        }
    }
    return merged;
}

} // namespace tidewell
