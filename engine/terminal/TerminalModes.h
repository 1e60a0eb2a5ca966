#pragma once

#include <cstdint>
#include <map>
#include <set>

namespace cobaltine {

enum class TerminalConformance : std::uint8_t { vt100, vt200, vt300, vt400, vt500 };

/// Which controls made characters protected; erasing respects them only for its own kind.
enum class CharacterProtectionMode : std::uint8_t { off, dec, iso };

/// What programs switch on and off. Insert mode, protection, wrap-around and margin mode are copied into both
/// buffers, so they change only through the terminal.
struct TerminalModes {
    bool applicationKeypad = false;
    bool applicationCursor = false;
    bool backarrowKey = false;
    bool keyboardAction = false; ///< the keyboard is locked
    bool sendReceive = true;
    bool lineFeed = false; ///< a line feed returns the carriage too

    bool cursorHidden = false;
    bool cursorBlink = false;
    bool reverseColors = false;
    bool smoothScroll = false;

    bool origin = false;
    bool margin = false;
    bool insert = false;
    bool wraparound = true;
    bool reverseWraparound = false;
    bool reverseWraparoundExtended = false;
    bool characterProtection = false;
    CharacterProtectionMode characterProtectionMode = CharacterProtectionMode::off;

    bool allow80To132 = false;
    bool noClearOnColumnChange = false;
    bool moreFix = false;

    bool bracketedPaste = false;
    bool alternateScroll = true;
    bool sendFocus = false;
    bool colorSchemeUpdates = false;
    bool visibilityReports = false;
    bool inBandSizeReports = false;
    bool kittyPasteEvents = false;

    bool send8bit = false; ///< replies begin with C1 controls of one byte
    TerminalConformance conformance = TerminalConformance::vt500;

    std::map<std::int64_t, bool> savedPrivate; ///< by XTSAVE
    std::set<std::int64_t> reportedOnly;       ///< private modes that are remembered and do nothing
    std::int64_t attributeChangeExtent = 0;    ///< what attribute changes of an area reach
};

} // namespace cobaltine
