#include "engine/model/TabStops.h"

#include <algorithm>

namespace cobaltine {

void TabStops::reset(std::int64_t cols) {
    stops_.assign(static_cast<std::size_t>(cols), false);
    for (std::int64_t column = 0; column < cols; column += width) set(column);
}

void TabStops::resize(std::int64_t cols) {
    const std::int64_t oldCols = std::ssize(stops_);
    const std::int64_t last = previous(oldCols);
    stops_.resize(static_cast<std::size_t>(cols), false);
    for (std::int64_t column = last; column < cols; column += width)
        if (column >= oldCols) set(column);
}

std::int64_t TabStops::next(std::int64_t column, std::int64_t limit) const {
    for (std::int64_t stop = column + 1; stop < limit; ++stop)
        if (isSet(stop)) return stop;
    return limit;
}

std::int64_t TabStops::previous(std::int64_t column) const {
    for (std::int64_t stop = std::min(column, std::ssize(stops_)) - 1; stop > 0; --stop)
        if (isSet(stop)) return stop;
    return 0;
}

void TabStops::update(std::int64_t column, bool stop) {
    if (column >= 0 && column < std::ssize(stops_)) stops_[static_cast<std::size_t>(column)] = stop;
}

} // namespace cobaltine
