#include "engine/terminal/ControlString.h"

#include "engine/model/ByteScan.h"

#include <algorithm>
#include <charconv>
#include <string_view>

namespace cobaltine {

namespace {

constexpr std::size_t keptCapacity = 1 << 20;
constexpr std::size_t maximumApcBytes = 65 << 20;
constexpr std::size_t maximumProgramStatusBytes = 4092;
constexpr std::size_t maximumObserverBytes = 8197;
constexpr std::size_t maximumTextBytes = 64 << 10; ///< of titles, paths, colours and the like

constexpr std::uint8_t stringTerminator = 0x9C;

std::string_view textOf(Bytes bytes) {
    return {reinterpret_cast<const char*>(bytes.data()), bytes.size()};
}

/// Clipboards, pictures, and marks of a shell that tells the whole command with them. As long as the code is
/// under way, it may be one of theirs.
bool mayBeLong(std::string_view text) {
    constexpr std::string_view codes[] = {"52;", "133;", "1337;", "5522;"};
    return text.size() < 5 ||
           std::ranges::any_of(codes, [&](std::string_view code) { return text.starts_with(code); });
}

std::size_t findControl(Bytes bytes, std::size_t from) {
    const auto size = static_cast<std::int64_t>(bytes.size());
    auto at = static_cast<std::size_t>(
        ByteScan::firstControlByte(bytes.data(), size, static_cast<std::int64_t>(from)));
    while (at < bytes.size() && bytes[at] >= 0x20) ++at;
    return at;
}

std::size_t findControlOrTerminator(Bytes bytes, std::size_t from) {
    const auto size = static_cast<std::int64_t>(bytes.size());
    auto at = static_cast<std::size_t>(
        ByteScan::firstControlByte(stringTerminator, bytes.data(), size, static_cast<std::int64_t>(from)));
    while (at < bytes.size() && bytes[at] >= 0x20 && bytes[at] != stringTerminator) ++at;
    return at;
}

/// Digits only, and no more than fit.
std::optional<std::int64_t> parseCode(std::string_view text) {
    std::int64_t code = 0;
    const auto [end, error] = std::from_chars(text.begin(), text.end(), code);
    if (error != std::errc() || end != text.end() || text.front() == '-') return std::nullopt;
    return code;
}

} // namespace

void ControlString::clear() {
    bytes_.clear();
    length_ = 0;
    if (bytes_.capacity() > keptCapacity) bytes_ = {};
}

void ControlString::append(Bytes bytes, std::size_t limit) {
    length_ += bytes.size();
    const std::size_t room = limit - std::min(limit, bytes_.size());
    const Bytes kept = bytes.first(std::min(room, bytes.size()));
    bytes_.insert(bytes_.end(), kept.begin(), kept.end());
}

std::size_t ApcString::collect(Bytes bytes, std::size_t from) {
    const std::size_t end = findControl(bytes, from);
    string_.append(bytes.subspan(from, end - from), maximumApcBytes);
    return end;
}

std::optional<Bytes> ApcString::command() const {
    if (string_.length() == 0 || string_.length() > maximumApcBytes) return std::nullopt;
    return string_.bytes();
}

OscString::OscString(std::int64_t maximumBytes)
    : maximumBytes_(static_cast<std::size_t>(std::max<std::int64_t>(maximumBytes, 0))) {}

void OscString::begin(bool byC1) {
    string_.clear();
    lastBytes_ = 0;
    beganWithC1_ = byC1;
    hasDroppedControls_ = false;
}

OscString::Run OscString::collect(Bytes bytes, std::size_t from) {
    while (true) {
        const std::size_t end = isSkipped() ? findControl(bytes, from) : findControlOrTerminator(bytes, from);
        append(bytes.subspan(from, end - from));
        if (end == bytes.size() || bytes[end] != stringTerminator) return {end, false};
        if (!isSkipped() && !endsInsideCharacter()) return {end, true};
        append(bytes.subspan(end, 1));
        from = end + 1;
    }
}

bool OscString::takeControl(std::uint8_t byte) {
    if (kind() == Kind::ordinary) {
        hasDroppedControls_ = true;
        return false;
    }
    append({&byte, 1});
    return true;
}

bool OscString::needsWholeTerminator() const {
    if (isTooLong() || hasDroppedControls_) return false;
    return kind() == Kind::programStatus || (kind() == Kind::forObservers && !beganWithC1_);
}

std::optional<OscCommand> OscString::command(std::uint8_t terminator) const {
    if (isTooLong()) return std::nullopt;
    const std::string_view text = textOf(string_.bytes());
    const std::size_t codeLength = std::min(text.find(';'), text.size());
    const auto code = parseCode(text.substr(0, codeLength));
    if (!code) return std::nullopt;
    if (code == 7501 && (kind() != Kind::programStatus || hasDroppedControls_)) return std::nullopt;
    if (code == 7577 && (kind() != Kind::forObservers || hasDroppedControls_ || beganWithC1_ ||
                         terminator == stringTerminator))
        return std::nullopt;
    return OscCommand{
        .code = *code,
        .payload = string_.bytes().subspan(std::min(codeLength + 1, text.size())),
        .terminator = terminator,
    };
}

OscString::Kind OscString::kind() const {
    const std::string_view text = textOf(string_.bytes());
    if (text.starts_with("7501;")) return Kind::programStatus;
    if (text.starts_with("7577;")) return Kind::forObservers;
    return Kind::ordinary;
}

std::size_t OscString::limit() const {
    switch (kind()) {
    case Kind::programStatus: return std::min(maximumBytes_, maximumProgramStatusBytes);
    case Kind::forObservers: return std::min(maximumBytes_, maximumObserverBytes);
    case Kind::ordinary: break;
    }
    return mayBeLong(textOf(string_.bytes())) ? maximumBytes_ : std::min(maximumBytes_, maximumTextBytes);
}

bool OscString::endsInsideCharacter() const {
    const auto last = [this](int index) { return static_cast<std::uint8_t>(lastBytes_ >> 8 * index); };
    const auto isBetween = [](std::uint8_t byte, int first, int end) { return byte >= first && byte <= end; };
    if (isBetween(last(0), 0xC2, 0xF4)) return true;
    if (!isBetween(last(0), 0x80, 0xBF)) return false;
    if (isBetween(last(1), 0xE0, 0xF4)) return true;
    return isBetween(last(1), 0x80, 0xBF) && isBetween(last(2), 0xF0, 0xF4);
}

void OscString::append(Bytes bytes) {
    for (const std::uint8_t byte : bytes.last(std::min<std::size_t>(bytes.size(), 3)))
        lastBytes_ = lastBytes_ << 8 | byte;
    string_.append(bytes, limit());
}

} // namespace cobaltine
