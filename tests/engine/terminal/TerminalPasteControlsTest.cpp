#include "engine/terminal/TerminalPasteControls.h"

#include <gtest/gtest.h>

using cobaltine::TerminalPasteControls;

namespace {

struct PasteCase {
    const char* name;
    std::string text;
    std::optional<std::string> plain;     ///< what is sent without bracketed paste
    std::optional<std::string> bracketed; ///< what is sent between the markers
    std::optional<std::string> plainUnsafe;
    std::optional<std::string> bracketedUnsafe;
};

using namespace std::string_literals;

const PasteCase pastes[] = {
    {"nothing", "", "", "", "", ""},
    {"text, tab and return", "п\t\r", "п\t\r", "п\t\r", "п\t\r", "п\t\r"},
    {"several lines", "a\nb", {}, "a\nb", "a\rb", "a\nb"},
    {"an early end", "a\x1B[201~b", {}, {}, "a [201~b", "a [201~b"},
    {"an early end that comes twice", "\x1B\x1B[201~", {}, {}, "  [201~", "  [201~"},
    {"control bytes", "\0\x03\x04\x05\x08\x0E\x1B\x7F"s, "     \x0E  ", "     \x0E  ", "     \x0E  ",
     "     \x0E  "},
};

std::optional<std::string> sanitized(const std::string& text, bool bracketed, bool allowUnsafe) {
    const cobaltine::Bytes bytes{reinterpret_cast<const std::uint8_t*>(text.data()), text.size()};
    const auto sent = TerminalPasteControls::sanitize(
        bytes, bracketed, TerminalPasteControls::approximateTerminalControlBytes, allowUnsafe);
    if (!sent) return std::nullopt;
    return std::string(sent->begin(), sent->end());
}

std::optional<std::string> betweenMarkers(const std::optional<std::string>& text) {
    if (!text) return std::nullopt;
    return "\x1B[200~" + *text + "\x1B[201~";
}

} // namespace

TEST(TerminalPasteControls, sendsOnlyWhatCannotActAsCommands) {
    for (const PasteCase& each : pastes) {
        SCOPED_TRACE(each.name);
        EXPECT_EQ(sanitized(each.text, false, false), each.plain);
        EXPECT_EQ(sanitized(each.text, true, false), betweenMarkers(each.bracketed));
        EXPECT_EQ(sanitized(each.text, false, true), each.plainUnsafe);
        EXPECT_EQ(sanitized(each.text, true, true), betweenMarkers(each.bracketedUnsafe));
    }
}
