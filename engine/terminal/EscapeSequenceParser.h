#pragma once

#include "engine/model/ByteScan.h"
#include "engine/model/Bytes.h"
#include "engine/terminal/ControlString.h"
#include "engine/terminal/CsiParameters.h"
#include "engine/terminal/DcsHandler.h"
#include "engine/terminal/TransitionTable.h"

#include <array>
#include <bit>
#include <concepts>
#include <memory>
#include <optional>
#include <string_view>

namespace cobaltine {

/// Where a sequence turned out to be malformed.
struct ParsingState {
    std::size_t position; ///< in the feed
    std::uint8_t code;
    ParserState currentState;
};

/// Receives what a parser finds, in the order of the stream. All bytes are borrowed for the call. `collect`
/// holds the private marker and the intermediate bytes of a sequence.
///
/// Text is printed as it came, in runs that never end inside a UTF-8 character that the stream goes on with:
/// whatever looks cut off is ill-formed. `ascii` counts the printable ASCII characters it begins with.
template <typename Handler>
concept ParserHandler = requires(Handler& handler, Bytes text, std::size_t ascii, std::uint8_t control,
                                 std::string_view collect, char final, const CsiParameters& parameters,
                                 const OscCommand& command, Bytes apc, const ParsingState& state) {
    handler.print(text, ascii);
    handler.executeControl(control);
    handler.escDispatch(collect, final);
    handler.csiDispatch(final, parameters, collect);
    { handler.dcsHandler(collect, parameters, final) } -> std::same_as<std::unique_ptr<DcsHandler>>;
    handler.oscDispatch(command);
    handler.apcDispatch(apc);
    handler.parseError(state);
};

/// Takes a stream of bytes apart into text, controls, sequences and strings, without knowing what they mean.
///
/// The stream may be cut anywhere between two feeds: the handler hears the same. From inside a call it may
/// feed the parser again, which begins and ends on its own.
class EscapeSequenceParser {
  public:
    explicit EscapeSequenceParser(std::int64_t maximumOscBytes) : osc_(maximumOscBytes) {}

    /// Returns how many bytes were taken: all of them, unless the handler paused.
    template <ParserHandler Handler>
    std::size_t parse(Bytes bytes, Handler& handler);

    /// From inside a call: ends the feed as soon as the string or sequence under way is over.
    void pause() { isPausing_ = true; }

  private:
    static constexpr std::uint8_t escapeByte = 0x1B;

    /// CAN and SUB give a string up.
    static bool isCancel(std::uint8_t byte) { return byte == 0x18 || byte == 0x1A; }

    /// Marker and intermediates. More than two mean nothing, so the rest of a long row may be dropped.
    struct Collected {
        std::array<char, 16> bytes;
        std::uint8_t count = 0;

        void add(std::uint8_t byte) {
            if (count < bytes.size()) bytes[count++] = static_cast<char>(byte);
        }
        std::string_view text() const { return {bytes.data(), count}; }
    };

    /// The first bytes of a character that the end of a feed cut in two.
    struct CutCharacter {
        std::array<std::uint8_t, 4> bytes;
        std::uint8_t count = 0;
        std::uint8_t length = 0; ///< when whole

        /// Takes them off the end of the text and returns how many there were.
        std::size_t takeFrom(Bytes text);
        /// Adds those that the next feed begins with and returns how many there were.
        std::size_t extend(Bytes next);
    };

    struct TextRun {
        std::size_t ascii; ///< characters at its beginning
        std::size_t length;
    };
    static TextRun scanText(const std::uint8_t* text, std::size_t size) {
        // Words are short, and most of them end at a control.
        if (size >= ByteScan::blockSize)
            if (const std::uint32_t stops = ByteScan::unprintableInBlock(text)) {
                const auto end = static_cast<std::size_t>(std::countr_zero(stops));
                if (text[end] < 0x20) return {end, end};
            }
        return scanLongText(text, size);
    }
    static TextRun scanLongText(const std::uint8_t* text, std::size_t size);

    static std::uint64_t beginSignpost();
    static void endSignpost(std::uint64_t id);

