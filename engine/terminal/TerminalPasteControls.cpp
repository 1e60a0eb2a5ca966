#include "engine/terminal/TerminalPasteControls.h"

#include <algorithm>
#include <array>
#include <string_view>

namespace cobaltine {

namespace {

constexpr std::string_view pasteStart = "\x1B[200~";
constexpr std::string_view pasteEnd = "\x1B[201~";

} // namespace

const std::set<std::uint8_t> TerminalPasteControls::fixedDisallowedBytes{
    0x00, // NUL
    0x04, // EOT, end of file to a line discipline
    0x05, // ENQ, asks for the answerback
    0x08, // BS
    0x1B, // ESC
    0x7F, // DEL
};

const std::set<std::uint8_t> TerminalPasteControls::approximateTerminalControlBytes{
    0x03, // interrupt
    0x0F, // discard
    0x11, // start output
    0x12, // reprint
    0x13, // stop output
    0x15, // kill line
    0x16, // literal next
    0x17, // erase word
    0x1A, // suspend
    0x1C, // quit
};

std::optional<std::vector<std::uint8_t>>
TerminalPasteControls::sanitize(Bytes text, bool bracketedPasteMode,
                                const std::set<std::uint8_t>& controlBytes, bool allowUnsafe) {
    if (!allowUnsafe) {
        if (!bracketedPasteMode && std::ranges::find(text, '\n') != text.end()) return std::nullopt;
        if (!std::ranges::search(text, pasteEnd).empty()) return std::nullopt;
    }

    std::array<std::uint8_t, 256> sent;
    for (std::size_t byte = 0; byte < sent.size(); ++byte) sent[byte] = static_cast<std::uint8_t>(byte);
    if (!bracketedPasteMode) sent['\n'] = '\r';
    for (const std::uint8_t byte : controlBytes) sent[byte] = ' ';
    for (const std::uint8_t byte : fixedDisallowedBytes) sent[byte] = ' ';

    std::vector<std::uint8_t> result;
    result.reserve(text.size() + pasteStart.size() + pasteEnd.size());
    if (bracketedPasteMode) result.assign(pasteStart.begin(), pasteStart.end());
    for (const std::uint8_t byte : text) result.push_back(sent[byte]);
    if (bracketedPasteMode) result.insert(result.end(), pasteEnd.begin(), pasteEnd.end());
    return result;
}

} // namespace cobaltine
