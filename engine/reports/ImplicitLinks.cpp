#include "engine/reports/ImplicitLinks.h"

#include <algorithm>

namespace cobaltine {

namespace {

using platform::Regex;
using platform::RegexMatcher;
using platform::TextRange;
using Text = std::shared_ptr<const std::u16string>;

/// What goes on for longer is no link. To follow each to its end would let a program stop the terminal for
/// minutes.
constexpr std::int64_t maximumLength = 16 << 10;

/// What each expression finds. The one for whole links is slow, so it is tried only where the others find
/// that a link may begin.
struct Patterns {
    // clang-format off
    /// The first characters of addresses, and of paths that begin with a slash, a tilde or dots.
    Regex start = compile(
        R"(https?://|mailto:|ftp://|file:|ssh:|git://|ssh://|tel:|magnet:|ipfs://|ipns://)"
        R"(|gemini://|gopher://|news:)"
        R"(|\.\.?/|(?<!\w)~/|(?<![\w~/])/(?!/))");
    /// Characters of links in a row.
    Regex run = compile(R"([\w\-.~:\/?#@!$&*+;=%]+)");
    /// A part of a path; the first group has it without the dots and hyphens before it.
    Regex segment = compile(R"([.-]*(\w[\w.-]*)|[.-]+)");
    Regex dotWord = compile(R"(\.\w)");
    /// A variable of the shell that a path begins with.
    Regex variable = compile(R"((?<!\w)\$[A-Za-z_]\w*/)");
    /// An address; a path from a known place; a path with a dot in its name.
    Regex link = compile(
        R"((?:https?://|mailto:|ftp://|file:|ssh:|)"
        R"(git://|ssh://|tel:|magnet:|ipfs://|ipns://|gemini://|gopher://|news:))"
        R"((?:(?:\[[:0-9a-fA-F]+\](?::[0-9]+)?)|[\w\-.~:/?#@!$&*+,;=%](?:(?:[\(\[]\w*[\)\]]))?)+(?<![,.:;!?]))"
        R"(|(?:\.\.\/|\.\/|(?<!\w)~\/|(?:[\w][\w\-.]*\/)*(?<!\w)\$[A-Za-z_]\w*\/)"
        R"(|\.[\w][\w\-.]*\/|(?<![\w~\/])\/(?!\/)))"
        R"((?:(?=[\w\-.~:\/?#@!$&*+;=%]*\.)[\w\-.~:\/?#@!$&*+;=%]+)"
        R"((?:(?<!:) (?!\w+:\/\/)(?!\.{0,2}\/))"
        R"((?!~\/)[\w\-.~:\/?#@!$&*+;=%]*[\/.])*(?<!:))"
        R"(|(?![\w\-.~:\/?#@!$&*+;=%]*\.)[\w\-.~:\/?#@!$&*+;=%]+)"
        R"((?:(?<!:) (?!\w+:\/\/)(?!\.{0,2}\/))"
        R"((?!~\/)[\w\-.~:\/?#@!$&*+;=%]+)*(?<!:)))"
        R"(|(?=[\w\-.~:\/?#@!$&*+;=%]*\.)(?<!\w)[\w][\w\-.]*\/[\w\-.~:\/?#@!$&*+;=%]+)"
        R"((?:(?<!:) (?!\w+:\/\/)(?!\.{0,2}\/))"
        R"((?!~\/)[\w\-.~:\/?#@!$&*+;=%]*[\/.])*(?<!:))");
    // clang-format on

    static Regex compile(std::string_view pattern) { return Regex::compile(pattern).value(); }
};

const Patterns& patterns() {
    static const auto& compiled = *new Patterns; // threads that look for links may outlive the end of main
    return compiled;
}

std::vector<TextRange> findAll(const Regex& expression, const Text& text) {
    std::vector<TextRange> found;
    for (RegexMatcher matcher = expression.matcher(text); matcher.find();) found.push_back(matcher.range());
    return found;
}

/// Collects the places where a link may begin.
class Starts {
  public:
    explicit Starts(const Text& text)
        : text_(text), runs_(findAll(patterns().run, text)), variables_(findAll(patterns().variable, text)) {}