    // Each takes bytes from a place on and returns where to go on. Those on the road of nearly all bytes are
    // inlined into the loop, which makes coloured text a tenth faster.
    template <typename Handler>
    std::size_t resume(Bytes bytes, Handler& handler);
    template <typename Handler>
    [[gnu::always_inline]] std::size_t print(Bytes bytes, std::size_t from, Handler& handler);
    template <typename Handler>
    [[gnu::always_inline]] std::size_t beginEscape(Bytes bytes, std::size_t from, Handler& handler);
    template <typename Handler>
    std::size_t step(Bytes bytes, std::size_t at, Handler& handler);
    template <typename Handler>
    std::size_t putString(Bytes bytes, std::size_t from, Handler& handler);
    std::size_t putDcs(Bytes bytes, std::size_t from);

    /// Takes in a control sequence from behind its ESC and returns its last byte; none where the feed doesn't
    /// hold all of it or something is wrong with it, which is left to the table.
    [[gnu::always_inline]] const std::uint8_t* readCsi(const std::uint8_t* at, const std::uint8_t* end);
    template <typename Handler>
    void dispatchCsi(std::uint8_t final, Handler& handler);
    template <typename Handler>
    void endOsc(std::uint8_t byte, Handler& handler);
    template <typename Handler>
    void endApc(std::uint8_t byte, Handler& handler);
    template <typename Handler>
    void hookDcs(std::uint8_t final, Handler& handler);
    void unhookDcs();

    /// Whether nothing is under way that the next byte belongs to. An ESC that ended a string does so with a
    /// following backslash; with anything else it begins a sequence of its own.
    bool endsBefore(std::uint8_t next) const {
        return state_ == ParserState::ground || (state_ == ParserState::escape && next != '\\');
    }
    void beginSequence() {
        collected_.count = 0;
        parameters_.clear();
        hasTooManyParameters_ = false;
    }
    void addParameterByte(std::uint8_t byte);

    static const bool isProfiled_;

