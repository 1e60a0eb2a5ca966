#include "app/vault/SyncRecord.h"

#include <algorithm>
#include <gtest/gtest.h>

using namespace tidewell;

namespace {

const platform::Uuid ids[] = {platform::Uuid::random(), platform::Uuid::random(), platform::Uuid::random()};

/// "a5x" is record a as it was changed at 5, with the name x; a tombstone is named "-".
std::vector<SnippetEntry> records(std::string_view text) {
    std::vector<SnippetEntry> list;
    for (; text.size() >= 3; text.remove_prefix(std::min<std::size_t>(text.size(), 4)))
        list.push_back({.id = ids[text[0] - 'a'],
                        .name = std::string(1, text[2]),
                        .updatedAt = Timestamp(std::chrono::milliseconds(text[1] - '0')),
                        .deleted = text[2] == '-'});
    return list;
}

std::string textOf(const std::vector<SnippetEntry>& list) {
    std::string text;
    for (const SnippetEntry& entry : list) {
        if (!text.empty()) text += ' ';
        text += static_cast<char>('a' + (std::ranges::find(ids, entry.id) - ids));
        text += std::to_string(entry.updatedAt.time_since_epoch().count()) + entry.name;
    }
    return text;
}

} // namespace

TEST(Merge, keepsTheLatestVersionOfEachRecord) {
    struct Case {
        const char* what;
        const char* first;
        const char* second;
        const char* merged;
    };
    const Case cases[] = {
        {"nothing", "", "", ""},
        {"doubles of one list", "a1x b5x a2x a2y", "", "a2x b5x"},
        {"the first list wins at the same time", "a5x", "a5y", "a5x"},
        {"the later one wins, at the first one's place", "a5x b5x", "b5y a6y", "a6y b5x"},
        {"a later deletion wins", "a5x", "a6-", "a6-"},
        {"a change after the deletion wins", "a6x", "a5-", "a6x"},
        {"new ones follow in their order", "b1x", "c1y b0y a1y", "b1x c1y a1y"},
    };
    for (const Case& example : cases)
        EXPECT_EQ(textOf(merge(records(example.first), records(example.second))), example.merged)
            << example.what;
}
