#include "app/sessions/TypedLine.h"

#include "platform/Characters.h"
#include "platform/Text.h"

#include <algorithm>
#include <utility>

namespace tidewell {

namespace {

constexpr std::string_view pasteBegin = "\x1b[200~", pasteEnd = "\x1b[201~";
constexpr std::string_view altA = "\x1b\x61"; // runs the line in zsh, and keeps it

} // namespace

void TypedLine::type(std::string_view bytes, const std::function<void()>& submit) {
    const bool onlyAdds = std::ranges::all_of(bytes, [](unsigned char byte) {
        return byte == '\t' || byte == '\f' || (byte >= 0x20 && byte != 0x7F);
    });
    if (!onlyAdds) knownBegin_.clear();
    if (bytes.starts_with(pasteBegin)) {
        bytes.remove_prefix(pasteBegin.size());
        const std::size_t end = bytes.find(pasteEnd);
        append(bytes.substr(0, end));
        bytes = end == bytes.npos ? std::string_view() : bytes.substr(end + pasteEnd.size());
    }
    if (bytes.starts_with('\x1b')) {
        if (bytes == altA) submit();
        mayStandInside_ = true;
        return text_.reset();
    }

    std::size_t written = 0; // bytes that stand in the line or were dropped
    for (std::size_t at = 0; at < bytes.size(); ++at) {
        const auto byte = static_cast<unsigned char>(bytes[at]);
        if (byte >= 0x20 && byte != 0x7F) continue;
        const std::string_view pending = bytes.substr(written, at - written);
        written = at + 1;
        switch (byte) {
        case 0x04: // Ctrl+D deletes what stands behind the cursor, or lists how the line could go on
            append(pending);
            mayList_ = true;
            break;
        case 0x15: // Ctrl+U
            mayHaveRest_ |= !text_;
            text_ = "";
            break;
        case 0x03: // Ctrl+C
            begin();
            break;
        case 0x08:
        case 0x7F:
            append(pending);
            removeLastCharacter();
            break;
        case '\n':
        case '\r':
            append(pending);
            submit();
            begin();
            break;
        case 0x0F: // Ctrl+O runs the line in bash and zsh, and shows the next one of their history
            append(pending);
            submit();
            text_.reset();
            mayStandInside_ = true;
            break;
        case '\f': // Ctrl+L clears the screen, but where a person gave it to the history it fills the line up
            append(pending);
            mayHaveRest_ = true;
            break;
        case '\t':
            append(pending);
            if (text_) knownBegin_ = *std::exchange(text_, std::nullopt);
            mayList_ = true;
            break;
        case 0x17: text_.reset(); break; // Ctrl+W
        default: text_.reset(); mayStandInside_ = true;
        }
    }
    append(bytes.substr(written));
}

void TypedLine::append(std::string_view bytes) {
    if (!text_) return;
    if (platform::isValidUtf8(bytes))
        *text_ += bytes;
    else
        *text_ += platform::utf8FromUtf16(platform::utf16FromUtf8(bytes));
}

void TypedLine::removeLastCharacter() {
    if (!text_ || text_->empty()) return;
    // A whole file may have been pasted: count only in the last piece of it.
    std::size_t start = text_->size() - std::min<std::size_t>(text_->size(), 100);
    while (start > 0 && (static_cast<unsigned char>((*text_)[start]) & 0xC0) == 0x80) --start;
    const std::string_view tail = std::string_view(*text_).substr(start);
    text_->resize(start + platform::firstCharacters(tail, platform::characterCount(tail) - 1).size());
}

} // namespace tidewell