    ParserState state_ = ParserState::ground;
    bool isParsing_ = false;
    bool isPausing_ = false;
    bool feedEndedInString_ = false; ///< amid its text, so that the next byte is text as well
    bool hasTooManyParameters_ = false;
    CutCharacter cut_;
    Collected collected_;
    CsiParameters parameters_;
    OscString osc_;
    ApcString apc_;
    std::unique_ptr<DcsHandler> dcs_;
};

template <ParserHandler Handler>
std::size_t EscapeSequenceParser::parse(Bytes bytes, Handler& handler) {
    if (bytes.empty()) return 0;
    if (isParsing_) return EscapeSequenceParser(osc_.maximumBytes()).parse(bytes, handler);
    const std::uint64_t signpost = isProfiled_ ? beginSignpost() : 0;
    isParsing_ = true;
    isPausing_ = false;
    std::size_t at = resume(bytes, handler);
    while (at < bytes.size()) {
        const std::uint8_t byte = bytes[at];
        if (isPausing_ && endsBefore(byte)) break;
        if (state_ != ParserState::ground) {
            at = step(bytes, at, handler);
        } else if (byte >= 0x20) {
            at = print(bytes, at, handler);
        } else if (byte == escapeByte) {
            at = beginEscape(bytes, at + 1, handler);
        } else {
            handler.executeControl(byte);
            ++at;
        }
    }
    isParsing_ = false;
    if (isProfiled_) endSignpost(signpost);
    return at;
}

/// Goes on with what the last feed cut in two.
template <typename Handler>
std::size_t EscapeSequenceParser::resume(Bytes bytes, Handler& handler) {
    if (feedEndedInString_) return putString(bytes, 0, handler);
    if (cut_.count == 0) return 0;
    const std::size_t taken = cut_.extend(bytes);
    if (taken == bytes.size() && cut_.count < cut_.length) return taken;
    handler.print(Bytes(cut_.bytes).first(cut_.count), 0);
    cut_.count = 0;
    return taken;
}

template <typename Handler>
std::size_t EscapeSequenceParser::print(Bytes bytes, std::size_t from, Handler& handler) {
    const std::uint8_t* const text = bytes.data() + from;
    TextRun run{.ascii = text[0] < 0x7F, .length = 1};
    if (from + 1 < bytes.size() && text[1] >= 0x20) run = scanText(text, bytes.size() - from);
    std::size_t length = run.length;
    if (from + length == bytes.size() && text[length - 1] >= 0x80) {
        length -= cut_.takeFrom({text, length});
        if (length == 0) return bytes.size();
    }
    handler.print({text, length}, run.ascii);
    return from + run.length;
}

template <typename Handler>
std::size_t EscapeSequenceParser::beginEscape(Bytes bytes, std::size_t from, Handler& handler) {
    const std::uint8_t* const end = bytes.data() + bytes.size();
    if (const std::uint8_t* final = readCsi(bytes.data() + from, end)) {
        dispatchCsi(*final, handler);
        return static_cast<std::size_t>(final + 1 - bytes.data());
    }
    beginSequence();
    state_ = ParserState::escape;
    return from;
}

inline const std::uint8_t* EscapeSequenceParser::readCsi(const std::uint8_t* at, const std::uint8_t* end) {
    if (end - at < 2 || *at != '[' || at[1] == ':') return nullptr;
    ++at;
    collected_.count = 0;
    if (*at >= '<' && *at <= '?') collected_.add(*at++);
    at = parameters_.read(at, end);
    if (!at) return nullptr;
    while (at != end && *at >= ' ' && *at <= '/') collected_.add(*at++);
    return at != end && *at >= '@' && *at <= '~' ? at : nullptr;
}

template <typename Handler>
void EscapeSequenceParser::dispatchCsi(std::uint8_t final, Handler& handler) {
    if (final != 'm') parameters_.forgetColons();
    handler.csiDispatch(static_cast<char>(final), parameters_, collected_.text());
}

template <typename Handler>
std::size_t EscapeSequenceParser::step(Bytes bytes, std::size_t at, Handler& handler) {
    const std::uint8_t byte = bytes[at];
    const ParserState state = state_;
    const auto [action, next] = transitionTable(state, byte);
    state_ = next;
    switch (action) {
    case ParserAction::ignore:
        if (next == ParserState::oscString && osc_.takeControl(byte))
            return putString(bytes, at + 1, handler);
        break;
    case ParserAction::error: handler.parseError({at, byte, state}); break;
    case ParserAction::execute: handler.executeControl(byte); break;
    case ParserAction::stringStart:
        if (next == ParserState::oscString) {
            osc_.begin(byte == 0x9D);
        } else {
            apc_.clear();
        }
        break;
    case ParserAction::stringPut: return putString(bytes, at, handler);
    case ParserAction::stringEnd:
        if (state == ParserState::apcString) {
            endApc(byte, handler);
        } else {
            endOsc(byte, handler);
        }
        break;
    case ParserAction::csiDispatch:
        if (!hasTooManyParameters_) dispatchCsi(byte, handler);
        break;
    case ParserAction::param: addParameterByte(byte); break;
    case ParserAction::collect: collected_.add(byte); break;
    case ParserAction::escDispatch: handler.escDispatch(collected_.text(), static_cast<char>(byte)); break;
    case ParserAction::clear: beginSequence(); break;
    case ParserAction::dcsHook: hookDcs(byte, handler); break;
    case ParserAction::dcsPut: return putDcs(bytes, at);
    case ParserAction::dcsUnhook: unhookDcs(); break;
    }
    return at + 1;
}

template <typename Handler>
std::size_t EscapeSequenceParser::putString(Bytes bytes, std::size_t from, Handler& handler) {
    std::size_t end;
    if (state_ == ParserState::apcString) {
        end = apc_.collect(bytes, from);
    } else {
        const OscString::Run run = osc_.collect(bytes, from);
        if (run.isTerminated) {
            feedEndedInString_ = false;
            state_ = ParserState::ground;
            endOsc(bytes[run.end], handler);
            return run.end + 1;
        }
        end = run.end;
    }
    feedEndedInString_ = end == bytes.size();
    return end;
}

template <typename Handler>
void EscapeSequenceParser::endOsc(std::uint8_t byte, Handler& handler) {
    beginSequence(); // an ESC may begin another one
    if (byte == escapeByte && osc_.needsWholeTerminator()) {
        state_ = ParserState::strictOscEscape;
        return;
    }
    if (!isCancel(byte))
        if (const auto command = osc_.command(byte == '\\' ? escapeByte : byte))
            handler.oscDispatch(*command);
    osc_.clear();
}

template <typename Handler>
void EscapeSequenceParser::endApc(std::uint8_t byte, Handler& handler) {
    beginSequence();
    if (!isCancel(byte))
        if (const auto command = apc_.command()) handler.apcDispatch(*command);
    apc_.clear();
}

template <typename Handler>
void EscapeSequenceParser::hookDcs(std::uint8_t final, Handler& handler) {
    dcs_.reset();
    if (hasTooManyParameters_) return;
    dcs_ = handler.dcsHandler(collected_.text(), parameters_, static_cast<char>(final));
    if (dcs_) dcs_->hook(collected_.text(), parameters_, static_cast<char>(final));
}

} // namespace cobaltine
