#include "platform/Regex.h"

#include "platform/Check.h"
#include "platform/Text.h"

#include <unicode/uregex.h>

namespace platform {

namespace {

struct CloseRegex {
    void operator()(URegularExpression* expression) const { uregex_close(expression); }
};
using Expression = std::unique_ptr<URegularExpression, CloseRegex>;

std::uint32_t flags(const Regex::Options& options) {
    return (options.caseInsensitive ? UREGEX_CASE_INSENSITIVE : 0) |
           (options.multiline ? UREGEX_MULTILINE : 0) | (options.dotMatchesNewline ? UREGEX_DOTALL : 0) |
           (options.unicodeWordBoundaries ? UREGEX_UWORD : 0);
}

} // namespace

struct Regex::Compiled {
    Expression expression;
};

struct RegexMatcher::State {
    Expression expression;
    std::shared_ptr<const std::u16string> text;
    std::optional<Instant> deadline;
    bool timedOut = false;
    std::uint32_t placesTried = 0;

    static UBool mayGoOn(const void* context, std::int32_t) {
        auto& state = *static_cast<State*>(const_cast<void*>(context));
        if (Clock::now() < *state.deadline) return true;
        state.timedOut = true;
        return false;
    }
    /// Asked at nearly every place of the text, which takes less time than to look at the clock.
    static UBool mayGoOnFinding(const void* context, std::int64_t) {
        auto& state = *static_cast<State*>(const_cast<void*>(context));
        return ++state.placesTried % 64 != 0 || mayGoOn(context, 0);
    }

    bool run(UBool (*operation)(URegularExpression*, UErrorCode*)) {
        if (timedOut) return false;
        UErrorCode status = U_ZERO_ERROR;
        const bool found = operation(expression.get(), &status);
        return found && U_SUCCESS(status);
    }
};

std::optional<Regex> Regex::compile(std::u16string_view pattern, Options options) {
    UErrorCode status = U_ZERO_ERROR;
    UParseError where;
    Expression expression(uregex_open(pattern.data(), static_cast<std::int32_t>(pattern.size()),
                                      flags(options), &where, &status));
    if (U_FAILURE(status)) return std::nullopt;
    return Regex(std::make_shared<const Compiled>(Compiled{std::move(expression)}));
}

std::optional<Regex> Regex::compile(std::string_view utf8Pattern, Options options) {
    return compile(utf16FromUtf8(utf8Pattern), options);
}

RegexMatcher Regex::matcher(std::shared_ptr<const std::u16string> text) const {
    auto state = std::make_unique<RegexMatcher::State>();
    UErrorCode status = U_ZERO_ERROR;
    state->expression.reset(uregex_clone(compiled_->expression.get(), &status));
    state->text = std::move(text);
    uregex_setText(state->expression.get(), state->text->data(),
                   static_cast<std::int32_t>(state->text->size()), &status);
    CHECK(U_SUCCESS(status));
    return RegexMatcher(std::move(state));
}

RegexMatcher Regex::matcher(std::u16string text) const {
    return matcher(std::make_shared<const std::u16string>(std::move(text)));
}

RegexMatcher::RegexMatcher(std::unique_ptr<State> state) : state_(std::move(state)) {}
RegexMatcher::RegexMatcher(RegexMatcher&&) noexcept = default;
RegexMatcher& RegexMatcher::operator=(RegexMatcher&&) noexcept = default;
RegexMatcher::~RegexMatcher() = default;

void RegexMatcher::setRegion(Region region) {
    UErrorCode status = U_ZERO_ERROR;
    URegularExpression* expression = state_->expression.get();
    uregex_useTransparentBounds(expression, region.transparentBounds, &status);
    uregex_useAnchoringBounds(expression, region.anchoringBounds, &status);
    uregex_setRegion64(expression, region.range.start, region.range.end, &status);
    CHECK(U_SUCCESS(status));
}

void RegexMatcher::setDeadline(std::optional<Instant> deadline) {
    state_->deadline = deadline;
    state_->timedOut = false;
    UErrorCode status = U_ZERO_ERROR;
    URegularExpression* expression = state_->expression.get();
    uregex_setMatchCallback(expression, deadline ? State::mayGoOn : nullptr, state_.get(), &status);
    uregex_setFindProgressCallback(expression, deadline ? State::mayGoOnFinding : nullptr, state_.get(),
                                   &status);
    CHECK(U_SUCCESS(status));
}

bool RegexMatcher::timedOut() const {
    return state_->timedOut;
}

void RegexMatcher::setEffort(int tenThousandSteps) {
    UErrorCode status = U_ZERO_ERROR;
    uregex_setTimeLimit(state_->expression.get(), tenThousandSteps, &status);
    CHECK(U_SUCCESS(status));
}

bool RegexMatcher::find() {
    return state_->run(uregex_findNext);
}

bool RegexMatcher::matches() {
    return state_->run([](URegularExpression* expression, UErrorCode* status) {
        return uregex_matches64(expression, -1, status); // -1: the whole region
    });
}

bool RegexMatcher::matchesAtStart() {
    return state_->run([](URegularExpression* expression, UErrorCode* status) {
        return uregex_lookingAt64(expression, -1, status);
    });
}

TextRange RegexMatcher::range() const {
    const std::optional<TextRange> whole = group(0);
    CHECK(whole);
    return *whole;
}

std::optional<TextRange> RegexMatcher::group(int number) const {
    UErrorCode status = U_ZERO_ERROR;
    const TextRange range{uregex_start64(state_->expression.get(), number, &status),
                          uregex_end64(state_->expression.get(), number, &status)};
    if (U_FAILURE(status) || range.start < 0) return std::nullopt;
    return range;
}

std::optional<TextRange> RegexMatcher::group(const char* name) const {
    UErrorCode status = U_ZERO_ERROR;
    const int number = uregex_groupNumberFromCName(state_->expression.get(), name, -1, &status);
    if (U_FAILURE(status)) return std::nullopt;
    return group(number);
}

std::u16string_view RegexMatcher::textOf(TextRange range) const {
    return std::u16string_view(*state_->text)
        .substr(static_cast<std::size_t>(range.start), static_cast<std::size_t>(range.length()));
}

} // namespace platform
