#pragma once

#include "platform/Time.h"

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <string_view>

namespace platform {

/// A piece of a UTF-16 text, in code units.
struct TextRange {
    std::int64_t start = 0;
    std::int64_t end = 0;

    std::int64_t length() const { return end - start; }
    bool operator==(const TextRange&) const = default;
};

class RegexMatcher;

/// A compiled regular expression in ICU's syntax. Copies are cheap and safe to use on several threads.
class Regex {
  public:
    struct Options {
        bool caseInsensitive = false;
        bool multiline = false; ///< "^" and "$" match at line ends too
        bool dotMatchesNewline = false;
        bool unicodeWordBoundaries = false;
    };

    /// None when the pattern is not well-formed.
    static std::optional<Regex> compile(std::u16string_view pattern, Options options);
    static std::optional<Regex> compile(std::u16string_view pattern) { return compile(pattern, {}); }
    static std::optional<Regex> compile(std::string_view utf8Pattern, Options options);
    static std::optional<Regex> compile(std::string_view utf8Pattern) { return compile(utf8Pattern, {}); }

    /// A matcher that keeps the text alive.
    RegexMatcher matcher(std::shared_ptr<const std::u16string> text) const;
    RegexMatcher matcher(std::u16string text) const;

  private:
    friend class RegexMatcher;
    struct Compiled;
    explicit Regex(std::shared_ptr<const Compiled> compiled) : compiled_(std::move(compiled)) {}

    std::shared_ptr<const Compiled> compiled_;
};

/// Looks for one expression in one text. For one thread at a time.
///
/// An expression that runs out of stack matches nothing there; one that passes the deadline neither, and
/// `timedOut` tells.
class RegexMatcher {
  public:
    RegexMatcher(RegexMatcher&&) noexcept;
    RegexMatcher& operator=(RegexMatcher&&) noexcept;
    ~RegexMatcher();

    /// Matches lie inside the region. With transparent bounds, look-around and word boundaries see the text
    /// beyond it; without anchoring bounds, "^" and "$" match at the text's own ends only.
    struct Region {
        TextRange range;
        bool transparentBounds = false;
        bool anchoringBounds = true;
    };
    void setRegion(Region region);

    void setDeadline(std::optional<Instant> deadline);
    bool timedOut() const;
    /// After so many times 10,000 steps there is no match, however fast the machine.
    void setEffort(int tenThousandSteps);

    /// The next match: the first one, then each after the one before.
    bool find();
    /// Whether the expression matches the whole region, or a piece from its start.
    bool matches();
    bool matchesAtStart();

    /// Of the last match: the whole of it, or a group; none for a group that took no part.
    TextRange range() const;
    std::optional<TextRange> group(int number) const;
    std::optional<TextRange> group(const char* name) const;
    std::u16string_view textOf(TextRange range) const;

  private:
    friend class Regex;
    struct State;
    explicit RegexMatcher(std::unique_ptr<State> state);

    std::unique_ptr<State> state_;
};

} // namespace platform
