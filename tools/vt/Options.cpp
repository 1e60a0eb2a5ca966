/*
 * Reads options from the front of a command's arguments and checks their values, throwing
 * BadArguments for what does not fit. A command calls next until it gives nothing, fetches the
 * value of each option that has one before the following next, and then uses rest.
 * ScreenOptions::take handles the options that commands share and returns false for others, so the
 * caller can try its own or refuse.
 */
#include "tools/vt/Options.h"

#include <charconv>

namespace vt {

std::optional<std::string_view> OptionReader::next() {
    if (rest_.empty() || !rest_[0].starts_with("--")) return std::nullopt;
    name_ = rest_[0];
    rest_ = rest_.subspan(1);
    // The "--" is already taken off here, so what follows may begin with dashes: after "-- --x",
    // rest holds "--x".
    if (name_ == "--") return std::nullopt;
    return name_;
}

std::string_view OptionReader::value() {
    // Takes whatever comes next, even if it looks like an option.
    if (rest_.empty()) throw BadArguments(std::string(name_) + " needs a value");
    const std::string_view value = rest_[0];
    rest_ = rest_.subspan(1);
    return value;
}

std::int64_t OptionReader::number(std::int64_t lowest, std::int64_t highest) {
    return parseNumber(value(), lowest, highest);
}

void OptionReader::refuse() const {
    throw BadArguments("no option '" + std::string(name_) + "'");
}

std::int64_t parseNumber(std::string_view text, std::int64_t lowest, std::int64_t highest) {
    std::int64_t number = 0;
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
    // The whole text must be a number: "12x" stops early, while empty text and "+5" fail outright.
    // Both bounds are allowed values.
    if (error != std::errc() || end != text.data() + text.size() || number < lowest || number > highest)
        throw BadArguments("'" + std::string(text) + "' is no number from " + std::to_string(lowest) +
                           " to " + std::to_string(highest));
    return number;
}

GridSize parseSize(std::string_view text) {
    constexpr std::int64_t largest = 10'000;
    // Splits at the first x. In "80x24x2" the second part is "24x2", which parseNumber refuses, as
    // it does the empty part of "x24".
    const std::size_t middle = text.find('x');
    if (middle == std::string_view::npos)
        throw BadArguments("'" + std::string(text) + "' is no size like 80x24");
    return {parseNumber(text.substr(0, middle), 1, largest),
            parseNumber(text.substr(middle + 1), 1, largest)};
}

static ScreenOptions::Form parseForm(std::string_view name) {
    if (name == "text") return ScreenOptions::Form::text;
    if (name == "ansi") return ScreenOptions::Form::ansi;
    throw BadArguments("a screen is shown as text or as ansi, not as '" + std::string(name) + "'");
}

bool ScreenOptions::take(std::string_view name, OptionReader& options) {
    if (name == "--size") {
        size = parseSize(options.value());
    } else if (name == "--scrollback") {
        scrollback = options.number(0, 10'000'000);
    } else if (name == "--cells") {
        cells = true;
    } else if (name == "--cell") {
        // Borrows the grid's parser, so "8x16" is a cell 8 pixels wide and 16 high, with the same
        // limits.
        const GridSize pixels = parseSize(options.value());
        cell = {.width = pixels.cols, .height = pixels.rows};
    } else if (name == "--images") {
        images = options.value();
    } else if (name == "--as") {
        form = parseForm(options.value());
    } else {
        return false;
    }
    return true;
}

cobaltine::TerminalOptions ScreenOptions::terminal(cobaltine::TerminalOptions options) const {
    options.cols = size.cols;
    options.rows = size.rows;
    // The size replaces the caller's, but the caller's scrollback stays unless the option was
    // given.
    if (scrollback) options.scrollback = *scrollback;
    return options;
}

std::optional<cobaltine::ImageScreen> ScreenOptions::screen() const {
    return cell ? std::optional(cobaltine::ImageScreen{.cell = *cell}) : std::nullopt;
}

} // namespace vt
