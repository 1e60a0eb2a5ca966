#pragma once

#include <string>

namespace cobaltine {

struct SearchOptions {
    bool caseSensitive = false;
    bool regex = false;     ///< the term is a regular expression
    bool wholeWord = false; ///< a match counts only between characters that belong to no word

    bool operator==(const SearchOptions&) const = default;
};

/// What to look for.
struct SearchPattern {
    std::string term;
    SearchOptions options = {};

    bool operator==(const SearchPattern&) const = default;
};

} // namespace cobaltine
