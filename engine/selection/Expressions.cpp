/*
 * Finds the URL, path or quoted text that covers a given character. URLs and paths begin with the
 * whole run of allowed characters around it, which is then cut down to what belongs to the
 * expression; quotes are matched by walking the text from its start. findExpression asks for a URL
 * first, then a path, then a quotation, and returns the first hit, so a click on the path within a
 * URL gives the whole URL.
 */
#include "engine/selection/Expressions.h"

#include "platform/Characters.h"

#include <algorithm>
#include <cstdint>
#include <vector>

namespace cobaltine {

namespace {

using Membership = bool(char32_t);

bool isAsciiLetter(char32_t character) {
    return (character >= 'a' && character <= 'z') || (character >= 'A' && character <= 'Z');
}

bool isAsciiDigit(char32_t character) {
    return character >= '0' && character <= '9';
}

bool isLetterOrNumber(char32_t character) {
    return character < 0x80 ? isAsciiLetter(character) || isAsciiDigit(character)
                            : platform::isLetter(character) || platform::isNumber(character);
}

bool isOneOf(std::u32string_view characters, char32_t character) {
    return characters.find(character) != characters.npos;
}

/// The characters around one, as far as they belong to it.
TextRange runAround(std::u32string_view text, std::size_t index, Membership* belongs) {
    // The character at the index is taken in unchecked, so callers test it first.
    TextRange run{index, index + 1};
    while (run.start > 0 && belongs(text[run.start - 1])) --run.start;
    while (run.end < text.size() && belongs(text[run.end])) ++run.end;
    return run;
}

// ---- URLs

bool isURLCharacter(char32_t character) {
    // Beyond ASCII only letters and numbers count, so a typographic quote or a dash ends a URL.
    if (character >= 0x80) return isLetterOrNumber(character);
    return character > ' ' && character < 0x7F && !isOneOf(U"<>\"'`{}|\\^", character);
}

bool isSchemeCharacter(char32_t character) {
    return isAsciiLetter(character) || isAsciiDigit(character) || isOneOf(U"+.-", character);
}

/// Finds where the URLs in a run of characters end, without the marks and the brackets of the sentence around
/// them.
///
/// A closing bracket belongs to a URL that opens it. Thousands of URLs may begin in one run, so the brackets
/// are counted once for all.
class UrlEnds {
  public:
    // `open[i]` is the number of openers less that of closers before character i, so "(a)" gives
    // 0, 1, 1, 0. It goes below zero where closers prevail; only differences between two places
    // matter.
    explicit UrlEnds(std::u32string_view run) : length_(run.size()), last_(run.size()) {
        for (Brackets& kind : kinds_) {
            kind.open.resize(run.size() + 1);
            for (std::size_t i = 0; i < run.size(); ++i)
                kind.open[i + 1] = kind.open[i] + (run[i] == kind.opener) - (run[i] == kind.closer);
        }
        // Walks back over marks and closers until something else stops it. In "a.b)." the full
        // stop is skipped, the bracket is noted with the end 4, and "b" stops the walk with
        // `last_` at 3.
        for (; last_ > 0; --last_) {
            const char32_t character = run[last_ - 1];
            if (isOneOf(U".,;:!?", character)) continue;
            const auto kind = std::ranges::find(kinds_, character, &Brackets::closer);
            if (kind == std::end(kinds_)) break;
            kind->trailing.push_back(last_);
        }
    }

    std::size_t endOf(std::size_t start) const {
        std::size_t end = last_;
        for (const Brackets& kind : kinds_) {
            const std::int32_t unopened = std::max(0, kind.open[start] - kind.open[length_]);
            const auto dropped = static_cast<std::size_t>(unopened);
            if (dropped < kind.trailing.size()) end = std::max(end, kind.trailing[dropped]);
        }
        return end;
    }

