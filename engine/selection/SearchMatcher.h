#pragma once

#include "engine/selection/SearchLine.h"
#include "engine/selection/SearchPattern.h"
#include "platform/Regex.h"
#include "platform/Time.h"

#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

namespace cobaltine {

/// A pattern made ready to be looked for in many lines.
///
/// Plain terms are compared character by character, in whichever way a character is spelt. An expression that
/// is not well-formed matches nothing, and neither does one that passes the deadline.
class SearchMatcher {
  public:
    explicit SearchMatcher(SearchPattern pattern);

    const SearchPattern& pattern() const { return pattern_; }

    using LineText = std::shared_ptr<const SearchLine>;
    using Deadline = std::optional<platform::Instant>;
    using Match = std::optional<platform::TextRange>;

    /// The first match that begins at the place or behind it.
    Match first(const LineText& line, std::int64_t from, Deadline deadline);
    /// The last match that ends at the place or before it.
    Match last(const LineText& line, std::int64_t before, Deadline deadline);

    /// Goes through all matches, from left to right without overlap, until `visit` returns false.
    using Visit = std::function<bool(platform::TextRange)>;
    void forEach(const LineText& line, Deadline deadline, const Visit& visit);

  private:
    /// False when the deadline passed.
    bool forEachExpression(const LineText& line, platform::TextRange range, Deadline deadline,
                           const Visit& visit) const;

    Match firstPlain(const SearchLine& line, std::int64_t from);
    Match lastPlain(const SearchLine& line, std::int64_t before);
    /// Rules out nearly every character at a glance.
    bool mayBegin(const SearchLine& line, platform::TextRange character, char16_t unit) const;
    bool counts(const SearchLine& line, platform::TextRange match) const;

    /// How a character is compared.
    std::u16string_view form(std::u16string_view character);

    SearchPattern pattern_;
    std::optional<platform::Regex> expression_;

    /// The term as it is compared, in the direction of the search.
    ///
    /// Each character of a line is read once, however often the term nearly matches: a line may be one letter
    /// twenty million times.
    class PlainTerm {
      public:
        PlainTerm() = default;
        explicit PlainTerm(std::u16string text);

        char16_t firstUnit() const { return text_[0]; }
        bool isUnderway() const { return matched_ > 0; }
        void restart() { matched_ = 0; }

        /// Reads one more unit. `edge` is where its character begins, in the direction of the search; none
        /// for the further units of a character. True when the term ends here.
        bool read(char16_t unit, std::optional<std::int64_t> edge);
        /// Where the term that has ended began; none amid a character.
        std::optional<std::int64_t> beginning() const { return edges_[next_]; }

      private:
        std::u16string text_;
        std::vector<std::size_t> restarts_; ///< how much still matches when the unit after so many doesn't
        std::size_t matched_ = 0;
        std::vector<std::optional<std::int64_t>> edges_; ///< of the last units read, as many as the term has
        std::size_t next_ = 0;
    };
    PlainTerm forwards_;
    PlainTerm backwards_;
    /// The forms of the characters seen so far. Those of one code unit, which are nearly all, by that unit; 0
    /// where it is not known yet or longer.
    std::vector<char16_t> unitForms_;
    std::unordered_map<std::u16string, std::u16string> otherForms_;
};

} // namespace cobaltine
