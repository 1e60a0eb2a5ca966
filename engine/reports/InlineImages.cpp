#include "engine/graphics/InlineImages.h"
#include "engine/graphics/TerminalGraphics.h"
#include "engine/reports/OscServices.h"
#include "engine/reports/Payload.h"
#include "engine/terminal/Terminal.h"
#include "platform/Base64.h"
#include "platform/Text.h"

#include <algorithm>
#include <map>

namespace cobaltine {

namespace {

using Arguments = std::map<std::string_view, std::string_view>;
constexpr std::size_t longestArguments = 64 << 10; ///< the name of a file is the longest

/// Up to the first malformed one.
Arguments parseArguments(std::string_view text) {
    Arguments arguments;
    std::optional<std::string_view> rest = text;
    while (rest) {
        std::optional<std::string_view> value = takeField(rest, ';');
        const std::string_view key = takeField(value, '=');
        if (!value || !platform::isValidUtf8(key) || !platform::isValidUtf8(*value)) break;
        arguments[key] = *value;
    }
    return arguments;
}

std::string_view find(const Arguments& arguments, std::string_view key, std::string_view otherwise) {
    const auto found = arguments.find(key);
    return found == arguments.end() ? otherwise : found->second;
}

ImageSizeRequest sizeRequest(std::string_view text, const InlineImageConfiguration& limits) {
    using Unit = ImageSizeRequest::Unit;
    const auto request = [&](Unit unit, std::string_view suffix, std::int64_t maximum) -> ImageSizeRequest {
        const auto value = wholeNumber(text.substr(0, text.size() - suffix.size()));
        if (!value || *value < 1 || *value > maximum) return {};
        return {unit, *value};
    };
    if (text.ends_with("%")) return request(Unit::percent, "%", 100);
    if (text.ends_with("px")) return request(Unit::pixels, "px", limits.maximumDisplayDimension);
    return request(Unit::cells, "", limits.maximumExplicitColumns);
}

std::optional<InlineImage> decodeText(std::string_view text, const InlineImageConfiguration& limits) {
    std::vector<std::uint8_t> file;
    platform::Base64Stream base64;
    if (!base64.decode(text, file) || !base64.isComplete()) return std::nullopt;
    return decodeInlineImage(file, limits);
}

void showImage(Terminal& terminal, std::string_view file, const TerminalDelegate::ImagePlacement& placement) {
    terminal.graphics->load(
        terminal,
        [text = std::string(file), limits = terminal.options().inlineImages, placement]() -> PictureResult {
            return [image = decodeText(text, limits), placement](Terminal& later) mutable {
                if (image && later.delegate()) later.delegate()->createImage(later, *image, placement);
            };
        });
}

void answerCapabilities(Terminal& terminal) {
    const std::optional<std::string>& report = terminal.options().featureReport;
    const auto isAlphanumeric = [](char c) {
        return (c >= '0' && c <= '9') || (c >= 'A' && c <= 'Z') || (c >= 'a' && c <= 'z');
    };
    if (report && std::ranges::all_of(*report, isAlphanumeric))
        terminal.sendOsc("1337;Capabilities=" + *report);
}

} // namespace

/// What is no inline image goes to the host as it came.
void osciTerm2(Terminal& terminal, Bytes payload) {
    std::optional<std::string_view> rest = textOf(payload);
    if (*rest == "Capabilities") return answerCapabilities(terminal);
    const std::string_view key = takeField(rest, '=');
    if (!rest || !platform::isValidUtf8(key) || !terminal.delegate()) return;
    if (key != "File") return terminal.delegate()->iTermContent(terminal, payload);

    const std::string_view argumentText = takeField(rest, ':');
    if (!rest || argumentText.size() > longestArguments) return;
    const Arguments arguments = parseArguments(argumentText);
    if (find(arguments, "inline", "0") != "1") return terminal.delegate()->iTermContent(terminal, payload);
    const InlineImageConfiguration& limits = terminal.options().inlineImages;
    showImage(terminal, *rest,
              {.width = sizeRequest(find(arguments, "width", "auto"), limits),
               .height = sizeRequest(find(arguments, "height", "auto"), limits),
               .preserveAspectRatio = find(arguments, "preserveAspectRatio", "1") == "1"});
}

} // namespace cobaltine
