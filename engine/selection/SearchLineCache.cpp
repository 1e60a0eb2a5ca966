/*
 * Hands out the text of lines and keeps only those of 64 KiB or more, up to 64 MiB together. Each
 * search begins with prepare(), which drops what is kept after 15 seconds without use or when the
 * row count has changed.
 */
#include "engine/selection/SearchLineCache.h"

#include "engine/terminal/Terminal.h"

#include <limits>

namespace cobaltine {

void SearchLineCache::prepare() {
    constexpr platform::Duration lifetime = std::chrono::seconds(15);
    const platform::Instant now = platform::Clock::now();
    const std::int64_t rowCount = terminal_.buffer().lines().count();
    if (!lastUse_ || now - *lastUse_ >= lifetime || rowCount_ != rowCount) clear();
    rowCount_ = rowCount;
    lastUse_ = now;
}

void SearchLineCache::clear() {
    lines_.clear();
    size_ = 0;
    lastUse_.reset();
}

std::shared_ptr<const SearchLine> SearchLineCache::line(std::int64_t firstRow) {
    if (const auto known = lines_.find(firstRow); known != lines_.end()) return known->second;
    constexpr std::int64_t noLastRow = std::numeric_limits<std::int64_t>::max();
    // A caller may still hold the last short line, and its text must not change under it. After a
    // long line the pointer is empty.
    if (shortLine_.use_count() != 1) shortLine_ = std::make_shared<SearchLine>();
    readLine(terminal_, {firstRow, noLastRow}, *shortLine_);
    const std::size_t size = shortLine_->memorySize();
    if (size < longLine) return shortLine_;

    std::shared_ptr<const SearchLine> line = std::move(shortLine_);
    if (size_ + size <= maximumSize) {
        size_ += size;
        lines_.emplace(firstRow, line);
    }
    return line;
}

} // namespace cobaltine
