#include "engine/selection/SearchMatcher.h"

#include "platform/Characters.h"
#include "platform/Text.h"

#include <algorithm>

namespace cobaltine {

using platform::TextRange;

namespace {

constexpr std::size_t maximumForms = 1 << 16;

platform::LetterCase letterCase(const SearchPattern& pattern) {
    return pattern.options.caseSensitive ? platform::LetterCase::kept : platform::LetterCase::ignored;
}

/// Blanks and ASCII punctuation, except the underscore. Everything else makes up words.
bool endsWord(char16_t unit) {
    const bool isLetterOrDigit =
        (unit >= u'0' && unit <= u'9') || (unit >= u'A' && unit <= u'Z') || (unit >= u'a' && unit <= u'z');
    return unit >= u' ' && unit < 0x7F && !isLetterOrDigit && unit != u'_';
}

} // namespace

SearchMatcher::SearchMatcher(SearchPattern pattern) : pattern_(std::move(pattern)) {
    if (pattern_.options.regex) {
        expression_ =
            platform::Regex::compile(pattern_.term, {.caseInsensitive = !pattern_.options.caseSensitive});
        return;
    }
    plain_ = platform::comparisonForm(platform::utf16FromUtf8(pattern_.term), letterCase(pattern_));
    unitForms_.resize(0x10000);
}

SearchMatcher::Match SearchMatcher::first(const LineText& line, std::int64_t from, Deadline deadline) {
    if (!pattern_.options.regex) return firstPlain(*line, from);
    Match found;
    forEachExpression(line, {from, line->length()}, deadline, [&](TextRange match) {
        found = match;
        return false;
    });
    return found;
}

SearchMatcher::Match SearchMatcher::last(const LineText& line, std::int64_t before, Deadline deadline) {
    if (!pattern_.options.regex) return lastPlain(*line, before);
    Match found;
    const bool inTime = forEachExpression(line, {0, before}, deadline, [&](TextRange match) {
        found = match;
        return true;
    });
    return inTime ? found : std::nullopt;
}

void SearchMatcher::forEach(const LineText& line, Deadline deadline, const Visit& visit) {
    if (pattern_.options.regex) {
        forEachExpression(line, {0, line->length()}, deadline, visit);
        return;
    }
    Match match = firstPlain(*line, 0);
    while (match && visit(*match)) match = firstPlain(*line, match->end);
}

bool SearchMatcher::forEachExpression(const LineText& line, TextRange range, Deadline deadline,
                                      const Visit& visit) const {
    if (!expression_) return true;
    platform::RegexMatcher matcher = expression_->matcher({line, &line->text});
    matcher.setRegion({.range = range, .transparentBounds = true, .anchoringBounds = false});
    matcher.setDeadline(deadline);
    while (matcher.find()) {
        const TextRange match = matcher.range();
        if (match.length() > 0 && counts(*line, match) && !visit(match)) return true;
    }
    return !matcher.timedOut();
}

SearchMatcher::Match SearchMatcher::firstPlain(const SearchLine& line, std::int64_t from) {
    for (std::int64_t start = from; start < line.length();) {
        const std::int64_t end = line.characterEnd(start);
        if (mayBegin(line, {start, end}))
            if (const Match match = plainAt(line, start)) return match;
        start = end;
    }
    return std::nullopt;
}

SearchMatcher::Match SearchMatcher::lastPlain(const SearchLine& line, std::int64_t before) {
    for (std::int64_t end = before; end > 0;) {
        const std::int64_t start = line.characterStart(end);
        if (mayBegin(line, {start, end}))
            if (const Match match = plainAt(line, start); match && match->end <= before) return match;
        end = start;
    }
    return std::nullopt;
}

bool SearchMatcher::mayBegin(const SearchLine& line, TextRange character) const {
    if (character.length() > 1) return true;
    const char16_t known = unitForms_[line.text[character.start]];
    return known == plain_[0] || known == 0;
}

SearchMatcher::Match SearchMatcher::plainAt(const SearchLine& line, std::int64_t start) {
    std::u16string_view rest = plain_;
    std::int64_t end = start;
    while (!rest.empty()) {
        if (end == line.length()) return std::nullopt;
        const std::int64_t next = line.characterEnd(end);
        const std::u16string_view character = form(std::u16string_view(line.text).substr(end, next - end));
        if (!rest.starts_with(character)) return std::nullopt;
        rest.remove_prefix(character.size());
        end = next;
    }
    const TextRange match{start, end};
    return counts(line, match) ? Match(match) : std::nullopt;
}

bool SearchMatcher::counts(const SearchLine& line, TextRange match) const {
    if (!pattern_.options.wholeWord) return true;
    return (match.start == 0 || endsWord(line.text[match.start - 1])) &&
           (match.end == line.length() || endsWord(line.text[match.end]));
}

std::u16string_view SearchMatcher::form(std::u16string_view character) {
    char16_t* known = character.size() == 1 ? &unitForms_[character[0]] : nullptr;
    if (known && *known != 0) return {known, 1};
    if (otherForms_.size() == maximumForms) otherForms_.clear();
    const auto [entry, isNew] = otherForms_.try_emplace(std::u16string(character));
    if (isNew) entry->second = platform::comparisonForm(character, letterCase(pattern_));
    if (!known || entry->second.size() != 1) return entry->second;
    *known = entry->second[0];
    return {known, 1};
}

} // namespace cobaltine
