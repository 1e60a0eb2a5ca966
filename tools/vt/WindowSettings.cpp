/*
 * Sets one property of a terminal view from a text such as "linkColor=#336699". setViewProperty()
 * finds the name in a table, whose entry parses the value and calls the view. Parsing is chosen by
 * the type of the value through the specializations of read(), and enums go through choice(). A
 * value that can't be read throws before the view is touched, so the view keeps what it had.
 */
#include "tools/vt/WindowSettings.h"

#include "engine/view/AppearanceSettings.h"
#include "engine/view/BellStyle.h"
#include "engine/view/TerminalView.h"
#include "tools/vt/Command.h"

#include <algorithm>
#include <charconv>

namespace vt {

namespace {

using namespace cobaltine;

// Never returns, so callers can use a value right after the check that would have refused it.
[[noreturn]] void refuse(std::string_view value) {
    throw BadArguments("'" + std::string(value) + "' can't be the value of this property");
}

// There is no general definition: a field of a new type needs a specialization of its own, or the
// program doesn't link.
template <typename Value>
Value read(std::string_view text);

template <>
bool read(std::string_view text) {
    if (text != "true" && text != "false") refuse(text);
    return text == "true";
}

// Checks the form but no range: "0.5" passes, "0.5x" doesn't.
template <>
double read(std::string_view text) {
    double number = 0;
    const auto [end, error] = std::from_chars(text.begin(), text.end(), number);
    if (error != std::errc() || end != text.end()) refuse(text);
    return number;
}

// Takes "#" with six digits, or with eight if alpha is given. "#336699" is read as 0x336699 and
// gets FF appended, which makes 0x336699FF; the shifts then yield 51, 102, 153 and 255, or 0.2,
// 0.4, 0.6 and an alpha of 1.
template <>
platform::Color read(std::string_view text) {
    std::uint32_t digits = 0;
    const bool hasAlpha = text.size() == 9;
    if (!text.starts_with('#') || (text.size() != 7 && !hasAlpha)) refuse(text);
    const auto [end, error] = std::from_chars(text.begin() + 1, text.end(), digits, 16);
    // Eight hexadecimal digits just fit into 32 bits; the check of the end catches a wrong letter
    // among them.
    if (error != std::errc() || end != text.end()) refuse(text);
    if (!hasAlpha) digits = digits << 8 | 0xFF;
    const auto part = [&](int shift) { return (digits >> shift & 0xFF) / 255.0; };
    return {.red = part(24), .green = part(16), .blue = part(8), .alpha = part(0)};
}

// Such a colour can be set but not cleared from here, since an empty text is refused like any
// other that isn't a colour.
template <>
std::optional<platform::Color> read(std::string_view text) {
    return read<platform::Color>(text);
}

// The position in the list becomes the value of the enum, so the names have to stand in the order
// of its cases, counted from 0: with "legacy" and "overlay", the text "overlay" gives the case of
// value 1. When cases are added or moved, the lists have to follow.
template <typename Case, std::size_t count>
Case choice(std::string_view text, const std::string_view (&names)[count]) {
    const auto name = std::ranges::find(names, text);
    if (name == std::end(names)) refuse(text);
    return static_cast<Case>(name - names);
}

template <>
BidiHostPolicy read(std::string_view text) {
    return choice<BidiHostPolicy>(text, {"respectTerminal", "legacyLeftToRight"});
}

struct Property {
    std::string_view name;
    // A plain function pointer, which is enough for the lambdas below as they capture nothing.
    void (*set)(TerminalView& view, std::string_view value);
};

/// One that is a field of the settings.
template <auto field>
void set(TerminalView& view, std::string_view value) {
    // The settings are fetched and put back as a whole, so changing one field leaves the others as
    // they are. The type of the field selects the matching read().
    AppearanceSettings settings = view.appearanceSettings();
    settings.*field = read<std::remove_cvref_t<decltype(settings.*field)>>(value);
    view.setAppearanceSettings(settings);
}

using View = TerminalView;
using Settings = AppearanceSettings;
using Text = std::string_view;

// Properties that are fields of the settings use set<>; those with a setter of their own, or whose
// setter can fail, have a lambda.
const Property properties[] = {
    {"nativeForegroundColor",
     [](View& view, Text value) { view.setNativeForegroundColor(read<platform::Color>(value)); }},
    {"nativeBackgroundColor",
     [](View& view, Text value) { view.setNativeBackgroundColor(read<platform::Color>(value)); }},
    {"backgroundOpacity", [](View& view, Text value) { view.setBackgroundOpacity(read<double>(value)); }},
    {"caretColor", [](View& view, Text value) { view.setCaretColor(read<platform::Color>(value)); }},
    {"caretTextColor", [](View& view, Text value) { view.setCaretTextColor(read<platform::Color>(value)); }},
    {"translucentCellBackgrounds", set<&Settings::translucentCellBackgrounds>},
    {"useBrightColors", set<&Settings::useBrightColors>},
    {"collapseBrightColorsToBase", set<&Settings::collapseBrightColorsToBase>},
    {"minimumContrastRatio", set<&Settings::minimumContrastRatio>},
    {"bidiHostPolicy", set<&Settings::bidiHostPolicy>},
    {"customBlockGlyphs", set<&Settings::customBlockGlyphs>},
    {"antiAliasCustomBlockGlyphs", set<&Settings::antiAliasCustomBlockGlyphs>},
    {"selectedTextBackgroundColor", set<&Settings::selectedTextBackgroundColor>},
    {"selectedTextForegroundColor", set<&Settings::selectedTextForegroundColor>},
    {"highlightsAllSearchMatches", set<&Settings::highlightsAllSearchMatches>},
    {"searchMatchBackgroundColor", set<&Settings::searchMatchBackgroundColor>},
    {"searchMatchForegroundColor", set<&Settings::searchMatchForegroundColor>},
    {"linkColor", set<&Settings::linkColor>},
    {"linkUnderlineColor", set<&Settings::linkUnderlineColor>},
    {"progressBarColor",
     [](View& view, Text value) { view.setProgressBarColor(read<platform::Color>(value)); }},
    {"progressReportTimeout",
     [](View& view, Text value) {
         // The number counts seconds and may have a fraction: "1.5" is 1500 milliseconds.
         view.setProgressReportTimeout(std::chrono::duration<double>(read<double>(value)));
     }},
    {"acceptsProgressReports",
     [](View& view, Text value) { view.setAcceptsProgressReports(read<bool>(value)); }},
    {"scrollerStyle",
     [](View& view, Text value) {
         view.setScrollerStyle(choice<ScrollerStyle>(value, {"legacy", "overlay"}));
     }},
    {"bellStyle",
     [](View& view, Text value) {
         const auto style = bellStyle(value);
         if (!style) refuse(value);
         view.setBellStyle(*style);
     }},
    {"usesGpuLayerSurface",
     [](View& view, Text value) {
         // The value itself was readable, so a refusal by the view is a failure of the command and
         // not a bad argument.
         if (const auto done = view.setUsesGpuLayerSurface(read<bool>(value)); !done)
             throw CommandFailure(done.error().description());
     }},
    {"gpuBufferingMode",
     [](View& view, Text value) {
         view.setGpuBufferingMode(
             choice<GpuBufferingMode>(value, {"perRowPersistent", "perFrameAggregated"}));
     }},
    {"gpuTextBlending",
     [](View& view, Text value) {
         view.setGpuTextBlending(choice<GpuTextBlending>(value, {"native", "linearCorrected"}));
     }},
    {"gpuScaleFactorOverride",
     [](View& view, Text value) { view.setGpuScaleFactorOverride(read<double>(value)); }},
};

} // namespace

// Only the first "=" divides, so a value may contain more of them. Without any, substr() takes the
// whole text as the name and could even find a property; the test of sign catches that, before
// sign + 1 would wrap around to 0 and pass the name as the value.
void setViewProperty(TerminalView& view, std::string_view assignment) {
    const std::size_t sign = assignment.find('=');
    const auto property = std::ranges::find(properties, assignment.substr(0, sign), &Property::name);
    if (sign == assignment.npos || property == std::end(properties))
        throw BadArguments("'" + std::string(assignment) + "' sets no property of a view");
    property->set(view, assignment.substr(sign + 1));
}

} // namespace vt
