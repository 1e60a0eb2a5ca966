#pragma once

#include <array>
#include <string_view>

namespace cobaltine {

/// What keys send when no modifier changes it. `App` stands for application cursor mode, `Normal` for the
/// other.
namespace EscapeSequences {

inline constexpr std::string_view cmdNewLine = "\n";
inline constexpr std::string_view cmdRet = "\r";
inline constexpr std::string_view cmdEsc = "\x1b"; ///< also what Meta puts before a key
inline constexpr std::string_view cmdDel = "\x7f"; ///< Backspace
inline constexpr std::string_view cmdDelKey = "\x1b[3~";
inline constexpr std::string_view moveUpApp = "\x1bOA";
inline constexpr std::string_view moveUpNormal = "\x1b[A";
inline constexpr std::string_view moveDownApp = "\x1bOB";
inline constexpr std::string_view moveDownNormal = "\x1b[B";
inline constexpr std::string_view moveLeftApp = "\x1bOD";
inline constexpr std::string_view moveLeftNormal = "\x1b[D";
inline constexpr std::string_view moveRightApp = "\x1bOC";
inline constexpr std::string_view moveRightNormal = "\x1b[C";
inline constexpr std::string_view moveHomeApp = "\x1bOH";
inline constexpr std::string_view moveHomeNormal = "\x1b[H";
inline constexpr std::string_view moveEndApp = "\x1bOF";
inline constexpr std::string_view moveEndNormal = "\x1b[F";
inline constexpr std::string_view cmdTab = "\t";
inline constexpr std::string_view cmdBackTab = "\x1b[Z";
inline constexpr std::string_view cmdPageUp = "\x1b[5~";
inline constexpr std::string_view cmdPageDown = "\x1b[6~";
inline constexpr std::string_view cmdInsert = "\x1b[2~";
inline constexpr std::string_view emacsBack = "\033b";    ///< a word to the left
inline constexpr std::string_view emacsForward = "\033f"; ///< a word to the right
inline constexpr std::string_view controlLeft = "\x1b[1;5D";
inline constexpr std::string_view controlRight = "\x1b[1;5C";
inline constexpr std::string_view bracketedPasteStart = "\x1b[200~";
inline constexpr std::string_view bracketedPasteEnd = "\x1b[201~";

/// F1 to F12.
inline constexpr std::array<std::string_view, 12> cmdF{
    "\x1bOP",   "\x1bOQ",   "\x1bOR",   "\x1bOS",   "\x1b[15~", "\x1b[17~",
    "\x1b[18~", "\x1b[19~", "\x1b[20~", "\x1b[21~", "\x1b[23~", "\x1b[24~",
};

} // namespace EscapeSequences

} // namespace cobaltine
