#include "engine/interaction/PointedLink.h"

#include "engine/interaction/PointerGrid.h"

namespace cobaltine {

using platform::KeyModifier;
using platform::KeyModifiers;

namespace {

bool isKeyHeld(KeyModifiers modifiers) {
    return modifiers.contains(KeyModifier::control);
}

bool needsKey(LinkHighlightMode mode) {
    return mode == LinkHighlightMode::hoverWithModifier || mode == LinkHighlightMode::alwaysWithModifier;
}

/// In the other modes those that programs made stand out all the time.
bool isHoverMode(LinkHighlightMode mode) {
    return mode == LinkHighlightMode::hover || mode == LinkHighlightMode::hoverWithModifier;
}

} // namespace

bool PointedLink::followsMotion(KeyModifiers modifiers) const {
    return isKeyHeld(modifiers) || !needsKey(mode);
}

std::optional<FoundLink> PointedLink::find(const PointerPlace& place, KeyModifiers modifiers) {
    if (!followsMotion(modifiers)) return std::nullopt;
    auto found = host_.locked([&](Terminal& terminal) {
        const Buffer& buffer = terminal.buffer();
        const bool isOnText = place.cell.col >= 0 && place.cell.col < terminal.cols() &&
                              place.cell.row >= 0 && place.cell.row < terminal.rows();
        if (!isOnText || buffer.lines().count() == 0) return std::optional<FoundLink>();
        const Position cell = ringCell(terminal, place);
        std::optional<LinkMatch> match = explicitLinkMatch(terminal, cell, buffer);
        if (!match && isHoverMode(mode)) match = implicitLinkMatch(terminal, cell, buffer);
        if (!match) return std::optional<FoundLink>();
        FoundLink link{.link = std::move(match->text),
                       .params = {},
                       .isExplicit = match->isExplicit,
                       .rows = std::move(match->rowRanges)};
        if (link.isExplicit) {
            const auto cells = buffer.lines()[cell.row].cells();
            link.params = hyperlinkParameters(cells[static_cast<std::size_t>(match->range.start)].payload());
        }
        return std::optional(std::move(link));
    });
    if (found && !host_.isLink(*found)) found.reset();
    return found;
}

bool PointedLink::pointsAt(const PointerPlace& place, KeyModifiers modifiers) {
    const std::optional<FoundLink> link = find(place, modifiers);
    show(link ? &*link : nullptr, modifiers);
    return link && host_.showsHand(*link);
}

void PointedLink::show(const FoundLink* link, KeyModifiers modifiers) {
    host_.highlight(link && isHoverMode(mode) ? &link->rows : nullptr);
    host_.preview(link && link->isExplicit && isKeyHeld(modifiers) ? link : nullptr);
    const bool isReported = link && (reporting == LinkReporting::all ||
                                     (reporting == LinkReporting::explicitOnly && link->isExplicit));
    lastReported_ = isReported ? std::optional(link->link) : std::nullopt;
}

bool PointedLink::pressed(const PointerEvent& event) {
    pressed_ = find(event.place, event.modifiers);
    return pressed_ && host_.showsHand(*pressed_);
}

/// Output may have brought another link under the pointer, which the user never meant.
bool PointedLink::clicked(const PointerEvent& event) {
    const std::optional<FoundLink> pressed = std::exchange(pressed_, std::nullopt);
    const std::optional<FoundLink> link = find(event.place, event.modifiers);
    if (!pressed || !link || !link->isSameAs(*pressed)) return false;
    host_.open(*link);
    return true;
}

} // namespace cobaltine
