/*
 * Collects the options of a painted view and turns them into the state to paint with and the
 * options of its terminal. Options are first handed to take() one by one; view() and terminal()
 * then both read the same size, so their grids agree.
 */
#include "tools/vt/ViewOptions.h"

#include <charconv>

namespace vt {

namespace {

// The whole text has to be the number, so "13pt" is refused. The negated comparison also refuses
// NaN, which "number <= 0 || number > limit" would let through.
double positiveNumber(std::string_view text, double limit) {
    double number = 0;
    const auto [end, error] = std::from_chars(text.begin(), text.end(), number);
    if (error != std::errc() || end != text.end() || !(number > 0 && number <= limit))
        throw BadArguments("'" + std::string(text) + "' is no number above 0 and up to " +
                           std::to_string(int(limit)));
    return number;
}

} // namespace

bool ViewOptions::take(std::string_view name, OptionReader& options) {
    if (name == "--size")
        size = parseSize(options.value());
    else if (name == "--font")
        font = options.value();
    else if (name == "--points")
        points = positiveNumber(options.value(), 200);
    else if (name == "--scale")
        scale = positiveNumber(options.value(), 10);
    else
        return false;
    return true;
}

cobaltine::FrameViewState ViewOptions::view() const {
    using platform::Font;
    // The name of the font is first looked up here, so an unknown one passes take() and throws
    // now.
    const auto normal = font.empty() ? Font::monospaced(points) : Font::named(font, points);
    if (!normal) throw BadArguments("no font '" + font + "'");
    cobaltine::FrameViewState view;
    view.fonts = {.normal = *normal,
                  .bold = normal->bold(),
                  .italic = normal->italic(),
                  .boldItalic = normal->boldItalic()};
    view.fitGrid(size.cols, size.rows, scale);
    return view;
}

cobaltine::TerminalOptions ViewOptions::terminal() const {
    cobaltine::TerminalOptions options;
    options.cols = size.cols;
    options.rows = size.rows;
    return options;
}

} // namespace vt