  private:
    struct Brackets {
        char32_t opener;
        char32_t closer;
        std::vector<std::int32_t> open = {}; ///< how many are open before each character
        std::vector<std::size_t> trailing =
            {}; ///< the ends after closers that may be dropped, the last first
    };
    Brackets kinds_[2] = {{U'(', U')'}, {U'[', U']'}};
    std::size_t length_;
    std::size_t last_; ///< nothing before here is ever dropped
};

/// What makes a URL of the characters from `start`; more must follow after `end`.
std::optional<TextRange> urlPrefix(std::u32string_view run, std::size_t at) {
    const std::u32string_view rest = run.substr(at);
    if (rest.starts_with(U"://") && rest.size() > 2) {
        std::size_t start = at;
        while (start > 0 && isSchemeCharacter(run[start - 1])) --start;
        while (start < at && !isAsciiLetter(run[start])) ++start;
        return start < at ? std::optional(TextRange{start, at + 3}) : std::nullopt;
    }
    if (rest.starts_with(U"www.") || rest.starts_with(U"WWW.")) {
        const bool beginsHere = at == 0 || (!isSchemeCharacter(run[at - 1]) && !isOneOf(U"/@", run[at - 1]));
        return beginsHere ? std::optional(TextRange{at, at + 4}) : std::nullopt;
    }
    return {};
}

std::optional<TextRange> findURL(std::u32string_view text, std::size_t index) {
    if (!isURLCharacter(text[index])) return {};
    // From here on positions count from the start of the run; `bounds.start` is added back for the
    // result.
    const TextRange bounds = runAround(text, index, isURLCharacter);
    const std::u32string_view run = text.substr(bounds.start, bounds.end - bounds.start);
    const std::size_t clicked = index - bounds.start;
    const UrlEnds ends(run);
    for (std::size_t at = 0; at < run.size(); ++at) {
        const std::optional<TextRange> prefix = urlPrefix(run, at);
        if (!prefix) continue;
        // Prefixes come from left to right and their starts don't go back, so none of the later
        // ones can cover the click either.
        if (prefix->start > clicked) return {};
        const std::size_t end = ends.endOf(prefix->start);
        if (prefix->end < end && clicked < end)
            return TextRange{bounds.start + prefix->start, bounds.start + end};
        // The step of the loop adds one, so the search goes on right behind the prefix.
        at = prefix->end - 1;
    }
    return {};
}

// ---- Paths

bool isPathCharacter(char32_t character) {
    return isLetterOrNumber(character) || isOneOf(U"/._-~+@:", character);
}

// At least one slash and something besides slashes: "a/b" and "/a" are paths, "/" and "//" are
// not.
bool isPath(std::u32string_view text) {
    return isOneOf(text, U'/') && text.find_first_not_of(U'/') != text.npos;
}

/// A path, and up to two numbers after colons: its line and its column.
std::optional<TextRange> findPath(std::u32string_view text, std::size_t index) {
    if (!isPathCharacter(text[index])) return {};
    TextRange run = runAround(text, index, isPathCharacter);
    // Drops the full stop of a sentence, as in "a/b.", but keeps "a/..", where a dot stands before
    // the last one.
    while (run.end - run.start > 1 && text[run.end - 1] == '.' && isLetterOrNumber(text[run.end - 2]))
        --run.end;

    text = text.substr(0, run.end);
    const auto segmentEnd = [&](std::size_t start) { return std::min(text.find(U':', start), run.end); };
    // Tries each piece between colons as the start of a path. In "src/a.cpp:12:5" the first piece
    // ends at 9, and the two numbers extend it to 12 and then 14, so a click on a number finds the
    // path too.
    for (std::size_t start = run.start; start <= run.end; start = segmentEnd(start) + 1) {
        TextRange path{start, segmentEnd(start)};
        if (!isPath(text.substr(start, path.end - start))) continue;
        for (int i = 0; i < 2 && path.end < run.end; ++i) {
            const std::size_t number = path.end + 1;
            const std::size_t end = segmentEnd(number);
            // An empty number ends the path before its colon, so "a/b:" gives "a/b".
            if (number == end || !std::ranges::all_of(text.substr(number, end - number), isAsciiDigit)) break;
            path.end = end;
        }
        if (path.contains(index)) return path;
    }
    return {};
}

// ---- Quoted text

/// Not escaped, and no apostrophe within a word.
bool isQuote(std::u32string_view text, std::size_t index, char32_t quote) {
    if (text[index] != quote) return false;
    const std::size_t beforeEscapes = text.substr(0, index).find_last_not_of(U'\\');
    // Counts the backslashes directly before the quote; if nothing else stands before it, they
    // start at 0. An odd number escapes the quote, while in an even one the backslashes escape
    // each other.
    const std::size_t escapes = index - (beforeEscapes == text.npos ? 0 : beforeEscapes + 1);
    if (escapes % 2 != 0) return false;
    // The apostrophe in "don't" has letters on both sides and is no quote; one at either end of
    // the text or of a word still is.
    return quote != '\'' || index == 0 || index + 1 == text.size() || !platform::isLetter(text[index - 1]) ||
           !platform::isLetter(text[index + 1]);
}

std::optional<TextRange> findQuoted(std::u32string_view text, std::size_t index) {
    const char32_t quote = text[index];
    if (!isOneOf(U"\"'`", quote) || !isQuote(text, index, quote)) return {};
    std::optional<std::size_t> opener;
    // Quotes before the click open and close in turn. If one is left open, the clicked quote
    // closes it; otherwise the clicked one opens, and the next quote closes it. In "a" "b", with
    // quotes at 0, 2, 4 and 6, a click on 4 or on 6 gives 4 to 7.
    for (std::size_t i = 0; i < index; ++i)
        if (isQuote(text, i, quote)) opener = opener ? std::nullopt : std::optional(i);
    if (opener) return TextRange{*opener, index + 1};
    for (std::size_t i = index + 1; i < text.size(); ++i)
        if (isQuote(text, i, quote)) return TextRange{index, i + 1};
    return {};
}

} // namespace

bool isWordCharacter(char32_t character) {
    return isLetterOrNumber(character) || isOneOf(U"._-", character);
}

std::optional<TextRange> findExpression(std::u32string_view text, std::size_t index) {
    // The finders read the character at the index without a check, so it has to lie within the
    // text.
    for (auto* find : {findURL, findPath, findQuoted})
        if (const auto range = find(text, index)) return range;
    return {};
}

} // namespace cobaltine
