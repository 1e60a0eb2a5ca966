#include "engine/interaction/LinkLabel.h"

#include "platform/Text.h"
#include "platform/canvas/Canvas.h"
#include "platform/text/ShapedText.h"

#include <algorithm>
#include <cmath>
#include <ranges>

namespace cobaltine {

namespace {

constexpr char32_t ellipsis = U'\u2026';
constexpr double padding = 4;

std::u32string scalars(std::string_view text) {
    std::u32string result;
    while (!text.empty()) result += platform::takeScalar(text);
    return result;
}

std::string joined(std::initializer_list<std::u32string_view> parts) {
    std::string result;
    for (const std::u32string_view part : parts)
        for (const char32_t scalar : part) platform::appendScalar(result, scalar);
    return result;
}

/// Without the number of a port; the end of the text when it has no host.
std::size_t endOfHost(std::u32string_view address) {
    const std::size_t scheme = address.find(U"://");
    if (scheme == std::u32string_view::npos) return address.size();
    const std::size_t end = std::min(address.find_first_of(U"/?#", scheme + 3), address.size());
    const std::size_t port = address.find_last_not_of(U"0123456789", end - 1);
    return port > scheme + 2 && address[port] == U':' ? port : end;
}

} // namespace

std::string shortenedAddress(std::string_view address, std::string_view mark, double room,
                             const std::function<double(char32_t)>& width) {
    const auto countThatFit = [&](auto&& text, double space) {
        std::size_t count = 0;
        for (const char32_t scalar : text) {
            space -= width(scalar);
            if (space < 0) break;
            ++count;
        }
        return count;
    };
    const std::u32string whole = scalars(address);
    const std::u32string behind = scalars(mark);
    for (const char32_t scalar : behind) room -= width(scalar);
    if (countThatFit(whole, room) == whole.size()) return joined({whole, behind});

    const std::u32string_view text = whole;
    const std::size_t host = endOfHost(text);
    const std::u32string_view cut(&ellipsis, 1);
    room -= width(ellipsis);
    if (const std::size_t count = countThatFit(text, room); count >= host)
        return joined({text.substr(0, count), cut, behind});
    const bool goesOn = host < text.size();
    if (goesOn) room -= width(ellipsis);
    const std::size_t count = countThatFit(text.substr(0, host) | std::views::reverse, room);
    return joined({cut, text.substr(host - count, count), goesOn ? cut : U"", behind});
}

std::shared_ptr<const platform::Bitmap> LinkLabel::paint() const {
    const auto width = [&](char32_t character) {
        const auto glyph = font.glyph(character);
        return glyph ? font.advance(*glyph) : font.size() * 1.5;
    };
    const std::string fitted = shortenedAddress(address, mark, room - 2 * padding, width);
    double textWidth = 0;
    for (const char32_t scalar : scalars(fitted)) textWidth += width(scalar);

    const platform::FontMetrics& metrics = font.metrics();
    const double height = metrics.ascent + metrics.descent + 2;
    const auto pixels = [&](double points) {
        return std::max(1, static_cast<int>(std::ceil(points * scale)));
    };
    const auto picture =
        std::make_shared<platform::Bitmap>(pixels(std::min(textWidth + 2 * padding, room)), pixels(height));
    platform::Canvas canvas(*picture, scale);
    canvas.fill({.width = picture->width() / scale, .height = picture->height() / scale}, ground);
    const auto shaped = platform::shape(platform::utf16FromUtf8(fitted), font);
    for (const platform::ShapedRun& run : shaped->runs) {
        std::vector<platform::PlacedGlyph> glyphs;
        for (const platform::ShapedGlyph& glyph : run.glyphs)
            glyphs.push_back(
                {.glyph = glyph.glyph,
                 .position = {.x = padding + glyph.position.x, .y = 1 + metrics.descent + glyph.position.y}});
        canvas.drawGlyphs(run.font, glyphs, text);
    }
    return picture;
}

} // namespace cobaltine
