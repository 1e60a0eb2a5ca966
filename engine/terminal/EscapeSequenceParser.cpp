#include "engine/terminal/EscapeSequenceParser.h"

#include "engine/model/Profiling.h"
#include "platform/Log.h"
#include "platform/Text.h"

#include <algorithm>
#include <atomic>

namespace cobaltine {

namespace {

bool continuesCharacter(std::uint8_t byte) {
    return (byte & 0xC0) == 0x80;
}

/// By its first byte; 1 for a byte that begins no longer one.
std::uint8_t lengthOfCharacter(std::uint8_t lead) {
    if (lead < 0xC2 || lead > 0xF4) return 1;
    return lead < 0xE0 ? 2 : lead < 0xF0 ? 3 : 4;
}

void logSignpost(const char* edge, std::uint64_t id) {
    platform::log(platform::LogLevel::debug, "ParserProfile",
                  platform::formatted("%s Parser.Parse %llu", edge, static_cast<unsigned long long>(id)));
}

} // namespace

EscapeSequenceParser::TextRun EscapeSequenceParser::scanLongText(const std::uint8_t* text, std::size_t size) {
    const auto count = static_cast<std::int64_t>(size);
    std::int64_t ascii = ByteScan::firstUnprintableByte(text, count, 0);
    while (ascii < count && text[ascii] >= 0x20 && text[ascii] < 0x7F) ++ascii;
    std::int64_t end = ascii;
    if (end < count && text[end] >= 0x20) {
        end = ByteScan::firstControlByte(text, count, end);
        while (end < count && text[end] >= 0x20) ++end;
    }
    return {static_cast<std::size_t>(ascii), static_cast<std::size_t>(end)};
}

std::size_t EscapeSequenceParser::CutCharacter::takeFrom(Bytes text) {
    const std::size_t most = std::min<std::size_t>(text.size(), 3);
    for (std::size_t taken = 1; taken <= most; ++taken) {
        const std::uint8_t byte = text[text.size() - taken];
        if (continuesCharacter(byte)) continue;
        if (lengthOfCharacter(byte) <= taken) return 0;
        std::ranges::copy(text.last(taken), bytes.begin());
        count = static_cast<std::uint8_t>(taken);
        length = lengthOfCharacter(byte);
        return taken;
    }
    return 0;
}

std::size_t EscapeSequenceParser::CutCharacter::extend(Bytes next) {
    std::size_t taken = 0;
    while (count < length && taken < next.size() && continuesCharacter(next[taken]))
        bytes[count++] = next[taken++];
    return taken;
}

std::size_t EscapeSequenceParser::putDcs(Bytes bytes, std::size_t from) {
    std::size_t end = from + 1;
    while (end < bytes.size() && transitionTable(state_, bytes[end]).action == ParserAction::dcsPut) ++end;
    if (dcs_) dcs_->put(bytes.subspan(from, end - from));
    return end;
}

void EscapeSequenceParser::unhookDcs() {
    beginSequence();
    if (const auto ended = std::move(dcs_)) ended->unhook();
}

void EscapeSequenceParser::addParameterByte(std::uint8_t byte) {
    if (byte <= '9') {
        parameters_.addDigit(byte - '0');
    } else if (!parameters_.separate(byte == ':')) {
        hasTooManyParameters_ = true;
    }
}

const bool EscapeSequenceParser::isProfiled_ = TerminalProfiling::signpostsEnabled();

std::uint64_t EscapeSequenceParser::beginSignpost() {
    static std::atomic<std::uint64_t> lastId = 0;
    const std::uint64_t id = ++lastId;
    logSignpost("begin", id);
    return id;
}

void EscapeSequenceParser::endSignpost(std::uint64_t id) {
    logSignpost("end", id);
}

} // namespace cobaltine
