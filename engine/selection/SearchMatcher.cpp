/*
 * Finds the matches of one pattern in the text of a line, from the left, from the right or all in
 * turn. Expressions go to the platform's regex matcher, within the deadline. Plain terms are
 * brought into a comparison form once, then compared with the forms of the line's characters, read
 * one unit at a time; a second, reversed copy of the term serves the search to the left. The
 * progress of both terms and the tables of forms are state of the matcher, so even a search
 * changes it, and each plain search restarts its term first.
 */
#include "engine/selection/SearchMatcher.h"

#include "platform/Characters.h"
#include "platform/Text.h"

#include <algorithm>
#include <ranges>
#include <utility>

namespace cobaltine {

using platform::TextRange;

namespace {

// Text with ever new characters would otherwise let the table of forms grow without end; it is
// emptied at this size and fills again.
constexpr std::size_t maximumForms = 1 << 16;

platform::LetterCase letterCase(const SearchPattern& pattern) {
    return pattern.options.caseSensitive ? platform::LetterCase::kept : platform::LetterCase::ignored;
}

/// Blanks and ASCII punctuation, except the underscore. Everything else makes up words.
bool endsWord(char16_t unit) {
    // Units from 0x7F up and control characters count as parts of words, so a match directly
    // before é is not a whole word.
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
    const std::u16string text =
        platform::comparisonForm(platform::utf16FromUtf8(pattern_.term), letterCase(pattern_));
    forwards_ = PlainTerm(text);
    backwards_ = PlainTerm({text.rbegin(), text.rend()});
    // One entry for every value of a char16_t, so a unit can be the index without a check. Only
    // plain searches use the table.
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

// An expression can only be followed from left to right, so every match up to the place is visited
// and the latest one stays. When time runs out, a later match may have gone unseen, so none is
// reported.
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
    // Each search goes on where the last match ended, which keeps matches apart: "aa" in "aaaa"
    // gives 0 to 2 and 2 to 4, but not 1 to 3.
    Match match = firstPlain(*line, 0);
    while (match && visit(*match)) match = firstPlain(*line, match->end);
}

bool SearchMatcher::forEachExpression(const LineText& line, TextRange range, Deadline deadline,
                                      const Visit& visit) const {
    if (!expression_) return true;
    platform::RegexMatcher matcher = expression_->matcher({line, &line->text});
    // Lookaround may see the text outside the range, and ^ and $ do not match at its edges merely
    // because the search is confined to it.
    matcher.setRegion({.range = range, .transparentBounds = true, .anchoringBounds = false});
    matcher.setDeadline(deadline);
    while (matcher.find()) {
        const TextRange match = matcher.range();
        // Empty matches, such as those of x* between other letters, are passed over. A visitor
        // that stops has what it wanted, so this counts as in time.
        if (match.length() > 0 && counts(*line, match) && !visit(match)) return true;
    }
    return !matcher.timedOut();
}

SearchMatcher::Match SearchMatcher::firstPlain(const SearchLine& line, std::int64_t from) {
    forwards_.restart();
    for (std::int64_t start = from, end = from; start < line.length(); start = end) {
        end = line.characterEnd(start);
        // A character can be skipped only while no part of the term has matched. Once one has,
        // each character must be read, either to go on or to fall back.
        if (!forwards_.isUnderway() && !mayBegin(line, {start, end}, forwards_.firstUnit())) continue;
        // Only the first unit of a character's form carries an edge. A match that would begin at a
        // later unit therefore has no beginning and is dropped, and as only the result of the last
        // unit is kept, a match cannot end inside a character either.
        std::optional<std::int64_t> edge = start;
        bool isWhole = false;
        for (const char16_t unit : form(line.textOf({start, end})))
            isWhole = forwards_.read(unit, std::exchange(edge, std::nullopt));
        if (!isWhole || !forwards_.beginning()) continue;
        const TextRange match{*forwards_.beginning(), end};
        if (counts(line, match)) return match;
    }
    return std::nullopt;
}

// The mirror image of firstPlain: characters and the units of their forms are read from right to
// left, so the edge is a character's end, and the beginning that the reversed term reports is the
// end of the match.
SearchMatcher::Match SearchMatcher::lastPlain(const SearchLine& line, std::int64_t before) {
    backwards_.restart();
    for (std::int64_t end = before, start = before; end > 0; end = start) {
        start = line.characterStart(end);
        if (!backwards_.isUnderway() && !mayBegin(line, {start, end}, backwards_.firstUnit())) continue;
        std::optional<std::int64_t> edge = end;
        bool isWhole = false;
        for (const char16_t unit : std::views::reverse(form(line.textOf({start, end}))))
            isWhole = backwards_.read(unit, std::exchange(edge, std::nullopt));
        if (!isWhole || !backwards_.beginning()) continue;
        const TextRange match{start, *backwards_.beginning()};
        if (counts(line, match)) return match;
    }
    return std::nullopt;
}

// A form not known yet has to let the character through, as do characters of several units, which
// the table does not hold.
bool SearchMatcher::mayBegin(const SearchLine& line, TextRange character, char16_t unit) const {
    if (character.length() > 1) return true;
    const char16_t known = unitForms_[line.text[character.start]];
    return known == unit || known == 0;
}

bool SearchMatcher::counts(const SearchLine& line, TextRange match) const {
    if (!pattern_.options.wholeWord) return true;
    return (match.start == 0 || endsWord(line.text[match.start - 1])) &&
           (match.end == line.length() || endsWord(line.text[match.end]));
}

// The view points into one of the two tables. Use it up before the next call, which may empty
// otherForms_.
std::u16string_view SearchMatcher::form(std::u16string_view character) {
    char16_t* known = character.size() == 1 ? &unitForms_[character[0]] : nullptr;
    if (known && *known != 0) return {known, 1};
    if (otherForms_.size() == maximumForms) otherForms_.clear();
    const auto [entry, isNew] = otherForms_.try_emplace(std::u16string(character));
    if (isNew) entry->second = platform::comparisonForm(character, letterCase(pattern_));
    // A longer form does not fit into the table by unit. Its entry stays 0, so mayBegin keeps
    // letting the character through.
    if (!known || entry->second.size() != 1) return entry->second;
    *known = entry->second[0];
    return {known, 1};
}

// ---- The term, by Knuth, Morris and Pratt

SearchMatcher::PlainTerm::PlainTerm(std::u16string text)
    : text_(std::move(text)), restarts_(text_.size() + 1), edges_(text_.size()) {
    // Each entry is the length of the longest proper beginning of the term that also ends its
    // first so many units. For "abab" the entries for lengths 0 to 4 are 0, 0, 0, 1 and 2.
    for (std::size_t length = 2, matched = 0; length <= text_.size(); ++length) {
        while (matched > 0 && text_[matched] != text_[length - 1]) matched = restarts_[matched];
        if (text_[matched] == text_[length - 1]) ++matched;
        restarts_[length] = matched;
    }
}

bool SearchMatcher::PlainTerm::read(char16_t unit, std::optional<std::int64_t> edge) {
    // A ring with as many places as the term has units. After the step, next_ is at the oldest
    // entry, which belongs to the first unit of a match that ends here.
    edges_[next_] = edge;
    next_ = next_ + 1 == edges_.size() ? 0 : next_ + 1;
    // A complete match has no next unit to compare, so it falls back first. With "abab" in
    // "ababab", 4 becomes 2, and two more units complete the overlapping match, which matters when
    // the first one was not a whole word.
    if (matched_ == text_.size()) matched_ = restarts_[matched_];
    while (matched_ > 0 && text_[matched_] != unit) matched_ = restarts_[matched_];
    if (text_[matched_] == unit) ++matched_;
    return matched_ == text_.size();
}

} // namespace cobaltine
