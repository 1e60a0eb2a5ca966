/*
 * Finds where graphemes end, answering from two neighbouring plain units where it can and from
 * ICU's character iterator otherwise.
 */
#include "platform/text/Graphemes.h"

#include <algorithm>
#include <memory>
#include <unicode/ubrk.h>
#include <unicode/utf16.h>

namespace platform {

namespace {

UBreakIterator* boundariesOfThread() {
    // Shared by the `Graphemes` of a thread, so setting a second text takes the iterator away from
    // the first.
    thread_local const std::unique_ptr<UBreakIterator, decltype(&ubrk_close)> boundaries = [] {
        UErrorCode status = U_ZERO_ERROR;
        UBreakIterator* opened = ubrk_open(UBRK_CHARACTER, "", nullptr, 0, &status);
        return std::unique_ptr<UBreakIterator, decltype(&ubrk_close)>(opened, ubrk_close);
    }();
    return boundaries.get();
}

} // namespace

std::uint32_t Graphemes::endAfter(std::uint32_t begin) {
    const std::uint32_t next = begin + 1;
    const auto length = static_cast<std::uint32_t>(text_.size());
    // `begin` must lie within the text. The next unit matters too: a combining mark there would
    // belong to this grapheme.
    if (isPlain(text_[begin]) && (next == length || isPlain(text_[next]))) return next;

    if (!boundaries_) {
        boundaries_ = boundariesOfThread();
        UErrorCode status = U_ZERO_ERROR;
        ubrk_setText(boundaries_, text_.data(), static_cast<std::int32_t>(length), &status);
    }
    const std::int32_t end = ubrk_following(boundaries_, static_cast<std::int32_t>(begin));
    return end == UBRK_DONE ? length : static_cast<std::uint32_t>(end);
}

} // namespace platform
