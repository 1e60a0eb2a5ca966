/*
 * Reads the bytes that go to the program one at a time and tells whether they submit a command
 * line. A small state machine follows escape sequences, and since its state outlives a call, a key
 * may be split over several. A line end counts outside a bracketed paste only, because pasted line
 * breaks are text.
 */
#include "engine/reports/SubmissionScanner.h"

#include "engine/reports/Payload.h"

namespace cobaltine {

bool SubmissionScanner::scan(Bytes bytes) {
    bool submits = false;
    // No early exit: every byte has to pass through take(), or the state would be wrong for the
    // next call.
    for (const std::uint8_t byte : bytes) submits |= take(byte);
    return submits;
}

bool SubmissionScanner::take(std::uint8_t byte) {
    // Checked ahead of the state, so a line end also breaks off an unfinished sequence.
    if (byte == '\r' || byte == '\n') {
        state_ = State::ground;
        return !isInPaste_;
    }
    switch (state_) {
    case State::ground:
        if (byte == '\033') state_ = State::escape;
        return false;
    case State::escape:
        // A second escape starts over, as in Alt with a key that sends a sequence.
        if (byte == '\033') return false;
        state_ = byte == 'O' ? State::ss3 : byte == '[' ? State::csi : State::ground;
        if (state_ == State::csi) parameters_.clear();
        return false;
    case State::csi: return takeOfCsi(byte);
    case State::ss3: state_ = State::ground; return byte == 'M'; // Enter of the keypad
    }
    return false;
}

bool SubmissionScanner::takeOfCsi(std::uint8_t byte) {
    constexpr std::size_t maximumParameterBytes = 32;
    if (byte >= 0x20 && byte <= 0x3F) {
        // Bytes beyond the limit are dropped, but the sequence is still followed to its end.
        if (parameters_.size() < maximumParameterBytes) parameters_ += static_cast<char>(byte);
        return false;
    }
    state_ = byte == '\033' ? State::escape : State::ground;
    return byte >= 0x40 && byte <= 0x7E && submits(byte);
}

/// Enter as the kitty keyboard protocol writes it, pressed or repeated. Marks of a paste are noted.
bool SubmissionScanner::submits(std::uint8_t final) {
    if (final == '~' && parameters_ == "200") isInPaste_ = true;
    if (final == '~' && parameters_ == "201") isInPaste_ = false;
    if (final != 'u') return false;

    std::optional<std::string_view> rest = parameters_;
    std::optional<std::string_view> key = takeField(rest, ';');
    // "13u" and "13;2u" submit, but "13;1:3u" doesn't, as its event is 3.
    if (takeField(key, ':') != "13") return false;
    if (!rest) return true;
    std::optional<std::string_view> modifiers = takeField(rest, ';');
    takeField(modifiers, ':');
    return !modifiers || takeField(modifiers, ':') != "3"; // the event of a released key
}

} // namespace cobaltine