    std::vector<std::int64_t> find() {
        for (const TextRange& start : findAll(patterns().start, text_)) starts_.push_back(start.start);
        RegexMatcher segments = patterns().segment.matcher(text_);
        while (segments.find()) {
            const TextRange segment = segments.range();
            takeVariablesBefore(segment.start);
            const std::optional<TextRange> name = segments.group(1);
            if (name && segment.end < std::ssize(*text_) && at(segment.end) == u'/')
                takeDirectory(segment, name->start);
        }
        takeVariablesBefore(std::ssize(*text_));
        std::ranges::sort(starts_);
        return std::move(starts_);
    }

  private:
    char16_t at(std::int64_t index) const { return (*text_)[static_cast<std::size_t>(index)]; }

    void takeDirectory(TextRange segment, std::int64_t name) {
        if (name != pathEnd_) pathStart_ = name;
        pathEnd_ = segment.end + 1;
        if (hasDotInRunFrom(name)) starts_.push_back(name);
        for (std::int64_t i = segment.start; i + 1 < segment.end; ++i) {
            if (at(i) != u'.' || at(i + 1) == u'.' || at(i + 1) == u'-') continue;
            starts_.push_back(i); // of a hidden directory
            break;
        }
    }

    /// A relative path is told from other words with slashes by a dot.
    bool hasDotInRunFrom(std::int64_t name) {
        while (nextRun_ < runs_.size() && runs_[nextRun_].end <= name) {
            ++nextRun_;
            lastDot_.reset();
        }
        if (nextRun_ == runs_.size()) return false;
        if (!lastDot_) lastDot_ = lastDotIn(runs_[nextRun_]);
        return *lastDot_ >= name;
    }

    std::int64_t lastDotIn(TextRange run) const {
        std::int64_t dot = run.end - 1;
        while (dot >= run.start && at(dot) != u'.') --dot;
        return dot;
    }

    /// A variable may stand inside a path, which then begins before it.
    void takeVariablesBefore(std::int64_t limit) {
        for (; nextVariable_ < variables_.size() && variables_[nextVariable_].start < limit;
             ++nextVariable_) {
            starts_.push_back(variables_[nextVariable_].start);
            if (variables_[nextVariable_].start == pathEnd_) starts_.push_back(pathStart_);
        }
    }

    const Text& text_;
    const std::vector<TextRange> runs_;
    const std::vector<TextRange> variables_;
    std::size_t nextRun_ = 0;
    std::optional<std::int64_t> lastDot_; ///< of that run; before its start when it has none
    std::size_t nextVariable_ = 0;
    std::int64_t pathStart_ = 0; ///< of directories in a row
    std::int64_t pathEnd_ = -1;
    std::vector<std::int64_t> starts_;
};

} // namespace

std::vector<TextRange> findImplicitLinks(const Text& text) {
    std::vector<TextRange> links;
    RegexMatcher matcher = patterns().link.matcher(text);
    const std::int64_t length = std::ssize(*text);
    std::int64_t end = 0;
    for (const std::int64_t start : Starts(text).find()) {
        if (start < end) continue;
        const std::int64_t limit = std::min(start + maximumLength, length);
        matcher.setRegion({.range = {start, limit}, .transparentBounds = true});
        if (!matcher.matchesAtStart()) continue;
        end = matcher.range().end;
        if (end == limit && limit < length) {
            const std::size_t space = text->find(u' ', static_cast<std::size_t>(limit));
            end = static_cast<std::int64_t>(std::min(space, text->size()));
            continue;
        }
        const bool isPartOfVariable = start > 0 && (*text)[static_cast<std::size_t>(start) - 1] == u'$';
        if (!isPartOfVariable) links.push_back(matcher.range());
    }
    return links;
}

} // namespace cobaltine
